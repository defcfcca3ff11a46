/**
 * Libraries hold these keys, and other devices and the server compare them with their own. Where a line fails, the
 * code is wrong: a key that has changed finds nothing any more.
 */

import { expect, test } from 'vitest';
import { radioTrackKey } from './radio-key';
import { getTrackNormalizedKey, normalizeArtistName } from './song-key';
import { syncedKey } from './track-key';

test.each([
  [
    'Nova',
    'Night Drive (Official Video) ft. Kestrel',
    'nova::night drive',
    'nova::nightdriveofficialvideoftkestrel',
  ],
  [
    'Nova feat. Kestrel',
    'Night Drive (feat. Wren) [4K]',
    'nova::night drive',
    'novafeatkestrel::nightdrivefeatwren4k',
  ],
  ['  NOVA ', 'Night  Drive!!', 'nova::night drive', 'nova::nightdrive'],
  ['Nova', 'Night Drive ft. Wren (Live)', 'nova::night drive live', 'nova::nightdriveftwrenlive'],
  [
    'Nova - Topic',
    'Drive (Clip officiel) (Paroles)',
    'nova topic::drive clip officiel paroles',
    'nova::driveclipofficielparoles',
  ],
  ['NovaVEVO', 'Drive (Unofficial Remix)', 'novavevo::drive', 'novavevo::driveunofficialremix'],
  ['Daft Tones', 'Lift the Sky - Live', 'daft tones::lift the sky live', 'dafttones::lifttheskylive'],
  ['Tyler, The Creator', 'EARFQUAKE', 'tyler the creator::earfquake', 'tylerthecreator::earfquake'],
  ['Beyoncé', 'Déjà Vu', 'beyoncé::déjà vu', 'beyonce::dejavu'],
  ['Вострель', 'Рассвет (Official Audio)', 'вострель::рассвет', 'вострель::рассветofficialaudio'],
  ['Far Island Line', '夜の船「MV」', 'far island line::夜の船 mv', 'farislandline::夜の船mv'],
  ['Nova', '', 'nova::', 'nova::'],
  [undefined, undefined, '::', '::'],
])('%s, %s: %s and %s', (artist, title, key, radioKey) => {
  expect(getTrackNormalizedKey(artist, title)).toBe(key);
  expect(radioTrackKey({ ...(artist && { artist }), ...(title && { title }) })).toBe(radioKey);
});

test.each([
  ['Nova VEVO', 'nova'],
  ['Nova & Kestrel', 'nova & kestrel'],
  ['Nova - Topic', 'nova -'],
  ['Recordsmith', 'recordsmith'],
  ['Beyoncé Official', 'beyoncé'],
  ['Tyler, The Creator', 'tyler the creator'],
  ['Вострель', 'вострель'],
  ['VEVO', ''],
])('artist %s: "%s"', (name, key) => {
  expect(normalizeArtistName(name)).toBe(key);
});

test.each([
  [{ platform: 'ytmusic', id: 'a', title: 'Drive' }, 'ytmusic:a'],
  [{ id: '', url: 'https://song.test/1' }, 'youtube:https://song.test/1'],
  [
    { title: ' Drive (Official Video) ', artist: 'Nova ft. Wren' },
    'youtube:drive (official video)|nova ft. wren',
  ],
  [null, ''],
])('listened to %j: "%s"', (song, key) => {
  expect(syncedKey(song)).toBe(key);
});
