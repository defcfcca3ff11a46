import { expect, test } from 'vitest';
import { cleanMeta } from './song-meta';
import { createTracker, scrobbleAfter } from './tracker';

test.each([
  [30, 0],
  [Number.POSITIVE_INFINITY, 0],
  [31, 15.5],
  [600, 240],
  [Number.NaN, 240],
])('a song of %s s needs %s s', (duration, needed) => expect(scrobbleAfter(duration)).toBe(needed));

/** Each step is "second@position" of a three-minute song, with "p" when paused and "-" when not followed. */
test.each([
  ['plain listening', '0@0 0.5@0.5 1@1 89@89 90@90 180@180', 'playing@1 scrobble(0)@90'],
  ['a seek ahead', '0@0 10@10 11@170 21@180', 'playing@10'],
  ['a stalled stream', '0@0 50@50 200@50 239@89 240@90', 'playing@50 scrobble(0)@240'],
  ['a move while paused', '0@0 10@10 200@120p 201@121', 'playing@10'],
  ['a repeat', '0@0 180@180 181@0 182@1 271@90', 'playing@180 scrobble(0)@180 playing@182 scrobble(181)@271'],
  ['a jump back before the scrobble', '0@0 60@60 61@0 91@30', 'playing@60 scrobble(0)@91'],
  ['a private stretch', '0@0 60@60 61@61- 70@70 159@159 160@160', 'playing@60 playing@159 scrobble(70)@160'],
])('%s', (_, steps, expected) => {
  const tracker = createTracker();
  const told = steps.split(' ').flatMap((step) => {
    const [second = 0, position = 0] = step.split('@').map(Number.parseFloat);
    const key = step.endsWith('-') ? '' : 'song';
    const playing = !step.endsWith('p');
    const { nowPlaying, scrobble } = tracker.tick({
      key,
      playing,
      position,
      duration: 180,
      now: second * 1000,
    });
    return [nowPlaying && `playing@${second}`, scrobble && `scrobble(${scrobble.timestamp})@${second}`];
  });
  expect(told.filter(Boolean).join(' ')).toBe(expected);
});

test.each([
  ['Maren - Low Water (Official Music Video)', 'MarenVEVO', 'Maren / Low Water'],
  ['Low  Water [ Lyrics ] (Slowed+Reverb)', 'Maren - Topic', 'Maren / Low Water'],
  ['Maren ft. Wren - Low Water', 'Harbour Records', 'Maren / Low Water'],
  ['Left - Right', 'Someone', 'Someone / Left - Right'],
  ['Maren - Low Water (Lyrics)', 'Word Hub', 'Maren / Low Water'],
  ['MAREN - LOW WATER M/V', 'Word Hub', 'MAREN / LOW WATER'],
  ['Left - Right (Remastered 2003)', 'Someone', 'Someone / Left - Right'],
  ['Avalon - Remastered 2003', 'Roxy Music', 'Roxy Music / Avalon - Remastered 2003'],
  ['Maren - Low Water (Official Video)', 'Maren Music', 'Maren / Low Water'],
  ['Killer Maren - Remastered 2011', 'Maren', 'Maren / Killer Maren - Remastered 2011'],
  ['Song (Official Video HD)', 'A (feat. B)', 'A / Song'],
  ['Low Water (Clip officiel) [Live]', 'Maren', 'Maren / Low Water [Live]'],
  ['Kite Republic – Thermals (4K Remaster)', 'kiterepublic', 'Kite Republic / Thermals'],
  ['Thermals - Kite Republic', 'KiteRepublicVEVO', 'Kite Republic / Thermals'],
  ['Toll', 'Osk, The Ferryman', 'Osk, The Ferryman / Toll'],
  ['Osk, The Ferryman ft. Wren – Toll', 'Osk, The Ferryman', 'Osk, The Ferryman / Toll'],
  ['Salt, Rope & Tide - Ebb (Official HD Video)', 'SaltRopeandTideVEVO', 'Salt, Rope & Tide / Ebb'],
  ['Salt, Rope & Tide - Ebb', 'SaltRopeTideVEVO', 'Salt, Rope & Tide / Ebb'],
  ['Song', 'A, B & C', 'A / Song'],
  ['Song', 'A & B', 'A & B / Song'],
  ['(Official Video)', 'A', undefined],
  ['Song', 'Unknown Artist', undefined],
])('%s by %s is told as %s', (title, artist, expected) => {
  const meta = cleanMeta({ title, artist });
  expect(meta && `${meta.artist} / ${meta.track}`).toBe(expected);
});

test('where the catalogue knows who comes first, Last.fm hears that', () => {
  const told = (artist: string, leadArtist: string) =>
    cleanMeta({ title: 'Ebb', artist, leadArtist })?.artist;
  expect(told('Salt, Rope & Tide', 'Salt, Rope & Tide')).toBe('Salt, Rope & Tide');
  expect(told('Osk, The Ferryman & Wren', 'Osk, The Ferryman')).toBe('Osk, The Ferryman');
});
