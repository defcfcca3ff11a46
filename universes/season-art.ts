/** The drawings of the seasons. Their colours, places and motion are in `pages/styles/season.css`. */

const fill = (colour: string) => `style="fill:var(--deco-${colour})"`;
const line = (colour: string, width: number) =>
  `style="fill:none;stroke:var(--deco-${colour});stroke-width:${width};stroke-linecap:round"`;
const drawing = (name: string, size: string, ...shapes: string[]) =>
  `<svg class="season-${name}" viewBox="0 0 ${size}">${shapes.join('')}</svg>`;

/** Eight rays around a centre, as the outline of a path. */
function rays(x: number, y: number, from: number, to: number): string {
  return Array.from({ length: 8 }, (_, index) => {
    const angle = (index * Math.PI) / 4;
    const at = (radius: number) =>
      `${(x + radius * Math.cos(angle)).toFixed(2)} ${(y + radius * Math.sin(angle)).toFixed(2)}`;
    return `M${at(from)}L${at(to)}`;
  }).join('');
}

const ear = (x: number, turn: number) =>
  `<g transform="rotate(${turn} ${x} 8)"><ellipse cx="${x}" cy="8" rx="3" ry="7.5" ${fill('white')}/>
  <ellipse cx="${x}" cy="9" rx="1.3" ry="5" ${fill('pink')}/></g>`;

const burst = (x: number, y: number, colour: string, delay: number) =>
  `<g class="season-burst" style="transform-origin:${x}px ${y}px;animation-delay:${delay}s">
  <path d="${rays(x, y, 2, 5)}" ${line(colour, 1.2)}/></g>`;

const ART = {
  christmas: () => [
    drawing(
      'hat',
      '24 20',
      `<path d="M2.5 15C4 7 10 1.5 19 3.5L18 6.5C15.5 7.5 14.5 11 15.5 15Z" ${fill('red')}/>`,
      `<rect x="1.5" y="14.5" width="15" height="4" rx="2" ${fill('white')}/>`,
      `<circle cx="19.5" cy="4.5" r="2.6" ${fill('white')}/>`,
    ),
    drawing(
      'luge',
      '32 12',
      `<rect x="4" y="1.5" width="21" height="3" rx="1.2" ${fill('wood')}/>`,
      `<path d="M8 4.5V9M15 4.5V9M22 4.5V9" ${line('wood', 1.4)}/>`,
      `<path d="M2 9.5H26Q30.5 9.5 29.5 5.2" ${line('red', 1.6)}/>`,
    ),
  ],
  easter: () => [
    drawing('ears', '24 16', ear(8, -14), ear(16, 12)),
    drawing(
      'egg',
      '12 14',
      `<path d="M6 .5C9 .5 11.5 5 11.5 8A5.5 5.5 0 0 1 .5 8C.5 5 3 .5 6 .5Z" ${fill('gold')}/>`,
      `<path d="M1 7.5 3.5 6 6 7.5 8.5 6 11 7.5" ${line('pink', 1.2)}/>`,
    ),
  ],
  fireworks: () => [
    drawing(
      'fireworks',
      '40 24',
      burst(8, 8, 'gold', 0),
      burst(28, 6, 'pink', 0.5),
      burst(20, 16, 'green', 1),
    ),
  ],
  halloween: () => [
    drawing(
      'pumpkin',
      '16 14',
      `<path d="M8 4Q7.5 1 10.5 1" ${line('green', 1.4)}/>`,
      `<path d="M8 4C3 1.5 .5 5 .5 8.5S3.5 14.5 8 13.2C12.5 14.5 15.5 12 15.5 8.5S13 1.5 8 4Z" ${fill('orange')}/>`,
      `<path d="M4 8 5.3 5.8 6.6 8ZM9.4 8 10.7 5.8 12 8Z" ${fill('dark')}/>`,
      `<path d="M4.5 10Q8 12.5 11.5 10" ${line('dark', 0.6)}/>`,
    ),
    drawing(
      'bat',
      '20 8',
      `<path d="M10 8 8 5.5Q6 4.5 5 6Q3.5 4 1.5 5Q2 2.5 0 1Q5 0 8.5 3L9 1 10 2 11 1 11.5 3Q15 0 20 1Q18 2.5 18.5 5Q16.5 4 15 6Q14 4.5 12 5.5Z" ${fill('dark')}/>`,
    ),
  ],
  summer: () => [
    drawing(
      'sun',
      '24 24',
      `<circle cx="12" cy="12" r="5" ${fill('gold')}/>`,
      `<path d="${rays(12, 12, 7.5, 10.5)}" ${line('gold', 2)}/>`,
    ),
  ],
  heart: () => [
    drawing(
      'heart',
      '24 22',
      `<path d="M12 4A5.5 5.5 0 0 0 2.5 9.5Q5 15 12 21Q19 15 21.5 9.5A5.5 5.5 0 0 0 12 4Z" ${fill('red')}/>`,
    ),
  ],
};

export type Accessory = keyof typeof ART;

export function seasonArt(name: Accessory): string {
  return ART[name]().join('');
}
