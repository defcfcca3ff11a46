import type { LooseRecord } from './records';

/**
 * What the music page publishes on its window for the host, under names that others know too. All else that the
 * host tells the page is a push.
 */
export interface PageFunctions {
  SelvoMusicCommand(command: 'play' | 'pause' | 'next' | 'prev'): void;
  /** The music has the window again; the film website may ask for a song. */
  SelvoFromFilm(query: { q?: string; src?: string }): void;
  SelvoAudience: { anime(message: LooseRecord): void };
}
