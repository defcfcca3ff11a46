import { readdirSync, statSync } from 'node:fs';

/**
 * When something in these files and folders last changed, in epoch ms. Folders count too: they change
 * when a file is taken away.
 * @param {string[]} places
 * @returns {number}
 */
export function newestChange(places) {
  let newest = 0;
  for (const place of places) {
    const stats = statSync(place);
    const inside = stats.isDirectory()
      ? newestChange(readdirSync(place).map((name) => `${place}/${name}`))
      : 0;
    newest = Math.max(newest, stats.mtimeMs, inside);
  }
  return newest;
}
