import { expect, test, vi } from 'vitest';
import { fetchItunesJson } from '../catalogue/requests';
import { fetchPicture } from './fetch-picture';
import { fetchOnlineCover } from './online-cover';

vi.mock('../catalogue/requests');
vi.mock('./fetch-picture');

const found = (trackName: string, artistName: string) => ({
  trackName,
  artistName,
  artworkUrl100: 'https://pictures.example/100x100bb.jpg',
});

vi.mocked(fetchItunesJson).mockResolvedValue({
  results: [
    found('Harbour Lights', 'Nobody'),
    found('Ocean Drive (Remastered)', 'Mara Lind & Sons'),
    found('तेरी मेरी', 'मीरा'),
  ],
});
vi.mocked(fetchPicture).mockResolvedValue(Buffer.alloc(500));

test.each([
  ['the song by title and artist', 'Ocean Drive', 'Mara Lind', true],
  ['a song whose upload names more', 'ocean-drive [Official Video] (HD)', 'MARA LIND & SONS - Topic', true],
  ['a song without an artist', 'Ocean Drive', 'Unknown Artist', true],
  ['another artist', 'Ocean Drive', 'Teo Vale', false],
  ['another song with the same consonants', 'तारा', 'मीरा', false],
  ['a title of symbols only', '???', 'Mara Lind', false],
  ['an artist of symbols only', 'Ocean Drive', '***', false],
  ['nothing but a remark', '(Live)', 'Mara Lind', false],
])('a cover for %s', async (_, title, artist, exists) => {
  vi.mocked(fetchPicture).mockClear();
  expect(Boolean(await fetchOnlineCover({ title, artist }))).toBe(exists);
  const pictures = vi.mocked(fetchPicture).mock.calls.map(([address]) => address);
  expect(pictures).toEqual(exists ? ['https://pictures.example/600x600bb.jpg'] : []);
});
