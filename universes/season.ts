/** On some days of the year the title bar's mark wears a decoration. The date is the one in Paris. */

import { type Accessory, seasonArt } from './season-art';

/** Month and day, both ends included. The first that fits wins. */
const SEASONS: readonly [first: string, last: string, accessory: Accessory][] = [
  ['12-31', '01-01', 'fireworks'],
  ['02-07', '02-14', 'heart'],
  ['10-15', '11-02', 'halloween'],
  ['12-01', '01-06', 'christmas'],
  ['03-25', '04-25', 'easter'],
  ['06-21', '08-31', 'summer'],
];

function parisDay(instant: Date): string {
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone: 'Europe/Paris',
    month: '2-digit',
    day: '2-digit',
  });
  return format.format(instant).replace('/', '-');
}

export function accessory(instant = new Date()): Accessory | undefined {
  const day = parisDay(instant);
  return SEASONS.find(([first, last]) =>
    first <= last ? day >= first && day <= last : day >= first || day <= last,
  )?.[2];
}

export function decorateStar(star: Element): void {
  const name = accessory();
  if (!name) return;
  const layer = document.createElement('span');
  layer.className = `season-deco season-${name}`;
  layer.setAttribute('aria-hidden', 'true');
  layer.innerHTML = seasonArt(name);
  star.append(layer);
}
