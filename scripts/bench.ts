import { spawnSync } from 'node:child_process';
import { inWorld } from '../tests/world/control';
import type { Figure } from './bench/figure';
import { measurePlayer } from './bench/player';
import { measureStart } from './bench/start';
import { measureStreams } from './bench/streams';
import { buildAll } from './build';

/** Each measures one thing against something plain in the same run, so that machines can be compared. */
const measures: Record<string, () => Promise<Figure[]>> = {
  start: measureStart,
  streams: measureStreams,
  player: measurePlayer,
};

/** `npm run bench`: all figures; `npm run bench -- NAME`: one group of them. */
export async function run(args: string[]): Promise<number> {
  const names = args.filter((arg) => arg !== '--');
  if (!inWorld) {
    await buildAll();
    const inside = ['scripts/run.mjs', 'world', process.execPath, 'scripts/run.mjs', 'bench', ...names];
    return spawnSync(process.execPath, inside, { stdio: 'inherit' }).status ?? 1;
  }
  for (const [name, measure] of Object.entries(measures)) {
    if (names.length && !names.includes(name)) continue;
    for (const { label, value, against, aim } of await measure()) {
      console.log(`${label}: ${value.toFixed(2)} × ${against} (aim: ${aim})`);
    }
  }
  return 0;
}
