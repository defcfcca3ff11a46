import { isArtistBlocked } from '../../../../shared/library-rules';
import { normalizeArtistName } from '../../../../shared/songs/song-key';
import { type Candidate, keyOf } from '../candidate';
import { placesPerArtist } from '../rules';
import { isCyrillic, isTopArtist, recentlyRecommended, type Taste } from './taste';

/**
 * The best candidates, twice as many as songs are wanted. A song that several sources name counts for each of
 * them; artists who are new to the listener come before their favourites.
 */
export function rankCandidates(candidates: readonly Candidate[], taste: Taste, limit: number): Candidate[] {
  const { profile } = taste;
  const scored = mergeSameSongs(candidates)
    .filter(isWantedBy(taste))
    .map((song) => {
      const isTop = isTopArtist(profile, song.artist);
      const script = profile.dominantScript === 'Cyrillic' && isCyrillic(song.title) ? 0.3 : 0;
      return { song, isTop, score: song.match + (isTop ? -0.4 : 0.6) + script + Math.random() * 0.15 };
    })
    .sort((a, b) => b.score - a.score);

  const takePlace = placesPerArtist(2);
  let topPlaces = Math.max(1, Math.floor(0.6 * limit));
  return scored
    .filter(({ song, isTop }) => takePlace(normalizeArtistName(song.artist)) && (!isTop || topPlaces-- > 0))
    .slice(0, 2 * limit)
    .map(({ song }) => song);
}

function mergeSameSongs(candidates: readonly Candidate[]): Candidate[] {
  const songs = new Map<string, Candidate>();
  for (const candidate of candidates) {
    const key = keyOf(candidate);
    const first = songs.get(key);
    songs.set(key, first ? { ...candidate, ...first, match: first.match + candidate.match } : candidate);
  }
  return [...songs.values()];
}

function isWantedBy({ heard, avoid }: Taste): (song: Candidate) => boolean {
  const keys = new Set(avoid.recentKeys);
  const artists = new Set(avoid.blocks.artists.map(normalizeArtistName).filter(Boolean));
  return (song) =>
    !heard.has(song) &&
    !recentlyRecommended.has(song) &&
    !keys.has(keyOf(song)) &&
    !artists.has(normalizeArtistName(song.artist)) &&
    !isArtistBlocked(avoid.blocks.artists, song.artist);
}
