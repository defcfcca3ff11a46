import { access, constants, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { core } from '../core';

export type ProgramName = 'yt-dlp' | 'ffmpeg';

const found = new Map<ProgramName, Promise<string | null>>();

/** Where a program lies, remembered until `clearBinaryCache`; null when there is none. */
export function resolveBinary(name: ProgramName): Promise<string | null> {
  let answer = found.get(name);
  if (!answer) {
    answer = lookForBinary(name);
    found.set(name, answer);
  }
  return answer;
}

export function clearBinaryCache(): void {
  found.clear();
}

async function lookForBinary(name: ProgramName): Promise<string | null> {
  const file = isWindows() ? `${name}.exe` : name;
  const chosen = process.env[`PLOVIK_${name.replace(/[^a-z0-9]/gi, '').toUpperCase()}`];
  const candidates = [core.binDir, ...core.programDirs].map((dir) => path.join(dir, file));
  if (chosen) candidates.unshift(chosen);
  for (const candidate of candidates) {
    if (await isProgram(candidate)) return candidate;
  }
  const onPath = await findInPath(file);
  if (onPath || isWindows()) return onPath;
  const own = path.join(homedir(), '.local', 'bin', name);
  return (await isProgram(own)) ? own : null;
}

async function findInPath(file: string): Promise<string | null> {
  const dirs = (process.env.PATH ?? process.env.Path ?? '').split(path.delimiter).filter(Boolean);
  // Applications started from the macOS desktop don't get the search path of the user's shell.
  if (process.platform === 'darwin') dirs.push('/opt/homebrew/bin', '/usr/local/bin');
  for (const dir of dirs) {
    const program = path.join(dir, file);
    if (await isProgram(program)) return program;
  }
  return null;
}

function isWindows(): boolean {
  return process.platform === 'win32';
}

async function isProgram(file: string): Promise<boolean> {
  try {
    if (!(await stat(file)).isFile()) return false;
    // Scripts don't start there without a shell, which would read the arguments in its own way.
    if (isWindows()) return /\.exe$/i.test(file);
    await access(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export interface Command {
  bin: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

/** A whole yt-dlp command line: what every run needs, then the caller's own arguments. */
export async function ytDlpCommand(args: string[]): Promise<Command> {
  const bin = await resolveBinary('yt-dlp');
  if (!bin) {
    throw new Error(
      'yt-dlp not found. Put yt-dlp and ffmpeg into the bin folder next to the app, or add them to PATH.',
    );
  }
  const common: string[] = [];
  const ffmpeg = await resolveBinary('ffmpeg');
  // yt-dlp looks only on its own search path, which on a desktop may lack what was found here.
  if (ffmpeg) common.push('--ffmpeg-location', path.dirname(ffmpeg));
  // Without a script runtime yt-dlp can't answer YouTube's player challenge and lists only some formats.
  const runtime = core.scriptRuntime;
  if (runtime) common.push('--js-runtimes', `${runtime.kind}:${runtime.path}`);
  return { bin, args: [...common, ...args], env: { ...process.env, ...runtime?.env } };
}
