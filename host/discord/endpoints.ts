import { tmpdir } from 'node:os';
import { posix } from 'node:path';

/** Where Flatpak and Snap put the socket of a Discord that they run. */
const PACKAGED = ['', 'app/com.discordapp.Discord', 'snap.discord'];

/** Where a running Discord may listen, the likeliest first. */
export function ipcPaths(
  platform = process.platform,
  env = process.env,
  user = process.getuid?.(),
): string[] {
  const names = Array.from({ length: 10 }, (_, index) => `discord-ipc-${index}`);
  if (platform === 'win32') return names.map((name) => `\\\\?\\pipe\\${name}`);
  const runtimes = [env.XDG_RUNTIME_DIR || [], `/run/user/${user}`].flat();
  const folders =
    platform === 'darwin'
      ? [env.TMPDIR || tmpdir()]
      : [...runtimes.flatMap((runtime) => PACKAGED.map((below) => posix.join(runtime, below))), '/tmp'];
  return [...new Set(names.flatMap((name) => folders.map((folder) => posix.join(folder, name))))];
}
