import { readdirSync, readFileSync } from 'node:fs';

/** The process and all that it started. */
function familyOf(root: number | undefined): number[] {
  const parents = new Map<number, number>();
  for (const name of readdirSync('/proc')) {
    const parent = /^\d+$/.test(name) && /^PPid:\s+(\d+)/m.exec(read(`/proc/${name}/status`))?.[1];
    if (parent) parents.set(Number(name), Number(parent));
  }
  return [...parents.keys()].filter((pid) => descendsFrom(root, pid, parents));
}

/** Megabytes in memory; pages that several of the processes share are counted once. */
export function memoryOf(root: number | undefined): number {
  const sizes = familyOf(root).map((pid) =>
    Number(/^Pss:\s+(\d+)/m.exec(read(`/proc/${pid}/smaps_rollup`))?.[1] ?? 0),
  );
  return sizes.reduce((sum, size) => sum + size, 0) / 1024;
}

/** Megabytes that the pages' processes hold beside the engine's own program. */
export function pageMemoryOf(root: number | undefined): number {
  const sizes = familyOf(root)
    .filter((pid) => read(`/proc/${pid}/cmdline`).includes('--type=renderer'))
    .flatMap((pid) => [...read(`/proc/${pid}/status`).matchAll(/^Rss(?:Anon|Shmem):\s+(\d+)/gm)]);
  return sizes.reduce((sum, [, size]) => sum + Number(size), 0) / 1024;
}

/** Seconds that the processors have worked for their threads so far. */
export function processorTimeOf(root: number | undefined): number {
  const nanoseconds = familyOf(root)
    .flatMap((pid) => list(`/proc/${pid}/task`).map((thread) => `/proc/${pid}/task/${thread}/schedstat`))
    .map((file) => Number(read(file).split(' ')[0]));
  return nanoseconds.reduce((sum, own) => sum + own, 0) / 1e9;
}

function descendsFrom(ancestor: number | undefined, pid: number, parents: Map<number, number>): boolean {
  for (let current: number | undefined = pid; current; current = parents.get(current)) {
    if (current === ancestor) return true;
  }
  return false;
}

function list(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/** Nothing where the process has ended meanwhile. */
function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
