import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { world } from '../../tests/world/control';
import { type Measure, median, type Pair } from './figure';
import { listenToOutput, pause, untilHeard } from './first-sound';
import { withMusicPage } from './opened';
import { listSongs, makeSounds, openSongs } from './songs';

const LISTS = 10;
const ROWS = 25;
const CLICKS = 4;
/** By then the pictures have failed, and the server looks for others. */
const FAILED_MS = 1000;

export const deadCovers: Measure[] = [
  {
    figures: [
      {
        label:
          'From a click to the first sound in a list whose covers are gone, while the store never answers',
        against: 'the same in a list with covers',
        aim: { atMost: 1.2 },
      },
    ],
    take: () => withMusicPage(compare),
  },
];

async function compare(page: Page): Promise<Pair[]> {
  const songs = openSongs(LISTS * ROWS);
  const lists = Array.from({ length: LISTS }, () => songs.splice(0, ROWS));
  await makeSounds(lists.flatMap((list) => list.slice(-CLICKS)));
  await page.evaluate(listenToOutput);
  const heard: { covered: number[]; bare: number[] } = { covered: [], bare: [] };
  for (const [index, list] of lists.entries()) {
    const kind = index % 2 ? 'bare' : 'covered';
    if (kind === 'bare') {
      await world.trouble('i.ytimg.com', { status: 404, body: '' });
      await world.trouble('itunes.apple.com', { silent: true });
    }
    const rows = await listSongs(page, list);
    await wait(FAILED_MS);
    // From the end: the songs after the one that plays are looked up ahead.
    for (let click = 1; click <= CLICKS; click++) {
      const row = rows.nth(ROWS - click);
      const [milliseconds] = await Promise.all([page.evaluate(untilHeard), row.dispatchEvent('click')]);
      heard[kind].push(milliseconds);
      await page.evaluate(pause);
    }
    await world.calm();
  }
  return [{ ours: median(heard.bare), plain: median(heard.covered) }];
}
