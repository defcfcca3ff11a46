/** One song flowing into the next. Until that is built, songs follow each other plainly. */

/** Marks that the next song must fade in when it starts. */
export const crossfade = {
  fadeInPending: false,
  /** The current song is fading towards its end. */
  triggered: false,
};

/** Every tick of the playing song. */
export function stepCrossfade(_position: number, _duration: number): void {}

export function cancelEndFade(): void {}

/** Every song start, before the element lets go of the old song. */
export function crossfadeOnTrackChange(): void {}

export function crossfadeFadeIn(): void {}

/** A pause holds the previous song's last seconds too. */
export function pauseCrossfade(): void {}

export function resumeCrossfadeTail(): void {}
