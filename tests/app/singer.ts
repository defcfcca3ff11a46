import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { Track } from '../../shared/track';
import { catalogue, type Upload } from '../world/catalogue';
import { lyricsOf } from '../world/catalogue/lyrics';

/** Songs with words. Of every fifth one the first source has no times. */
export function sungSongs(kind: 'timed' | 'plain'): Upload[] {
  return catalogue().videos.filter(
    ({ kind: upload, access, song }) =>
      upload === 'song' &&
      access === 'open' &&
      song.artists.length === 1 &&
      /^[\w ]+$/.test(song.title) &&
      lyricsOf(song).length > 0 &&
      (song.id % 5 === 0) === (kind === 'plain'),
  );
}

/** Reads along in the list of lyrics. */
export class Singer {
  constructor(private readonly page: Page) {}

  /** Answers once the song sounds. */
  async play(track: Track): Promise<void> {
    await this.page.evaluate((song) => window.PlovikCore?.playTrack(song, [song], 0), track);
    await this.page.waitForFunction(() => window.PlovikCore?.audio.currentTime);
  }

  async pauseAt(second: number): Promise<void> {
    await this.page.evaluate((to) => {
      const audio = window.PlovikCore?.audio;
      audio?.pause();
      if (audio) audio.currentTime = to;
    }, second);
  }

  position(): Promise<number> {
    return this.page.evaluate(() => window.PlovikCore?.audio.currentTime ?? 0);
  }

  lines(): Promise<string[]> {
    return this.page.locator('#lyrics-container:not(.cleared) .lyric-line').allTextContents();
  }

  /** Waits until this line is the lit one and stands in the middle of its list. */
  async sees(text: string | undefined, lit = '.lyric-line.active'): Promise<void> {
    const read = () =>
      this.page.locator(lit).evaluateAll((lines) =>
        lines.map((line) => {
          const [own, list] = [line, line.parentElement].map((element) => {
            const box = element?.getBoundingClientRect();
            return box?.height ? box.top + box.height / 2 : Number.NaN;
          });
          return { text: line.textContent, isCentred: Math.abs(Number(own) - Number(list)) < 3 };
        }),
      );
    await expect.poll(read).toEqual([{ text, isCentred: true }]);
  }
}
