/** The look that the first-run page paints itself with while it is being chosen. */

export interface WelcomeLook {
  preset: string;
  /** Hue in degrees, brightness and saturation in percent. */
  h: number;
  b: number;
  s: number;
}

const TOKENS = [
  '--bg-color',
  '--container-fill',
  '--container-fill-hover',
  '--card-bg',
  '--card-bg-hover',
  '--slider-track',
  '--text-color',
  '--hero-text',
  '--btn-bg',
  '--btn-text',
  '--btn-bg-hover',
  '--btn-secondary-bg',
  '--btn-secondary-hover',
  '--ripple-color',
] as const;

/** The ready-made looks with their colours, in the order of the tokens. */
const READY_MADE: Record<string, { h: number; b: number; s: number; colours: string }> = {
  dark: {
    h: 265,
    b: 10,
    s: 20,
    colours:
      '#141218 #211f26 #2b2930 #2b2930 #36343b #36343b #e6e0e9 #d0bcff #d0bcff #381e72 #dfcfff #36343b #413f46 #1412184d',
  },
  light: {
    h: 265,
    b: 96,
    s: 25,
    colours:
      '#fbf8fd #ece5ee #f2edf4 #ded5e1 #d5cbd8 #d5cbd8 #1d1b20 #6750a4 #6750a4 #ffffff #755eb1 #ded5e1 #d5cbd8 #ffffff40',
  },
  discord: {
    h: 235,
    b: 21,
    s: 7,
    colours:
      '#313338 #2b2d31 #35373c #383a40 #404249 #404249 #f2f3f5 #949cf7 #5865f2 #ffffff #4752c4 #404249 #4a4d55 #ffffff2e',
  },
  'light-purple-vibrant': {
    h: 260,
    b: 66,
    s: 85,
    colours:
      '#8654f0 #d8ceed #e3d9f4 #c8bddd #bfb2d8 #b8abd0 #211f24 #ffffff #ffffff #211f24 #f5effe #c4b8dc #baaecd #211f243d',
  },
};

export const FIRST_LOOK = 'light-purple-vibrant';

/** None for a name that isn't a ready-made look's. */
export function readyMadeLook(preset: string): WelcomeLook | null {
  const look = READY_MADE[preset];
  return look ? { preset, h: look.h, b: look.b, s: look.s } : null;
}

export function coloursOf(look: WelcomeLook): Record<string, string> {
  const colours = READY_MADE[look.preset]?.colours.split(' ') ?? mixColours(look);
  return Object.fromEntries(TOKENS.map((token, index) => [token, colours[index] ?? '']));
}

function mixColours({ h, b, s }: WelcomeLook): string[] {
  const dark = b < 50;
  const tone = Math.max(12, Math.round(s * 0.4));
  const fill = dark ? Math.min(80, b + 14) : Math.max(20, b - 14);
  const card = dark ? Math.min(85, fill + 6) : Math.max(15, fill - 6);
  const hsl = (saturation: number, lightness: number) => `hsl(${h} ${saturation}% ${lightness}%)`;
  const toned = (lightness: number) => hsl(tone, lightness);
  return dark
    ? [
        hsl(s, b),
        toned(fill),
        toned(fill + 5),
        toned(card),
        toned(card + 5),
        toned(fill + 12),
        '#f4effa',
        hsl(Math.min(95, s), 84),
        hsl(s, 84),
        '#211f24',
        '#ffffff',
        toned(fill + 10),
        toned(fill + 16),
        '#1c192147',
      ]
    : [
        hsl(s, b),
        toned(fill),
        toned(fill + 4),
        toned(card),
        toned(card - 4),
        toned(fill - 10),
        '#211f24',
        '#ffffff',
        '#ffffff',
        '#211f24',
        hsl(25, 96),
        toned(fill - 8),
        toned(fill - 12),
        '#211f2438',
      ];
}

/** One colour for the whole logo, readable on the look's background. */
export function logoTint({ h, b }: WelcomeLook): string {
  return b < 50 ? `hsl(${h} 70% 84%)` : `hsl(${h} 30% 22%)`;
}

const HUES: [below: number, name: string][] = [
  [25, 'Rouge'],
  [65, 'Ambre'],
  [150, 'Vert'],
  [200, 'Cyan'],
  [250, 'Bleu'],
  [290, 'Violet'],
  [335, 'Rose'],
];

export function hueName(hue: number): string {
  return HUES.find(([below]) => hue < below)?.[1] ?? 'Rouge';
}
