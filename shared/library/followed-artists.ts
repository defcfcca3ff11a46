import { nameKey } from '../names';
import { listOf, type Maybe } from './list-of';

/** An artist the listener follows; the stored list holds the newest first. */
export interface FollowedArtist {
  name: string;
  avatar: string;
  fans: number;
  /** Epoch ms. */
  followedAt: number;
  /** The YouTube Music channel id, where it is known. */
  id?: string;
}

/** An artist as the artist page holds it. */
export interface ArtistRecord {
  name?: string | undefined;
  id?: string | undefined;
  /** Every channel id the artist answers to. */
  ids?: readonly string[] | undefined;
  avatar?: string | undefined;
  fans?: number | undefined;
}

/** Several artists can share one name, so a channel id decides where both sides have one. */
export function followMatches(entry: Maybe<FollowedArtist>, artist: Maybe<ArtistRecord>): boolean {
  if (!entry || !artist) return false;
  const ids = [artist.id, ...(artist.ids ?? [])].filter(Boolean);
  if (entry.id && ids.length > 0) return ids.includes(entry.id);
  const key = nameKey(artist.name);
  return key !== '' && key === nameKey(entry.name);
}

export function isArtistFollowed(
  list: Maybe<readonly FollowedArtist[]>,
  artist: Maybe<ArtistRecord>,
): boolean {
  return listOf(list).some((entry) => followMatches(entry, artist));
}

function followEntry(artist: ArtistRecord, now: number): FollowedArtist {
  return {
    name: (artist.name ?? '').trim(),
    avatar: artist.avatar || '',
    fans: Number(artist.fans) || 0,
    followedAt: now,
    ...(artist.id ? { id: artist.id } : {}),
  };
}

export function toggleFollowArtist(
  list: Maybe<readonly FollowedArtist[]>,
  artist: ArtistRecord,
  now = Date.now(),
): { list: readonly FollowedArtist[]; followed: boolean } {
  const entries = listOf(list);
  const others = entries.filter((entry) => !followMatches(entry, artist));
  if (others.length < entries.length) return { list: others, followed: false };
  if (!nameKey(artist.name)) return { list: entries, followed: false };
  return { list: [followEntry(artist, now), ...entries], followed: true };
}

/** What a followed artist's own page knows better; the very same record when it knows nothing new. */
function learn(entry: FollowedArtist, artist: ArtistRecord): FollowedArtist {
  const news: Partial<FollowedArtist> = {};
  const fans = Number(artist.fans) || 0;
  if (!entry.id && artist.id) news.id = artist.id;
  if (artist.avatar && artist.avatar !== entry.avatar) news.avatar = artist.avatar;
  if (fans && fans !== entry.fans) news.fans = fans;
  if (!entry.name && artist.name) news.name = artist.name;
  return Object.keys(news).length > 0 ? { ...entry, ...news } : entry;
}

/** Callers store the list only when `changed` says so: each write would be synchronised. */
export function refreshFollowed(
  list: Maybe<readonly FollowedArtist[]>,
  artist: ArtistRecord,
): { list: FollowedArtist[]; changed: boolean } {
  const entries = listOf(list);
  const refreshed = entries.map((entry) => (followMatches(entry, artist) ? learn(entry, artist) : entry));
  return { list: refreshed, changed: refreshed.some((entry, i) => entry !== entries[i]) };
}
