// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { type PresenceTrack, SelvoDiscord } from './discord-settings';

const SONG: PresenceTrack = {
  title: 'Low Tide',
  artist: 'Ann {app}',
  album: '',
  platform: 'local',
  duration: 200,
  position: 64,
  isPlaying: true,
  thumbnail: 'https://a/cover',
  url: 'https://a/song',
};
const PAUSED = { isPlaying: false };

test.each<[stored: unknown, song: Partial<PresenceTrack>, expected: object]>([
  ['{', {}, { type: 2, details: 'Low Tide', state: 'Ann {app}', time: 'bar', url: SONG.url }],
  [{}, PAUSED, { state: 'En pause · Ann {app}', time: 'none' }],
  [{ state: '' }, PAUSED, { state: 'En pause' }],
  [{ pausedText: '' }, PAUSED, { state: 'Ann {app}' }],
  [
    { details: '{album}  {plateforme} {constructor} {app}' },
    {},
    { details: 'Mes fichiers {constructor} SELVO' },
  ],
  [{ details: '' }, { title: 'X' }, { details: 'X ' }],
  [{ details: 7 }, { title: '' }, { details: 'SELVO' }],
  [{ image: false, button: false }, {}, { thumbnail: '', url: '' }],
  [
    { type: 5, clientId: '123', buttonLabel: 'é'.repeat(40) },
    {},
    { type: 2, clientId: '', buttonLabel: 'é'.repeat(30) },
  ],
])('%j with %j', (stored, song, expected) => {
  localStorage.setItem('selvo_discord', typeof stored === 'string' ? stored : JSON.stringify(stored));
  expect(SelvoDiscord.build({ ...SONG, ...song })).toMatchObject(expected);
});

test('a pause can be hidden', () => {
  localStorage.setItem('selvo_discord', '{"paused":"hide"}');
  expect(SelvoDiscord.build({ ...SONG, ...PAUSED })).toBeNull();
});
