/** The host, the server, ffmpeg and yt-dlp all report it in these words. */
export function isDiskFull(error: unknown): boolean {
  return /no space left on device/i.test(String(error));
}
