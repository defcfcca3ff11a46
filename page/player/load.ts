/**
 * One start of a song, from the request to play it until another song starts. It holds what is known of this start,
 * and whatever was begun for it ends with it. What goes wrong on the way to its sound is reported here; `recovery.ts`
 * decides what follows.
 */

import type { ToastMessage } from '../shell/toasts';

interface Place {
  /** Seconds into the song. */
  position: number;
  /** This close to the end, the song starts over instead. */
  tail: number;
}

export type Trouble =
  /** A search for its stream ended with nothing to play. */
  | { kind: 'not-found'; error: unknown; isRetry: boolean }
  /** The sound is gone for good, as the element or the stream component says. */
  | { kind: 'lost'; what: string; error?: unknown }
  /** It waits for its sound longer than usual, or too long. */
  | { kind: 'late' }
  | { kind: 'slow'; words: ToastMessage }
  /** It stopped in mid-song a minute ago, and may still go on by itself. */
  | { kind: 'stalled' }
  /** The element wouldn't play. */
  | { kind: 'refused' }
  /** It was the queue's last song, and nobody could say what follows. */
  | { kind: 'next-unknown' };

export class Load {
  /** For the log. */
  readonly number = ++count;
  readonly startedAt = performance.now();
  /** The song came back with the last run's queue, and nobody has started it yet. */
  isRestored = false;
  /** Play was pressed on such a song. */
  isResumed = false;
  /** The next song follows where this one can't be played. */
  isSkippable = false;
  isBeingSkipped = false;
  /** From here on it can stall, but no longer fail to start. */
  isHeard = false;
  /** It would have begun, were there a network. */
  isWithoutNetwork = false;
  /** The listener was told that it waits for the network. */
  isWaitTold = false;
  /** It was heard, and needs its sound again. */
  isSoundLost = false;
  /** In seconds, as its sound told when it was opened. */
  length = 0;
  /** In seconds, how far it has sounded. */
  reached = 0;
  /** Where the song goes on when its sound is opened, or opened again. */
  place: Place | null = null;
  /** Fresh searches since the song was at this position. */
  tries = { position: Number.NEGATIVE_INFINITY, count: 0 };
  /** The search that waits for its time, or for the network. */
  nextTry: (() => void) | null = null;
  /** The way through the local server, once, for a stream that was opened directly. */
  proxyUrl = '';

  private readonly ending = new AbortController();
  private request = new AbortController();

  get isSounding(): boolean {
    return this.isHeard && !this.isSoundLost;
  }

  /** Ends with the load. */
  get signal(): AbortSignal {
    return this.ending.signal;
  }

  /** It searches for one stream at a time: a new search ends the one before. */
  newRequest(): AbortSignal {
    this.cancelRequest();
    this.request = new AbortController();
    return AbortSignal.any([this.signal, this.request.signal]);
  }

  cancelRequest(): void {
    this.request.abort();
  }

  /** A timer that the load's end stops. Answers the function that stops it before. */
  later(ms: number, run: () => void): () => void {
    const stop = () => {
      clearTimeout(timer);
      this.signal.removeEventListener('abort', stop);
    };
    const timer = setTimeout(() => {
      stop();
      run();
    }, ms);
    this.signal.addEventListener('abort', stop);
    return stop;
  }

  report(trouble: Trouble): void {
    if (!this.signal.aborted) decide(this, trouble);
  }

  end(): void {
    this.ending.abort();
  }
}

let count = 0;
let current = new Load();
let decide: (load: Load, trouble: Trouble) => void = () => {};

export function currentLoad(): Load {
  return current;
}

/** Everything that was begun for the song before ends. */
export function beginLoad(): Load {
  current.end();
  current = new Load();
  return current;
}

export function onTrouble(listener: typeof decide): void {
  decide = listener;
}
