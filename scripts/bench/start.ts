import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Application, type LaunchOptions } from '../../tests/app/application';
import { type Figure, median } from './figure';

const runs = 5;

/** The host of an application that does nothing but show an empty page. */
const emptyHost = `
  const { app, BrowserWindow } = require('electron');
  for (const flag of process.env.PLOVIK_FLAGS.split(';')) app.commandLine.appendSwitch(...flag.split('='));
  app.whenReady().then(() => new BrowserWindow({ width: 1280, height: 800 }).loadFile(process.env.EMPTY_PAGE));`;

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
export async function measureStart(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'selvo-bench-'));
  try {
    const home = await prepareHome(join(folder, 'home'));
    const application = { home, program: ['scripts/run.mjs', 'start'] };
    const empty = prepareEmpty(folder);
    const starts = { application: [] as Start[], empty: [] as Start[] };
    for (let run = 0; run < runs; run++) {
      starts.empty.push(await measure(empty, readyTimes.empty));
      starts.application.push(await measure(application, readyTimes.application));
    }
    const ratio = (part: keyof Start) =>
      median(starts.application.map((one) => one[part])) / median(starts.empty.map((one) => one[part]));
    const against = 'an empty page in the same engine';
    return [
      {
        label: 'Start until the music page is ready',
        value: ratio('milliseconds'),
        against,
        aim: '1.5 or less',
      },
      { label: 'Memory of all processes then', value: ratio('megabytes'), against, aim: '1.3 or less' },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

function prepareEmpty(folder: string): LaunchOptions {
  mkdirSync(join(folder, 'build', 'host'), { recursive: true });
  cpSync('build/desktop', join(folder, 'build', 'desktop'), { recursive: true });
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ productName: 'Empty', version: '1.0.0' }));
  writeFileSync(join(folder, 'build', 'host', 'boot.js'), emptyHost);
  const page = join(folder, 'page.html');
  writeFileSync(page, '<!doctype html><title>Empty</title>');
  const home = join(folder, 'empty-home');
  return { home, env: { EMPTY_PAGE: page }, program: [join(folder, 'build', 'desktop', 'run.js')] };
}

/** A home whose first run is over and that opens the music page at once. */
async function prepareHome(home: string): Promise<string> {
  mkdirSync(home, { recursive: true });
  const application = await Application.launch({ home });
  await application.openMusic();
  await application.page.evaluate(() => localStorage.setItem('selvo_start_universe', 'music'));
  await application.quit();
  return home;
}

async function measure(options: LaunchOptions, readyTime: () => number | undefined): Promise<Start> {
  const begin = Date.now();
  const application = await Application.launch(options);
  const ready = await application.page.waitForFunction(readyTime);
  const milliseconds = Number(await ready.jsonValue()) - begin;
  const megabytes = memoryOf(application.process.pid) / 1024;
  await application.quit();
  return { milliseconds, megabytes };
}

/** Shared pages are counted once: the proportional size in kB of the process and all it started. */
function memoryOf(root: number | undefined): number {
  const parents = new Map<number, number>();
  for (const name of readdirSync('/proc')) {
    const parent = /^\d+$/.test(name) && /^PPid:\s+(\d+)/m.exec(read(`/proc/${name}/status`))?.[1];
    if (parent) parents.set(Number(name), Number(parent));
  }
  return [...parents.keys()]
    .filter((pid) => descendsFrom(root, pid, parents))
    .reduce(
      (sum, pid) => sum + Number(/^Pss:\s+(\d+)/m.exec(read(`/proc/${pid}/smaps_rollup`))?.[1] ?? 0),
      0,
    );
}

function descendsFrom(ancestor: number | undefined, pid: number, parents: Map<number, number>): boolean {
  for (let current: number | undefined = pid; current; current = parents.get(current)) {
    if (current === ancestor) return true;
  }
  return false;
}

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
