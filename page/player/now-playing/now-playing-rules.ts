/** Rules about what plays that need no page: for the system's media controls and for interruptions. */

export interface PositionState {
  duration: number;
  position: number;
  playbackRate: number;
}

interface PlayingElement {
  duration: number;
  currentTime: number;
  playbackRate: number;
}

/** The system may pause the element just before it reports what interrupted it. */
const INTERRUPT_GRACE_MS = 3000;

/** None while no length is known: the controls show no progress then. */
export function positionState(audio: PlayingElement | null, fallbackDuration?: number): PositionState | null {
  const duration = [audio?.duration, fallbackDuration].find(isAboveZero);
  if (duration === undefined) return null;
  const position = isAboveZero(audio?.currentTime) ? Math.min(audio.currentTime, duration) : 0;
  return { duration, position, playbackRate: isAboveZero(audio?.playbackRate) ? audio.playbackRate : 1 };
}

export function wasPlayingAtInterruption(at: {
  paused: boolean;
  ended: boolean;
  pausedByUser: boolean;
  lastPlayingAt: number;
  now: number;
}): boolean {
  if (at.pausedByUser || at.ended) return false;
  if (!at.paused) return true;
  return at.lastPlayingAt > 0 && at.now - at.lastPlayingAt <= INTERRUPT_GRACE_MS;
}

export function resumeAfterInterruption(after: {
  wasPlaying: boolean;
  shouldResume: boolean;
  pausedByUser: boolean;
  paused: boolean;
  ended: boolean;
  hasTrack: boolean;
}): boolean {
  const isWanted = after.wasPlaying && after.shouldResume && !after.pausedByUser;
  return isWanted && after.paused && !after.ended && after.hasTrack;
}

function isAboveZero(value: number | null | undefined): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0;
}
