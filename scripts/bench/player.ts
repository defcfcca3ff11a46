import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { Application } from '../../tests/app/application';
import { catalogue, type Upload } from '../../tests/world/catalogue';
import { world } from '../../tests/world/control';
import { soundFile } from '../../tests/world/media';
import { emptyApplication } from './empty';
import { type Figure, median, times } from './figure';
import { longList } from './long-list';
import { processorTimeOf } from './processes';

const BARE_HOST = 'sound.world.test';

interface Pair {
  player: Application;
  /** An empty page that has nothing but an audio element. */
  bare: Application;
}

export async function measurePlayer(): Promise<Figure[]> {
  return [
    ...(await withPair(async ({ player, bare }) => [
      await firstSound(player.page, bare.page),
      await longList(player.page),
    ])),
    // Opened anew: each song that was started is copied to the disk later on.
    ...(await withPair(playingCost)),
  ];
}

async function withPair(measure: (pair: Pair) => Promise<Figure[]>): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'selvo-bench-'));
  const [player, bare] = await Promise.all([
    Application.launch({ home: join(folder, 'home') }),
    Application.launch(emptyApplication(folder, '<audio></audio>')),
  ]);
  try {
    await player.openMusic();
    await bare.page.waitForSelector('audio', { state: 'attached' });
    return await measure({ player, bare });
  } finally {
    await Promise.all([player.quit(), bare.quit()]);
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Songs that stream at once, and are long enough to be listened to for a while. */
function openSongs(count: number): Upload[] {
  const isOpen = ({ kind, access, seconds }: Upload) =>
    kind === 'song' && access === 'open' && seconds > 2 * PLAYING_S + 60;
  return catalogue().videos.filter(isOpen).slice(0, count);
}

async function firstSound(player: Page, bare: Page): Promise<Figure> {
  const songs = openSongs(12);
  // Made beforehand, so that nobody waits for the world's own work.
  const files = await Promise.all(songs.map(({ pitch, seconds }) => soundFile(pitch, seconds, 'webm')));
  await player.evaluate(listenToOutput);
  await listSongs(player, songs);
  const ours: number[] = [];
  const plain: number[] = [];
  // From the end: the player looks up the songs after the one that plays, and these are to be new to it.
  for (const [index, file] of [...files.entries()].reverse()) {
    await world.trouble(BARE_HOST, { file, headers: { 'content-type': 'audio/webm' } });
    plain.push(await bare.evaluate(playBare, `https://${BARE_HOST}/${index}`));
    const row = player.locator('#favorites-tracks-list .track-row').nth(index);
    const heard = player.evaluate(untilHeard);
    await row.click({ delay: PRESS_MS });
    ours.push(await heard);
    await player.evaluate(pause);
  }
  await world.reset();
  return {
    label: 'From a click on a song to its first sound',
    value: median(ours) / median(plain),
    against: 'the same sound in a bare audio element',
    aim: 'under 1.5',
  };
}

async function listSongs(page: Page, songs: Upload[]): Promise<void> {
  const favorites = songs.map(({ id, title, by, seconds }, index) => ({
    id,
    url: `https://www.youtube.com/watch?v=${id}`,
    title,
    artist: by.name,
    duration: seconds,
    thumbnail: '',
    platform: 'youtube',
    addedAt: 1e12 - index,
  }));
  await page.evaluate((list) => {
    localStorage.setItem('varnoli_favorites', JSON.stringify(list));
    window.PlovikCore?.reloadFromStorage(['varnoli_favorites']);
  }, favorites);
  await page.locator('#nav-favorites').click();
  await page.locator('#favorites-tracks-list .track-row').first().waitFor();
}

declare global {
  interface Window {
    /** Hears what the player gives to the loudspeaker. */
    benchEar?: AnalyserNode;
  }
}

/** Before the page has built its sound. */
function listenToOutput(): void {
  const connect = AudioNode.prototype.connect as (this: AudioNode, target: AudioNode) => AudioNode;
  AudioNode.prototype.connect = function (this: AudioNode, target: AudioNode) {
    if (target instanceof AudioDestinationNode) {
      window.benchEar = new AnalyserNode(target.context, { fftSize: 1024 });
      connect.call(this, window.benchEar);
    }
    return connect.call(this, target);
  } as AudioNode['connect'];
}

/** Once the player is silent. */
async function pause(): Promise<void> {
  const samples = new Float32Array(1024);
  window.PlovikCore?.togglePlay();
  do {
    await new Promise((resolve) => setTimeout(resolve, 20));
    window.benchEar?.getFloatTimeDomainData(samples);
  } while (samples.some((sample) => sample !== 0));
}

/** Milliseconds from the next click to the first sound. */
async function untilHeard(): Promise<number> {
  const samples = new Float32Array(1024);
  let clickedAt = 0;
  addEventListener('click', () => (clickedAt = performance.now()), { capture: true, once: true });
  do {
    await new Promise((resolve) => setTimeout(resolve));
    window.benchEar?.getFloatTimeDomainData(samples);
  } while (!samples.some((sample) => Math.abs(sample) > 0.001));
  return performance.now() - clickedAt;
}

async function playBare(address: string): Promise<number> {
  const audio = document.querySelector('audio');
  if (!audio) throw new Error('The page has no audio element');
  const begin = performance.now();
  audio.src = address;
  void audio.play();
  while (!audio.currentTime) await new Promise((resolve) => setTimeout(resolve));
  const milliseconds = performance.now() - begin;
  audio.pause();
  return milliseconds;
}

/** How long people hold a mouse button down. */
const PRESS_MS = 80;
const PLAYING_S = 60;
const PIECES = 10;
/** By then the song has been copied to the disk, which is no part of playing it. */
const COPIED_S = 20;

async function playingCost({ player, bare }: Pair): Promise<Figure[]> {
  const songs = openSongs(1);
  const [song] = songs;
  if (!song) throw new Error('The world has no long song');
  await listSongs(player.page, songs);
  await player.page.locator('#favorites-tracks-list .track-row').click();
  const file = await soundFile(song.pitch, song.seconds, 'webm');
  await world.trouble(BARE_HOST, { file, headers: { 'content-type': 'audio/webm' } });
  await bare.page.evaluate((address) => {
    const audio = document.querySelector('audio');
    if (audio) audio.src = address;
    void audio?.play();
  }, `https://${BARE_HOST}/song`);

  const read = () => [player, bare].map((application) => processorTimeOf(application.process.pid));
  // In short pieces, since now and then the engine's silent loudspeaker works for seconds to catch up.
  const compare = async (): Promise<number> => {
    const pieces = await times(PIECES, async () => {
      const before = read();
      await wait((PLAYING_S / PIECES) * 1000);
      return read().map((after, index) => after - (before[index] ?? 0));
    });
    const [ours = 0, plain = 1] = [0, 1].map((index) => median(pieces.map((piece) => piece[index] ?? 0)));
    return ours / plain;
  };
  const against = 'a bare audio element';
  await wait(COPIED_S * 1000);
  const shown = await compare();
  await player.page.evaluate(() => window.hostAPI?.minimizeWindow());
  await wait(3000);
  const hidden = await compare();
  await world.reset();
  return [
    { label: 'Processor time while music plays, window shown', value: shown, against, aim: 'under 2' },
    { label: 'The same, window hidden', value: hidden, against, aim: 'under 1.2' },
  ];
}
