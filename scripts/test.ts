import { spawn } from 'node:child_process';
import { NO_WORLD } from '../tests/world/namespace';
import { buildAll } from './build';
import { ensurePrograms } from './programs';

interface Step {
  name: string;
  command: string[];
}

const node = process.execPath;
const bin = (name: string) => [node, `node_modules/${name}`];

const checks: Step[] = [
  ...['node', 'page', 'tests'].map((part) => ({
    name: `types (${part})`,
    command: [...bin('typescript/bin/tsc'), '-p', `tsconfig.${part}.json`],
  })),
  { name: 'format and lint', command: [...bin('@biomejs/biome/bin/biome'), 'check', '.'] },
  { name: 'rules and services', command: [...bin('vitest/vitest.mjs'), 'run'] },
];

const wholeApplication: Step = {
  name: 'the application in the pretend internet',
  command: [
    node,
    'scripts/run.mjs',
    'world',
    '--',
    ...bin('vitest/vitest.mjs'),
    'run',
    '--config',
    'vitest.app.config.ts',
  ],
};

/** `npm test`: everything; `npm test -- FILES` runs only the tests of these files. */
export async function run(args: string[]): Promise<number> {
  const files = args.filter((arg) => arg !== '--');
  const forWorld = process.platform === 'linux' ? (['ip', 'xz'] as const) : [];
  if (!ensurePrograms('browser', 'ffmpeg', ...forWorld)) return 1;
  await buildAll();
  if (files.length) return await runFiles(files);
  const failed: string[] = [];
  for (const step of [...checks, wholeApplication]) {
    const code = await runStep(step);
    if (code === NO_WORLD) console.log(`Skipped: ${step.name}`);
    else if (code !== 0) failed.push(step.name);
  }
  console.log(failed.length ? `\nFailed: ${failed.join(', ')}` : '\nEverything passed.');
  return failed.length ? 1 : 0;
}

async function runFiles(files: string[]): Promise<number> {
  const inWorld = files.filter((file) => file.startsWith('tests/'));
  const beside = files.filter((file) => !file.startsWith('tests/'));
  const codes = [
    beside.length
      ? await runStep({ name: 'tests', command: [...bin('vitest/vitest.mjs'), 'run', ...beside] })
      : 0,
    inWorld.length
      ? await runStep({ ...wholeApplication, command: [...wholeApplication.command, ...inWorld] })
      : 0,
  ];
  return Math.max(...codes);
}

function runStep({ name, command: [program = '', ...args] }: Step): Promise<number> {
  console.log(`\n== ${name}`);
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: 'inherit' });
    child.on('exit', (code) => resolve(code ?? 1));
    child.on('error', () => resolve(1));
  });
}
