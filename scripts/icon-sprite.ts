/** The pages' icons, taken from the packages that `pages/icons.json` and `pages/icon-packs.json` name. */

import { readFileSync } from 'node:fs';
import { join } from 'node:path';

interface Drawing {
  viewBox: string;
  shapes: string;
}

/** A package in the Iconify format, which keeps all its icons in one file. */
interface IconSet {
  width: number;
  height: number;
  icons: Record<string, { body: string }>;
}

const sets = new Map<string, IconSet>();

/** One hidden drawing that holds a page's icons, for `<use href="#i-NAME">`. */
export function iconSprite(isUsed: (name: string) => boolean | undefined): string {
  const symbols = ['pages/icons.json', 'pages/icon-packs.json']
    .flatMap((list) => Object.entries(readJson<Record<string, string>>(list)))
    .filter(([name]) => isUsed(name))
    .map(([name, source]) => {
      const [place = '', icon] = source.split('#');
      const { viewBox, shapes } = icon ? fromSet(place, icon) : fromFile(place);
      return `<symbol id="i-${name}" viewBox="${viewBox}">${shapes}</symbol>`;
    });
  return `<svg id="icons" width="0" height="0" aria-hidden="true" style="position:absolute">${symbols.join('')}</svg>`;
}

function fromFile(file: string): Drawing {
  const svg = readFileSync(file.startsWith('assets/') ? file : join('node_modules', file), 'utf8');
  return {
    viewBox: /viewBox="([^"]+)"/.exec(svg)?.[1] ?? '0 0 24 24',
    shapes: svg.replace(/^[\s\S]*?<svg[^>]*>/, '').replace(/<\/svg>\s*$/, ''),
  };
}

function fromSet(name: string, icon: string): Drawing {
  const set = sets.get(name) ?? readJson<IconSet>(join('node_modules', name, 'icons.json'));
  sets.set(name, set);
  const shapes = set.icons[icon]?.body;
  if (!shapes) throw new Error(`${name} has no icon "${icon}".`);
  return { viewBox: `0 0 ${set.width} ${set.height}`, shapes };
}

function readJson<Content>(file: string): Content {
  return JSON.parse(readFileSync(file, 'utf8'));
}
