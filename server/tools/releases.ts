/** Which file of a project's latest release belongs to which system. */

interface Machine {
  platform: string;
  arch: string;
}

const here: Machine = { platform: process.platform, arch: process.arch };

export function ytDlpAsset({ platform, arch } = here): string {
  if (platform === 'win32') {
    if (arch === 'arm64') return 'yt-dlp_arm64.exe';
    return arch === 'ia32' ? 'yt-dlp_x86.exe' : 'yt-dlp.exe';
  }
  // The folder build: a one-file build is unpacked and scanned anew at every start there, which takes a minute.
  if (platform === 'darwin') return 'yt-dlp_macos.zip';
  return arch === 'arm64' ? 'yt-dlp_linux_aarch64' : 'yt-dlp_linux';
}

/** Null where no build is published: people install ffmpeg themselves there. */
export function ffmpegAsset({ platform, arch } = here): string | null {
  if (platform === 'win32') return `ffmpeg-master-latest-${arch === 'arm64' ? 'winarm64' : 'win64'}-gpl.zip`;
  if (platform !== 'linux') return null;
  return `ffmpeg-master-latest-${arch === 'arm64' ? 'linuxarm64' : 'linux64'}-gpl.tar.xz`;
}

/** The SHA-256 that a checksum list gives for a file, in lower case; null when the list doesn't name it. */
export function expectedHash(list: string, fileName: string): string | null {
  for (const line of list.split('\n')) {
    const [, hash, name] = /^([0-9a-f]{64})\s+\*?(?:\.\/)?(.+)$/i.exec(line.trim()) ?? [];
    if (name === fileName && hash) return hash.toLowerCase();
  }
  return null;
}
