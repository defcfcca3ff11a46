import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Application, type LaunchOptions } from '../../tests/app/application';
import { emptyApplication } from './empty';
import { type Measure, median } from './figure';
import { memoryOf } from './processes';

const runs = 7;
const against = 'an empty page in the same engine';

export const start: Measure[] = [
  {
    figures: [
      { label: 'Start until the music page is ready', against, aim: { atMost: 1.2 } },
      { label: 'Memory of all processes then', against, aim: { atMost: 1.1 } },
    ],
    take: compareStarts,
  },
];

/** Epoch ms at which a page was ready to be used; undefined while it isn't. */
const readyTimes = {
  application: () => {
    const [mark] = performance.getEntriesByName('plovik:ready');
    return mark && performance.timeOrigin + mark.startTime;
  },
  empty: () => {
    const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
    return location.protocol === 'file:' && load?.loadEventEnd
      ? performance.timeOrigin + load.loadEventEnd
      : undefined;
  },
};

interface Start {
  milliseconds: number;
  megabytes: number;
}

/** How long until the music page is ready, and what all its processes hold in memory then. */
async function compareStarts(): Promise<number[]> {
  const folder = mkdtempSync(join(tmpdir(), 'selvo-bench-'));
  try {
    const home = await prepareHome(join(folder, 'home'));
    const application = { home, program: [process.execPath, 'scripts/run.mjs', 'start'] as const };
    const empty = emptyApplication(folder);
    const starts = { application: [] as Start[], empty: [] as Start[] };
    for (let run = 0; run < runs; run++) {
      starts.empty.push(await measure(empty, readyTimes.empty));
      starts.application.push(await measure(application, readyTimes.application));
    }
    const ratio = (part: keyof Start) =>
      median(starts.application.map((one) => one[part])) / median(starts.empty.map((one) => one[part]));
    return [ratio('milliseconds'), ratio('megabytes')];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** A home whose first run is over and that opens the music page at once. */
async function prepareHome(home: string): Promise<string> {
  mkdirSync(home, { recursive: true });
  const application = await Application.launch({ home, french: true });
  await application.openMusic();
  await application.page.evaluate(() => localStorage.setItem('selvo_start_universe', 'music'));
  await application.quit();
  return home;
}

async function measure(options: LaunchOptions, readyTime: () => number | undefined): Promise<Start> {
  const begin = Date.now();
  const application = await Application.launch({ ...options, french: true });
  const ready = await application.page.waitForFunction(readyTime);
  const milliseconds = Number(await ready.jsonValue()) - begin;
  const megabytes = memoryOf(application.process.pid);
  await application.quit();
  return { milliseconds, megabytes };
}
