import type { Page } from 'playwright-core';
import type { ImportSong } from '../../shared/imports';
import { matchQueries } from '../../shared/songs/track-match';
import { catalogue, credit } from '../../tests/world/catalogue';
import { world } from '../../tests/world/control';
import type { Measure, Pair } from './figure';
import { withMusicPage } from './opened';
import { listSongs, makeSounds, openSongs } from './songs';

const SONGS = 1000;
const AT_ONCE = 6;
const delay = 100;

export const matching: Measure[] = [
  {
    figures: [
      {
        label: `Matching ${SONGS} imported songs while music plays, services answering after ${delay} ms`,
        against: `one search for each, ${AT_ONCE} at a time`,
        aim: { atMost: 1.1 },
      },
      { label: 'Music played meanwhile', against: 'the time that passed', aim: { atLeast: 1 } },
    ],
    take: () => withMusicPage(compare),
  },
];

async function compare(page: Page): Promise<Pair[]> {
  const playing = openSongs(1);
  await makeSounds(playing);
  await (await listSongs(page, playing)).click();
  await page.waitForFunction(() => window.PlovikCore?.audio.currentTime);
  await world.trouble('*', { delay });

  const ours = await page.evaluate(match, songsOfRound(0));
  if (ours.found < SONGS * 0.95) throw new Error(`Only ${ours.found} songs were found`);
  const queries = songsOfRound(1).flatMap((song) => matchQueries(song).slice(0, 1));
  const plain = await page.evaluate(search, [queries, AT_ONCE] as const);
  return [
    { ours: ours.ms, plain },
    { ours: ours.playedMs, plain: ours.ms },
  ];
}

/** The catalogue is smaller than the list, and the server remembers searches: each gets a spelling of its own. */
function songsOfRound(round: number): ImportSong[] {
  const { songs } = catalogue();
  const repeats = Math.ceil(SONGS / songs.length);
  return Array.from({ length: repeats }, (_, repeat) => '.'.repeat(round * repeats + repeat + 1))
    .flatMap((dots) =>
      songs.map((song) => ({ title: song.title + dots, artist: credit(song), duration: song.seconds })),
    )
    .slice(0, SONGS);
}

async function match(songs: ImportSong[]): Promise<{ found: number; ms: number; playedMs: number }> {
  const core = window.PlovikCore;
  if (!core) throw new Error('The player is not ready');
  const [begin, position] = [performance.now(), core.audio.currentTime];
  const { length } = await core.matchTracks(songs);
  const ms = performance.now() - begin;
  return { found: length, ms, playedMs: (core.audio.currentTime - position) * 1000 };
}

async function search([queries, atOnce]: readonly [string[], number]): Promise<number> {
  const route = `${window.PlovikCore?.base()}/api/search?platform=ytmusic&limit=8&prefetch=0`;
  const waiting = queries.values();
  const begin = performance.now();
  await Promise.all(
    Array.from({ length: atOnce }, async () => {
      for (const query of waiting) await (await fetch(`${route}&q=${encodeURIComponent(query)}`)).text();
    }),
  );
  return performance.now() - begin;
}
