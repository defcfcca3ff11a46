import type { Page } from 'playwright-core';
import type { Track } from '../../shared/track';
import { type Measure, median, times } from './figure';
import { withMusicPage } from './opened';
import { setFavorites } from './songs';

const MOST_MS = 8;

export const longList: Measure[] = [
  {
    figures: [
      {
        label: 'Longest script of a frame while 10,000 favourites open and scroll',
        against: `${MOST_MS} ms`,
        aim: { atMost: 1 },
      },
    ],
    take: () => withMusicPage(async (page) => [(await scrollFavorites(page)) / MOST_MS]),
  },
];

/** Of the browser's trace; times are in microseconds. */
interface TraceEvent {
  name: string;
  ts: number;
  dur?: number;
  /** How long the thread really worked, whatever else ran on the machine. */
  tdur?: number;
}

/** Opens a page of 10,000 favourites and scrolls through it, with small turns of the wheel and large ones. */
async function scrollFavorites(page: Page): Promise<number> {
  const songs = Array.from({ length: 10_000 }, (_, index): Track => {
    const id = `song${String(index).padStart(7, '0')}`;
    const url = `https://www.youtube.com/watch?v=${id}`;
    const names = { title: `Song ${index + 1}`, artist: `Band ${index % 90}` };
    return { id, url, ...names, duration: 100, thumbnail: '', platform: 'youtube' };
  });
  await setFavorites(page, songs);
  return median(await times(3, () => longestScriptOn(page)));
}

async function longestScriptOn(page: Page): Promise<number> {
  const browser = page.context().browser();
  if (!browser) throw new Error('The page has no browser');
  await page.locator('#nav-discover').click();
  await browser.startTracing(page, { categories: ['devtools.timeline'] });
  await page.locator('#nav-favorites').click();
  await page.locator('#favorites-tracks-list .track-row').first().hover();
  for (const pixels of [120, 600, 6000]) {
    for (let turn = 0; turn < 25; turn++) await page.mouse.wheel(0, pixels);
  }
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] };
  return longestScript(traceEvents);
}

/** What the engine does in the middle of a script, and would otherwise do after it. */
const ENGINE = new Set(['UpdateLayoutTree', 'Layout', 'MinorGC', 'MajorGC']);

/** The most that scripts worked between two drawn frames, in ms. */
function longestScript(events: TraceEvent[]): number {
  let longest = 0;
  let inFrame = 0;
  let scriptEnd = 0;
  let engineEnd = 0;
  for (const { name, ts, dur = 0, tdur = 0 } of events.sort((a, b) => a.ts - b.ts)) {
    if (name === 'Layerize') {
      longest = Math.max(longest, inFrame);
      inFrame = 0;
    } else if (name === 'FunctionCall' && ts >= scriptEnd) {
      scriptEnd = ts + dur;
      inFrame += tdur / 1000;
    } else if (ENGINE.has(name) && ts < scriptEnd && ts >= engineEnd) {
      engineEnd = ts + dur;
      inFrame -= tdur / 1000;
    }
  }
  return longest;
}
