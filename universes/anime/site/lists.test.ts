// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { SnapshotPieces } from '../../../page/accounts/anime/pieces';
import { fromSite } from '../../../shared/anime/clean';
import { SiteLists } from './lists';

test('a write-back is written only over the state it was made from, and always answered by a snapshot', () => {
  const pieces = new SnapshotPieces();
  const told: { hash: string; value: unknown }[] = [];
  const lists = new SiteLists((piece) => {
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
