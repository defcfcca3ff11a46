import { execFile } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { make } from '../media';
import { type Reply, redirect, type Service } from '../web';
import { program } from '../yt-dlp';

const VERSION = '2025.10.22';
/** Large enough that a download can be watched. */
const FILLING = 1_500_000;

const ytDlpFiles = ['yt-dlp', 'yt-dlp_linux', 'yt-dlp_linux_aarch64', 'yt-dlp.exe', 'yt-dlp_macos.zip'];
const ffmpegFiles = ['ffmpeg-master-latest-linux64-gpl.tar.xz', 'ffmpeg-master-latest-linuxarm64-gpl.tar.xz'];

/** The latest releases of yt-dlp and of the ffmpeg builds, behind two redirects like the real ones. */
export const releases: Service = {
  hosts: ['github.com', 'release-assets.githubusercontent.com', 'objects.githubusercontent.com'],
  answer({ path, url }) {
    const name = path.split('/').at(-1) ?? '';
    if (url.hostname !== 'github.com') return asset(name);
    if (!/^\/yt-dlp\/(?:yt-dlp|FFmpeg-Builds)\/releases\//.test(path)) return undefined;
    return path.includes('/latest/download/')
      ? redirect(url.href.replace('/latest/download/', `/download/${VERSION}/`))
      : redirect(`https://release-assets.githubusercontent.com/github-production-release-asset/1/${name}`);
  },
};

async function asset(name: string): Promise<Reply | undefined> {
  const headers = { 'content-type': 'application/octet-stream' };
  if (ytDlpFiles.includes(name)) return { headers, body: ytDlp };
  if (ffmpegFiles.includes(name)) return { headers, file: await ffmpegArchive() };
  if (name === 'SHA2-256SUMS') return { headers, body: sums(ytDlpFiles, ytDlp) };
  if (name === 'checksums.sha256')
    return { headers, body: sums(ffmpegFiles, await readFile(await ffmpegArchive())) };
  return undefined;
}

const ytDlp = Buffer.from(program + `# ${'yt-dlp '.repeat(14)}\n`.repeat(FILLING / 100));

const sums = (names: string[], content: Buffer): string => {
  const hash = createHash('sha256').update(content).digest('hex');
  return names.map((name) => `${hash}  ${name}\n`).join('');
};

/** An archive like the real one, in which ffmpeg is the one that this machine has. */
function ffmpegArchive(): Promise<string> {
  return make(join('releases', 'ffmpeg', 'ffmpeg.tar.xz'), async (folder) => {
    const root = 'ffmpeg-master-latest-linux64-gpl';
    await mkdir(join(folder, root, 'bin'), { recursive: true });
    await writeFile(join(folder, root, 'LICENSE.txt'), randomBytes(FILLING));
    for (const name of ['ffmpeg', 'ffprobe']) {
      await writeFile(join(folder, root, 'bin', name), `#!/bin/sh\nexec /usr/bin/${name} "$@"\n`, {
        mode: 0o755,
      });
    }
    await promisify(execFile)('tar', ['-cJf', 'ffmpeg.tar.xz', root], { cwd: folder });
  });
}
