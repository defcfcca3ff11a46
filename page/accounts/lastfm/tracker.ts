/** When Last.fm hears of a song, by its own rules: only what was really listened to counts. */

/** Seconds. A song no longer than this is never scrobbled. */
const MIN_LENGTH = 30;
const MAX_WAIT = 240;
/** A song that is skipped at once is never announced. */
const NOW_PLAYING_AFTER = 1;

export interface TrackerTick {
  /** Names the song; empty when nothing is to be followed. */
  key: string;
  playing: boolean;
  position: number;
  /** Infinite for a live stream. */
  duration: number;
  /** Epoch ms. */
  now: number;
}

export interface TrackerAnswer {
  nowPlaying?: true;
  /** With the listen's start, in Unix seconds. */
  scrobble?: { timestamp: number };
}

interface Listen {
  key: string;
  startedAt: number;
  listened: number;
  position: number;
  seenAt: number;
  announced: boolean;
  scrobbled: boolean;
}

/** The seconds of listening that a song needs; 0 means never. */
export function scrobbleAfter(duration: number): number {
  if (duration === Number.POSITIVE_INFINITY) return 0;
  // The full wait also proves that a song of unknown length is long enough.
  if (!(duration > 0)) return MAX_WAIT;
  return duration <= MIN_LENGTH ? 0 : Math.min(MAX_WAIT, duration / 2);
}

export function createTracker(): { tick(tick: TrackerTick): TrackerAnswer } {
  let listen: Listen | undefined;
  return {
    tick({ key, playing, position: given, duration, now }) {
      const position = Number.isFinite(given) && given > 0 ? given : 0;
      if (!key) {
        listen = undefined;
        return {};
      }
      const isAgain = listen?.scrobbled && position < 3 && listen.position > 25;
      if (listen?.key !== key || isAgain) {
        const startedAt = Math.floor(now / 1000);
        listen = { key, startedAt, listened: 0, position, seenAt: now, announced: false, scrobbled: false };
      }
      // A seek moves far in no time, and a stalled stream takes time without moving.
      const heard = Math.min((now - listen.seenAt) / 1000, position - listen.position);
      listen.position = position;
      listen.seenAt = now;
      if (!playing) return {};
      listen.listened += Math.max(0, heard);
      return whatIsDue(listen, scrobbleAfter(duration));
    },
  };
}

function whatIsDue(listen: Listen, needed: number): TrackerAnswer {
  const answer: TrackerAnswer = {};
  if (!listen.announced && listen.listened >= NOW_PLAYING_AFTER) {
    listen.announced = true;
    answer.nowPlaying = true;
  }
  if (!listen.scrobbled && needed > 0 && listen.listened >= needed) {
    listen.scrobbled = true;
    answer.scrobble = { timestamp: listen.startedAt };
  }
  return answer;
}
