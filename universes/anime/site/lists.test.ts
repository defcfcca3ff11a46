// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import { SnapshotPieces } from '../../../page/accounts/anime/pieces';
import { fromSite } from '../../../shared/anime/clean';
import { SiteLists } from './lists';
import { SiteStorage } from './site-storage';

beforeEach(() => localStorage.clear());

test('a write-back is written only over the state it was made from, and always answered by a snapshot', () => {
  const pieces = new SnapshotPieces();
  const told: { hash: string; value: unknown }[] = [];
  const lists = new SiteLists(new SiteStorage(), (piece) => {
    const snapshot = pieces.add({ ...piece });
    if (snapshot) told.push(snapshot);
  });
  const many = Array.from({ length: 100 }, (_, n) => ({ url: `/${n}`, title: `L’Île ${n}` }));
  const data = fromSite({ cont: many, q: { position_v: { time: 3 } } });
  const offer = (id: string, from = '') => {
    lists.write({ id, from, data });
    lists.send('token');
  };

  lists.send('token');
  localStorage.setItem('watched', '[{"url":"/meanwhile"}]');
  offer('late', told[0]?.hash);
  offer('late', told[1]?.hash);
  expect(told.map(({ value }) => fromSite(value).watched.length)).toEqual([0, 1]);

  offer('in time', told[1]?.hash);
  expect(told[2]?.value).toEqual(data);
  expect(localStorage.getItem('history')).toBe(localStorage.getItem('continueWatching'));
  lists.send('the token of a new music page');
  expect(told).toHaveLength(4);
});

test('what is watched in a private session is never told, and gone with the next page', () => {
  const site = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify(value));
  const watch = (name: string) => {
    site('continueWatching', [{ url: `/${name}` }]);
    site(`position_${name}`, { time: 5 });
  };
  const shown = () => [localStorage.getItem('continueWatching'), localStorage.getItem('position_secret')];
  const before = ['[{"url":"/known"}]', null];
  watch('known');
  let storage = new SiteStorage();
  storage.setPrivate(true);
  watch('secret');
  site('watchlist', [{ url: '/kept' }]);
  expect(storage.read('continueWatching')).toEqual([{ url: '/known' }]);
  expect([storage.positions(), storage.read('watchlist')]).toEqual([['position_known'], [{ url: '/kept' }]]);

  for (const isPrivate of [true, false]) {
    storage = new SiteStorage();
    storage.setPrivate(isPrivate);
    expect(shown()).toEqual(before);
    watch('secret');
  }
  expect(storage.positions()).toContain('position_secret');
});
