/** SELVO_CRASHES=20 asks for more rounds than the usual two. */

import { execFileSync } from 'node:child_process';
import { copyFileSync, existsSync, mkdtempSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Track } from '../../shared/track';
import { inWorld } from '../world/control';
import { Application } from './application';
import { openSongs } from './songs';

const ROUNDS = Number(process.env.SELVO_CRASHES ?? 2);
/** What was confirmed this long before a crash has to survive it. */
const SAFE_AFTER_MS = 2000;
/** The history forgets older songs by itself. */
const LAST_PLAYS = 30;
const KINDS = ['like', 'play', 'import', 'download'] as const;

type Kind = (typeof KINDS)[number];
interface Deed {
  kind: Kind;
  /** By which it is found again. */
  name: string;
  at: number;
}

test.runIf(inWorld)(
  'a crash loses no like, play, import or download that was confirmed two seconds before',
  { timeout: (ROUNDS + 1) * 120_000 },
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'music-'));
    const env = { PLOVIK_DIALOG_ANSWERS: join(folder, 'answers.json') };
    const listener = new Listener(folder);
    const promised: Deed[] = [];
    let app = await Application.launch({ onStandIn: true, env });
    onTestFinished(() => app.close());
    let page = await app.openMusic();

    for (let round = 1; round <= ROUNDS; round++) {
      const done: Deed[] = [];
      const doings = KINDS.map((kind) => listener.keepDoing(kind, page, done));
      const busy = Promise.allSettled(doings);
      const hasDoneAll = () => KINDS.every((kind) => done.some((deed) => deed.kind === kind));
      await Promise.race([vi.waitUntil(hasDoneAll, 100_000), ...doings]);
      await wait(SAFE_AFTER_MS + Math.random() * 1500);
      const crashedAt = Date.now();
      await app.crash();
      await busy;
      promised.push(...done.filter(({ at }) => at <= crashedAt - SAFE_AFTER_MS));

      app = await Application.launch({ onStandIn: true, home: app.home, env });
      page = await app.openMusic();
      expect(await lostOf(promised, page), `round ${round}`).toEqual([]);
      const counts = KINDS.map((kind) => `${kind} ${promised.filter((deed) => deed.kind === kind).length}`);
      console.log(`Kept through crash ${round}: ${counts.join(', ')}`);
    }
  },
);

/** Does each thing again and again; a deed answers its name once the page has confirmed it. */
class Listener {
  private readonly songs = openSongs();
  private readonly counts = { like: 0, play: 0, import: 0, download: 0 };

  constructor(private readonly folder: string) {
    execFileSync('ffmpeg', [
      '-v',
      'error',
      '-f',
      'lavfi',
      '-i',
      'sine=duration=20',
      join(folder, 'tone.mp3'),
    ]);
  }

  /** Until the application is gone. */
  async keepDoing(kind: Kind, page: Page, done: Deed[]): Promise<never> {
    for (;;) {
      done.push({ kind, name: await this[kind](page, ++this.counts[kind]), at: Date.now() });
      await wait(kind === 'like' ? 200 : 1000);
    }
  }

  private async like(page: Page, number: number): Promise<string> {
    const song = { ...this.songs[0], id: `liked${number}`, url: '', title: `Liked ${number}` } as Track;
    expect(await page.evaluate((song) => window.PlovikCore?.toggleFavorite(song), song)).toBe(true);
    return song.title;
  }

  private async play(page: Page, number: number): Promise<string> {
    const song = this.songs[number % this.songs.length] as Track;
    await page.evaluate((song) => void window.PlovikCore?.playTrack(song), song);
    await page.waitForFunction(() => window.PlovikCore?.state.trackLoading === false);
    return song.id;
  }

  private async import(page: Page, number: number): Promise<string> {
    const title = `Own ${number}`;
    const file = join(this.folder, `Me - ${title}.mp3`);
    copyFileSync(join(this.folder, 'tone.mp3'), file);
    writeFileSync(join(this.folder, 'answers.json'), JSON.stringify([file]));
    await page.locator('#btn-add-local-files').dispatchEvent('click');
    await page.waitForFunction(
      (title) => window.PlovikCore?.state.localTracks.some((song) => song.title === title),
      title,
    );
    return title;
  }

  private async download(page: Page): Promise<string> {
    await page.waitForFunction(() => window.PlovikCore?.state.currentTrack);
    await page.locator('#download-modal').waitFor({ state: 'hidden' });
    await page.locator('#btn-playbar-more').dispatchEvent('click');
    // Its beginning is enough, and quick to make on a busy machine.
    await page.locator('#trim-end').fill('0:10');
    const [answer] = await Promise.all([
      page.waitForResponse(
        (one) => /api\/(encode|download)\?/.test(one.url()) && one.request().method() !== 'OPTIONS',
      ),
      page
        .getByRole('button', { name: /^Download \w+$/ })
        .last()
        .dispatchEvent('click'),
    ]);
    const { directory, filename } = await answer.json();
    return join(directory, filename);
  }
}

async function lostOf(promised: Deed[], page: Page): Promise<Deed[]> {
  const kept = await page.evaluate(async () => {
    const { state, base } = window.PlovikCore as NonNullable<typeof window.PlovikCore>;
    const files: Track[] = await (await fetch(`${base()}/api/library`)).json();
    const isThere = async ({ id }: Track) => (await fetch(`${base()}/api/library-file?id=${id}`)).ok;
    const whole = await Promise.all(files.map(isThere));
    return {
      likes: state.favorites.map(({ title }) => title),
      heard: state.history.map(({ id }) => id),
      queue: state.queue.map(({ id }) => id),
      files: files.filter((_, index) => whole[index]).map(({ title }) => title),
    };
  });
  const forgotten = promised.filter(({ kind }) => kind === 'play').slice(0, -LAST_PLAYS);
  const isKept: Record<Kind, (name: string) => boolean> = {
    like: (title) => kept.likes.includes(title),
    play: (id) => kept.heard.includes(id) && kept.queue.includes(id),
    import: (title) => kept.files.includes(title),
    download: (path) => existsSync(path) && statSync(path).size > 20_000,
  };
  return promised.filter((deed) => !forgotten.includes(deed) && !isKept[deed.kind](deed.name));
}
