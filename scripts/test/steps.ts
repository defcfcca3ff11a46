import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { emptyTally, type Tally } from './tally';

export interface Step {
  name: string;
  /** What Node is given. */
  args: string[];
}

export interface Outcome extends Tally {
  name: string;
  seconds: number;
}

export interface Manner {
  atOnce: number;
  /** Otherwise only a step that went wrong shows what it printed. */
  showsAll?: boolean;
}

/** Begins the steps in their order, and prints a line for each as it ends. */
export async function runSteps(steps: Step[], { atOnce, showsAll = false }: Manner): Promise<Outcome[]> {
  const waiting = [...steps];
  const outcomes: Outcome[] = [];
  const work = async () => {
    for (let step = waiting.shift(); step; step = waiting.shift()) {
      const { outcome, output } = await runStep(step, showsAll);
      if (outcome.failed.length > 0) console.log(output);
      console.log(lineOf(outcome));
      outcomes.push(outcome);
    }
  };
  await Promise.all(Array.from({ length: atOnce }, work));
  return outcomes;
}

async function runStep({ name, args }: Step, showsAll: boolean) {
  const begin = performance.now();
  const tallyFile = join(tmpdir(), `selvo-tally-${randomUUID()}.json`);
  const child = spawn(process.execPath, args, {
    env: { ...process.env, SELVO_TALLY: tallyFile },
    stdio: showsAll ? 'inherit' : ['ignore', 'pipe', 'pipe'],
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (text) => (output += text));
  }
  child.on('error', (error) => (output += error.message));
  const isWell = await new Promise<boolean>((resolve) => child.on('close', (code) => resolve(code === 0)));
  const tally = takeTally(tallyFile) ?? { ...emptyTally(), passed: isWell ? 1 : 0 };
  // Types, a hook or a stray error fail without a test that could be named.
  if (!isWell && tally.failed.length === 0) tally.failed.push(name);
  return { outcome: { ...tally, name, seconds: (performance.now() - begin) / 1000 }, output };
}

function takeTally(file: string): Tally | undefined {
  if (!existsSync(file)) return undefined;
  const tally = JSON.parse(readFileSync(file, 'utf8')) as Tally;
  rmSync(file);
  return tally;
}

function lineOf({ name, passed, failed, seconds }: Outcome): string {
  const count = passed + failed.length;
  const tests = count > 1 ? `${count} tests, ` : '';
  return `${failed.length > 0 ? 'FAILED' : 'ok    '} ${name} (${tests}${Math.ceil(seconds)} s)`;
}
