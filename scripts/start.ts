import { spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { buildIfChanged } from './build';
import { ensurePrograms } from './programs';

/** `npm start -- ARGUMENTS`: builds the application and opens it. */
export async function run(args: string[]): Promise<number> {
  await buildIfChanged();
  return await open(args.filter((arg, index) => arg !== '--' || index > 0));
}

/** Opens what was built: on Electron where its binary is to be had, else in an installed browser. */
export async function open(args: string[]): Promise<number> {
  const electron = findElectron();
  if (electron) return await runElectron(electron, args);
  if (!ensurePrograms('browser')) return 1;
  // In this very process: another one would take its own time and memory.
  const program = join(process.cwd(), 'build', 'desktop', 'run.js');
  process.argv = [process.execPath, program, ...args];
  createRequire(program)(program);
  return await new Promise(() => {});
}

async function runElectron(electron: string, args: string[]): Promise<number> {
  const child = spawn(electron, ['.', ...args], { stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => child.kill(signal));
  return await new Promise((resolve) => {
    child.on('exit', (code) => resolve(code ?? 1));
    child.on('error', (error) => {
      console.error(`SELVO could not be started: ${error.message}`);
      resolve(1);
    });
  });
}

function findElectron(): string | undefined {
  const folder = join('node_modules', 'electron');
  const pathFile = join(folder, 'path.txt');
  const binary = () =>
    existsSync(pathFile) ? join(folder, 'dist', readFileSync(pathFile, 'utf8')) : undefined;
  const found = binary();
  if (found && existsSync(found)) return found;
  if (process.env.CI) return undefined;
  // The binary comes from outside the package registry; where that is closed, asking once is enough.
  const { version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as { version: string };
  const tried = join('.cache', 'electron-tried');
  if (existsSync(tried) && readFileSync(tried, 'utf8') === version) return undefined;
  console.log('Fetching Electron (once)…');
  const { status } = spawnSync(process.execPath, [join(folder, 'install.js')], {
    stdio: 'ignore',
    timeout: 90_000,
  });
  if (status === 0) return binary();
  console.log('Electron could not be fetched; an installed browser shows the window instead.');
  mkdirSync('.cache', { recursive: true });
  writeFileSync(tried, version);
  return undefined;
}
