import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import { type Measure, median } from './figure';
import { withBarePage, withMusicPage } from './opened';
import { bareAddressOf, listSongs, openSongs } from './songs';

/** How long people hold a mouse button down. */
const PRESS_MS = 80;
const against = 'the same sound in a bare audio element';

export const firstSound: Measure[] = [
  {
    figures: [
      {
        label: 'From a click to the first sound, no head start (Enter, Next, a card)',
        against,
        aim: { atMost: 1.5 },
      },
      {
        label: `From a click to the first sound, with the head start of a mouse button held ${PRESS_MS} ms on a row`,
        against,
        aim: { atMost: 1.1 },
      },
    ],
    take: () => withMusicPage((player) => withBarePage('<audio></audio>', (bare) => compare(player, bare))),
  },
];

async function compare(player: Page, bare: Page): Promise<number[]> {
  const songs = openSongs(30);
  await player.evaluate(listenToOutput);
  const rows = await listSongs(player, songs);
  const [plain, unprepared, prepared]: [number[], number[], number[]] = [[], [], []];
  const timeOf = async (row: Locator, click: () => Promise<void>) => {
    await row.hover();
    const heard = player.evaluate(untilHeard);
    await click();
    const milliseconds = await heard;
    await player.evaluate(pause);
    return milliseconds;
  };
  // From the end: the player looks up the songs after the one that plays, and these are to be new to it.
  for (const [index, song] of [...songs.entries()].reverse()) {
    plain.push(await bare.evaluate(playBare, await bareAddressOf(song)));
    const row = rows.nth(index);
    if (index % 2) unprepared.push(await timeOf(row, () => row.dispatchEvent('click')));
    else
      prepared.push(
        await timeOf(row, () =>
          player.mouse
            .down()
            .then(() => wait(PRESS_MS))
            .then(() => player.mouse.up()),
        ),
      );
  }
  return [unprepared, prepared].map((ours) => median(ours) / median(plain));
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
