import { expect, test } from 'vitest';
import { type Listening, weighTaste } from './taste-profile';

const NOW = 1e12;
const DAY = 86_400_000;
const song = { id: 'a', artist: 'Kestrel', title: 'Low Water' };
const played = { ...song, playedAt: NOW };
const liked = (...likedArtists: string[]) => ({ likedTracks: [{ ...song, key: '' }], likedArtists });

function tasteOf(listening: Partial<Listening>, maxSeeds = 8) {
  const feedback = { likedTracks: [], likedArtists: [] };
  return weighTaste(
    { favorites: [], history: [], feedback, platform: 'ytmusic', ...listening },
    maxSeeds,
    NOW,
  );
}

test.each<[string, Partial<Listening>, number[]]>([
  ['a play loses half in three weeks', { history: [{ ...song, playedAt: NOW - 21 * DAY }] }, [0.5]],
  ['a play from the future counts as one of now', { history: [{ ...song, playedAt: NOW + DAY }] }, [1]],
  ['without a time its place counts', { history: [{ id: 'nameless' }, song] }, [0.97]],
  ['repeats add two at most', { history: Array(7).fill(played) }, [3]],
  ['each upload of a song adds its share', { history: [played, { ...played, id: 'b' }] }, [2]],
  ['a favourite counts once', { favorites: [song, { ...song, title: 'Low Water (Official Video)' }] }, [3]],
  ['like, play and rated mix add up', { favorites: [song], history: [played], feedback: liked() }, [7]],
  ['a song without an artist is no seed', { favorites: [{ ...song, artist: ' ' }] }, []],
  ['nor is one by an unknown artist', { favorites: [{ ...song, artist: 'Unknown artist' }] }, []],
])('%s', (_, listening, weights) => {
  expect(tasteOf(listening).seeds.map(({ weight }) => weight)).toEqual(weights);
});

test('the heaviest come first, and of equals the first met', () => {
  const favorites = ['One', 'Two', 'Three'].map((artist) => ({ artist, title: 'Song' }));
  const history = [{ ...played, artist: 'Three', title: 'Song', platform: 'soundcloud' as const }];
  const taste = tasteOf(
    { favorites, history, feedback: liked(' Stranger ', 'two VEVO', 'Unknown artist') },
    2,
  );
  expect(taste.seeds).toEqual([
    { artist: 'Three', title: 'Song', id: 'a', platform: 'soundcloud', weight: 4 },
    { artist: 'One', title: 'Song', id: '', platform: 'ytmusic', weight: 3 },
  ]);
  expect(taste.topArtists).toEqual(['Two', 'Three', 'Stranger', 'One', 'Kestrel']);
  expect(taste.trackCount).toBe(4);
});

test.each([
  [35, 'Latin'],
  [36, 'Cyrillic'],
])('%i Cyrillic titles in a hundred: %s', (count, dominantScript) => {
  const history = Array.from({ length: 100 }, (_, at) => ({
    title: at < count ? 'Вода' : 'Water',
    duration: at,
  }));
  expect(tasteOf({ history })).toMatchObject({ dominantScript, avgDuration: 50 });
});
