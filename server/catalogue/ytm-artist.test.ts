import { expect, test } from 'vitest';
import { channelId } from './youtube-ids';
import { artistRuns } from './ytm-answer';
import {
  parseArtistPage,
  parseArtistResults,
  parseSongRows,
  parseWatchArtists,
  pickArtist,
  sharedTitles,
} from './ytm-artist';

const NOVA = `UC${'n'.repeat(22)}`;
const NOVA_CHANNEL = `UC${'c'.repeat(22)}`;
const WREN = `UC${'w'.repeat(22)}`;

const runs = (...texts: unknown[]) => ({
  runs: texts.map((text) => (typeof text === 'string' ? { text } : text)),
});
const browse = (browseId: string) => ({ browseEndpoint: { browseId } });
const link = (text: string, id: string) => ({ text, navigationEndpoint: browse(id) });
const picture = (url: string) => ({ musicThumbnailRenderer: { thumbnail: { thumbnails: [{ url }] } } });
const column = (text: unknown) => ({ musicResponsiveListItemFlexColumnRenderer: { text } });
const row = (videoId: string, title: string, byline: unknown, length = '') => ({
  musicResponsiveListItemRenderer: {
    playlistItemData: { videoId },
    flexColumns: [column(runs(title)), column(byline)],
    fixedColumns: [{ musicResponsiveListItemFixedColumnRenderer: { text: runs(length) } }],
    thumbnail: picture('https://pictures.example/a=w60-h60-l90-rj'),
  },
});
const card = (title: string, navigationEndpoint: unknown, subtitle: unknown = runs()) => ({
  musicTwoRowItemRenderer: { title: runs(title), navigationEndpoint, subtitle },
});

const header = {
  title: runs('Nova - Topic'),
  thumbnail: picture('https://pictures.example/wide=w540-h225-p-l90-rj'),
  subscriptionButton: {
    subscribeButtonRenderer: { channelId: NOVA_CHANNEL, subscriberCountText: runs('2.4M') },
  },
};
const page = {
  header: { musicImmersiveHeaderRenderer: header },
  contents: {
    deep: [
      {
        musicShelfRenderer: {
          title: runs(link('Songs', 'VLsongs')),
          contents: [
            row('songsong001', 'Night Drive', runs(link('Nova', NOVA)), '3:20'),
            row('short', 'No video', runs('Nova')),
          ],
        },
      },
      {
        musicCarouselShelfRenderer: {
          contents: [
            card('Glass Harbour', browse('MPREb_1')),
            card(
              'Live Film',
              { watchEndpoint: { videoId: 'videovideo1' } },
              runs(link('Wren', WREN), ' • ', '1M views'),
            ),
          ],
        },
      },
      { musicDescriptionShelfRenderer: { description: runs('First.\nStill first.\n \nSecond.') } },
    ],
  },
};

test('an artist page is read wherever its shelves stand', () => {
  expect(parseArtistPage(page, NOVA)).toMatchObject({
    id: NOVA,
    ids: [NOVA, NOVA_CHANNEL],
    name: 'Nova',
    bio: 'First.\nStill first.',
    avatar: 'https://pictures.example/wide=w544-h544-p-l90-rj',
    banner: 'https://pictures.example/wide=w1920-h800-p-l90-rj',
    fans: 2_400_000,
    fansText: '2.4M subscribers',
    isVerified: true,
    releases: ['Glass Harbour'],
    playlist: 'VLsongs',
    songs: [{ id: 'songsong001', title: 'Night Drive', artist: 'Nova', artistId: NOVA, duration: 200 }],
    videos: [{ id: 'videovideo1', artist: 'Wren', artistId: WREN, duration: 0 }],
  });
});

test('a page without a name is none, and a plain channel is never verified', () => {
  expect(parseArtistPage({ header: { musicImmersiveHeaderRenderer: {} } }, NOVA)).toBeUndefined();
  const plain = parseArtistPage({ header: { musicHeaderRenderer: header } }, NOVA);
  expect(plain).toMatchObject({ isVerified: false, songs: [], playlist: '' });
});

test.each([
  ['1,234', 1234],
  ['812 monthly listeners', 812],
  ['1.5K', 1500],
  ['many', 0],
])('"%s" fans are %d', (count, fans) => {
  const button = { subscribeButtonRenderer: { subscriberCountText: runs(count) } };
  const answer = { header: { musicHeaderRenderer: { title: runs('Nova'), subscriptionButton: button } } };
  expect(parseArtistPage(answer, NOVA)?.fans).toBe(fans);
});

test('song rows drop the kind word and take larger covers', () => {
  const byline = runs('Song', ' • ', 'A & B', ' • ', '1.2M views');
  const [song] = parseSongRows({ contents: [row('songsong001', 'Rain', byline)] });
  expect(song).toMatchObject({ artist: 'A & B', duration: 0 });
  expect(song?.thumbnail).toBe('https://pictures.example/a=w544-h544');
});

test('namesakes come with their channel, their audience and a picture', () => {
  const found = row('', 'Nova', runs('Artist', ' • ', '2M monthly audience'));
  Object.assign(found.musicResponsiveListItemRenderer, { navigationEndpoint: browse(NOVA) });
  expect(parseArtistResults({ contents: [found, row('', 'No channel', runs())] })).toEqual([
    {
      id: NOVA,
      name: 'Nova',
      subtitle: '2M monthly audience',
      thumbnail: 'https://pictures.example/a=w240-h240-l90-rj',
    },
  ]);
});

test('the credits of a video tell which artist a name means', () => {
  const panel = (videoId: string, byline: unknown) => ({
    playlistPanelVideoRenderer: { videoId, longBylineText: byline },
  });
  const answer = [
    panel('other', runs()),
    panel('wanted', runs(link('Nova', NOVA), ' & ', link('Wren', WREN))),
  ];
  const credited = parseWatchArtists(answer, 'wanted');
  expect(credited).toEqual(artistRuns([link('Nova', NOVA), link('Wren', WREN)]));
  expect(pickArtist(credited, 'WREN - Topic')?.id).toBe(WREN);
  expect(pickArtist(credited, 'Nova feat. Somebody')?.id).toBe(NOVA);
  expect(pickArtist(credited, '!!!')).toBeUndefined();
});

test('releases are compared across catalogues', () => {
  expect(sharedTitles(['Song (Live)', 'Other'], ['song - Single', 'SONG', '???', 'New'])).toBe(1);
});

test.each([[`${NOVA}x`], ['XCnnnnnnnnnnnnnnnnnnnnnn'], [null]])('%s is no channel id', (id) => {
  expect(channelId(id)).toBeUndefined();
});
