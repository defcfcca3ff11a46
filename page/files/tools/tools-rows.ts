import type { ToolName, ToolsStatus } from '../../../shared/api';

export type ToolState = 'pending' | 'downloading' | 'done' | 'optional' | 'error';

/** Nothing is left to install. */
export function isReady({ ytDlp, ffmpeg, ffmpegOptional }: ToolsStatus): boolean {
  return ytDlp && (ffmpeg || ffmpegOptional);
}

export function missingTools({ ytDlp, ffmpeg, ffmpegOptional }: ToolsStatus): ToolName[] {
  return [
    ...(ytDlp ? [] : (['yt-dlp'] as const)),
    ...(ffmpeg || ffmpegOptional ? [] : (['ffmpeg'] as const)),
  ];
}

/** Where each program stands. An install takes yt-dlp first, so ffmpeg's turn means that yt-dlp is there. */
export function toolStates(status: ToolsStatus): Record<ToolName, ToolState> {
  const { ytDlp, ffmpeg, ffmpegOptional, progress } = status;
  const found = (isFound: boolean, otherwise: ToolState) => (isFound ? 'done' : otherwise);
  if (isReady(status)) {
    return { 'yt-dlp': 'done', ffmpeg: ffmpegOptional && !ffmpeg ? 'optional' : 'done' };
  }
  // What was installed may have been taken away since.
  if (progress.status === 'idle' || progress.status === 'done') {
    return { 'yt-dlp': found(ytDlp, 'pending'), ffmpeg: found(ffmpeg, 'pending') };
  }
  if (progress.tool) {
    const isFirst = progress.tool === 'yt-dlp';
    return { 'yt-dlp': isFirst ? progress.status : 'done', ffmpeg: isFirst ? 'pending' : progress.status };
  }
  if (progress.status === 'downloading') return { 'yt-dlp': 'pending', ffmpeg: 'pending' };
  return { 'yt-dlp': found(ytDlp, 'error'), ffmpeg: found(ffmpeg, 'error') };
}
