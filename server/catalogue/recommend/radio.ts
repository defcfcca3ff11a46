import { type BlockList, isTrackBlocked } from '../../../shared/library-rules';
import type { Seed } from '../../../shared/recommendations';
import { radioTrackKey } from '../../../shared/songs/radio-key';
import type { Track } from '../../../shared/track';
import { type Asked, failure, type Reply } from '../../handler';
import { listAt, textAt } from '../json';
import { keyOf, keysOf, type SongName } from './candidate';
import { resolveEnough } from './resolve';
import { dropUnwanted, mixRadio, readLimit } from './rules';
import { readSeed, textsAt } from './seeds';
import { gatherCandidates } from './sources/gather';
import { bareVideoId, seedVideoId } from './sources/youtube';

const MOST_SEEDS = 5;

export async function handleSongRadio(asked: Asked<'POST /api/radio'>): Reply<'POST /api/radio'> {
  const body = await asked.body();
  const seeds = listAt(body.seeds)
    .map((record) => ({ ...readSeed(record), weight: 1 }))
    .filter(({ title, id }) => title || id)
    .slice(0, MOST_SEEDS);
  const ids = listAt(body.exclude, 'ids').map((id) => bareVideoId(textAt(id)));
  const blocks = {
    artists: textsAt(body.blocks, 'artists'),
    songs: listAt(body.blocks, 'songs').map(readBlockedSong),
  };
  const exclude = [...ids, ...textsAt(body.exclude, 'keys')];
  const tracks = await songRadioTracks(seeds, readLimit(body.limit, 25, 5, 40), exclude, blocks);
  return tracks ? { success: true, tracks } : failure(502, 'No answer about similar songs');
}

function readBlockedSong(record: unknown) {
  return { id: textAt(record, 'id'), title: textAt(record, 'title'), artist: textAt(record, 'artist') };
}

/**
 * Songs like the seeds. Unlike My Wave, a radio neither asks what was heard before nor remembers what it brought.
 * No songs mean that there are no others; null, that this couldn't be found out.
 */
async function songRadioTracks(
  seeds: Seed[],
  limit: number,
  exclude: string[],
  blocks: BlockList,
): Promise<Track[] | null> {
  const excluded = new Set([...exclude, ...seeds.flatMap((seed) => [...keysOf(seed), seedVideoId(seed)])]);
  const isNew = (song: SongName & { id?: string }) =>
    ![song.id, keyOf(song), radioTrackKey(song)].some((mark) => mark && excluded.has(mark));

  const gathered = await Promise.all(seeds.map(gatherCandidates));
  const lists = gathered.map(({ candidates }) => {
    const withIds = candidates.map((candidate) => ({ ...candidate, id: candidate.playable?.id ?? '' }));
    return dropUnwanted(withIds, { blocks }).filter(isNew);
  });
  const found = await resolveEnough(mixRadio(lists, 2 * limit, seeds.length > 1 ? 3 : 2), {
    workers: 5,
    limit,
    // Only the upload tells its id and all of its artists.
    accept: (song) => (isNew(song) && !isTrackBlocked(blocks, song) ? song : null),
  });
  const songs = found.sort((a, b) => a.place - b.place).map(({ song }) => song);
  const wanted = dropUnwanted(songs, { blocks }).slice(0, limit);
  const isUnsure = gathered.some(({ hasFailed }) => hasFailed) || lists.some((list) => list.length);
  return wanted.length || !isUnsure ? wanted : null;
}
