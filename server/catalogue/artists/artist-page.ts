/** Who an artist is. Several can share a name, so their channel decides wherever it can be told. */

import type { ArtistPage } from '../../../shared/artists-and-albums';
import { channelOwner } from '../../../shared/names';
import { isVideoId } from '../../../shared/songs/video-id';
import { BadRequest } from '../../answers';
import type { Asked, Reply } from '../../handler';
import { type Found, Lookups } from '../recommend/lookups';
import { channelId } from '../youtube-ids';
import type { CreditedArtist } from '../ytm-answer';
import { parseArtistPage, parseSongRows, parseWatchArtists, pickArtist } from '../ytm-artist';
import { ytmRequest } from '../ytm-client';
import { lookupArtistInfo, MOST_SONGS } from './page-by-name';

/** A channel with fewer has no catalogue to speak of: its videos fill the page. */
const ENOUGH_SONGS = 10;
const FOR_GOOD = Number.POSITIVE_INFINITY;

const artistCache = new Lookups<ArtistPage>(100);
const videoArtists = new Lookups<CreditedArtist[]>(500);

export async function handleArtist({
  query: { name, id, video },
}: Asked<'GET /api/artist'>): Reply<'GET /api/artist'> {
  if (!name) throw new BadRequest('Missing artist name');
  return { success: true, artist: await fetchArtistInfo(name, id, video) };
}

/** Never fails: a source that does is only missing from the page. */
export async function fetchArtistInfo(asked: string, id = '', video = ''): Promise<ArtistPage> {
  const name = channelOwner(asked);
  const channel = await resolveArtistId(name, id, video);
  if (channel) return artistCache.get(`id:${channel}`, () => lookupYtmArtist(channel, name));
  return artistCache.get(`name:${name.toLowerCase()}`, async () => {
    const value = await lookupArtistInfo(name);
    // An empty page usually means that the sources were out of reach.
    return { value, keepMs: value.tracks.length > 0 || value.bio ? FOR_GOOD : 0 };
  });
}

/** The channel that was given, else the one that the video credits under this name; empty without either. */
export async function resolveArtistId(name: string, id = '', video = ''): Promise<string> {
  if (channelId(id)) return id;
  if (!isVideoId(video)) return '';
  const credited = await videoArtists.get(video, () =>
    ytmRequest('next', { videoId: video, isAudioOnly: true }, 4000).then(
      (answer) => ({ value: parseWatchArtists(answer, video), keepMs: FOR_GOOD }),
      () => ({ value: [], keepMs: 0 }),
    ),
  );
  return pickArtist(credited, name)?.id ?? '';
}

const browse = (browseId: string, idleMs: number) =>
  ytmRequest('browse', { browseId }, idleMs).catch(() => null);

async function lookupYtmArtist(channel: string, name: string): Promise<Found<ArtistPage>> {
  const found = parseArtistPage(await browse(channel, 5000), channel);
  if (!found) return { value: await fetchArtistInfo(name), keepMs: 0 };
  const { songs: shelf, videos, playlist, ...page } = found;

  // The shelf shows a few songs; the playlist has them all, with their lengths.
  const listed = playlist ? parseSongRows(await browse(playlist, 4000)) : [];
  const songs = listed.length > 0 ? listed : shelf;
  const tracks = (songs.length < ENOUGH_SONGS ? [...songs, ...videos] : songs)
    .filter((song, index, all) => all.findIndex(({ id }) => id === song.id) === index)
    .slice(0, MOST_SONGS)
    .map((song) => ({ ...song, isCached: false }));
  const avatar = page.avatar || (tracks[0]?.thumbnail ?? '');
  return { value: { ...page, avatar, banner: page.banner || page.avatar, tracks }, keepMs: FOR_GOOD };
}
