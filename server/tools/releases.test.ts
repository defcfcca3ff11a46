import { expect, test } from 'vitest';
import { expectedHash, ffmpegAsset, ytDlpAsset } from './releases';

const HASH = 'AB'.repeat(32);

test.each([
  ['as published', `${HASH}  yt-dlp_linux`],
  ['marked as binary, in a folder, with Windows line ends', `other\r\n${HASH} *./yt-dlp_linux\r\n`],
  [
    'after files whose names contain its name',
    `${'0'.repeat(64)}  yt-dlp_linux_aarch64\n${HASH}  yt-dlp_linux`,
  ],
])('finds a checksum %s', (_, list) => {
  expect(expectedHash(list, 'yt-dlp_linux')).toBe(HASH.toLowerCase());
});

test('takes no checksum from a line of another form', () => {
  expect(expectedHash(`${HASH.slice(1)}  yt-dlp_linux\n<p>${HASH}  yt-dlp_linux`, 'yt-dlp_linux')).toBeNull();
});

test.each([
  ['win32', 'x64', 'yt-dlp.exe', 'ffmpeg-master-latest-win64-gpl.zip'],
  ['win32', 'ia32', 'yt-dlp_x86.exe', 'ffmpeg-master-latest-win64-gpl.zip'],
  ['win32', 'arm64', 'yt-dlp_arm64.exe', 'ffmpeg-master-latest-winarm64-gpl.zip'],
  ['darwin', 'arm64', 'yt-dlp_macos.zip', null],
  ['linux', 'x64', 'yt-dlp_linux', 'ffmpeg-master-latest-linux64-gpl.tar.xz'],
  ['linux', 'arm64', 'yt-dlp_linux_aarch64', 'ffmpeg-master-latest-linuxarm64-gpl.tar.xz'],
  ['freebsd', 'x64', 'yt-dlp_linux', null],
])('%s on %s gets its own builds', (platform, arch, ytDlp, ffmpeg) => {
  expect(ytDlpAsset({ platform, arch })).toBe(ytDlp);
  expect(ffmpegAsset({ platform, arch })).toBe(ffmpeg);
});
