/** A video that is left to itself keeps its decoder and goes on loading, also out of the page. */
export function unloadVideo(video: HTMLVideoElement | null): void {
  video?.removeAttribute('src');
  video?.load();
}

/** For silent videos that only decorate: one that may not start stays a still. */
export function playWhile(isSeen: boolean, video: HTMLVideoElement | null): void {
  if (isSeen) video?.play().catch(() => {});
  else video?.pause();
}
