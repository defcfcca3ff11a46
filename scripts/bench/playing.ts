import { setTimeout as wait } from 'node:timers/promises';
import type { Application } from '../../tests/app/application';
import type { Measure } from './figure';
import { withBarePage, withMusicPage } from './opened';
import { processorTimeOf } from './processes';
import { bareAddressOf, listSongs, openSongs } from './songs';

const PLAYING_S = 30;
/** By then the song has been copied to the disk, which is no part of playing it. */
const COPIED_S = 20;
const against = 'a bare audio element';

export const playing: Measure[] = [
  {
    figures: [
      {
        label: 'Processor time while music plays in performance mode, window shown',
        against,
        aim: { atMost: 2 },
      },
      { label: 'The same, window hidden', against, aim: { atMost: 1.2 } },
    ],
    take: () =>
      withMusicPage((_, player) => withBarePage('<audio></audio>', (_, bare) => costs(player, bare))),
  },
];

async function costs(player: Application, bare: Application): Promise<number[]> {
  const [song] = openSongs(1);
  if (!song) throw new Error('The world has no long song');
  await (await listSongs(player.page, [song])).click();
  await bare.page.evaluate(
    (address) => {
      const audio = document.querySelector('audio');
      if (audio) audio.src = address;
      void audio?.play();
    },
    await bareAddressOf(song),
  );

  const read = () => [player, bare].map((application) => processorTimeOf(application.process.pid));
  const compare = async (): Promise<number> => {
    const before = read();
    await wait(PLAYING_S * 1000);
    const [ours = 0, plain = 0] = read().map((after, index) => after - (before[index] ?? 0));
    return ours / plain;
  };
  await wait(COPIED_S * 1000);
  const shown = await compare();
  await player.page.evaluate(() => window.hostAPI?.minimizeWindow());
  await wait(3000);
  return [shown, await compare()];
}
