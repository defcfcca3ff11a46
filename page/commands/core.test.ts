// @vitest-environment happy-dom

import { beforeEach, expect, test, vi } from 'vitest';
import type { Track } from '../../shared/track';
import { fakePlayer } from '../player/for-tests/fake-player';
import { goTo, queueRun } from '../player/queue/queue';
import { currentPosition } from '../player/stream/place';
import { on } from '../shell/events';
import { state } from '../shell/state';
import { createCore } from './core';

const song = (id: string): Track => ({
  id,
  title: id,
  artist: 'Maren Oriel',
  duration: 200,
  thumbnail: '',
  url: '',
  platform: 'youtube',
});

const core = createCore();

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  fakePlayer();
});

test('a playlist is made, filled and emptied, and every change is saved and told', () => {
  const told = vi.fn();
  const end = on('plovik:library', told);
  const playlist = core.createPlaylist('  Night trains ');
  const id = playlist?.id ?? '';
  expect(playlist?.name).toBe('Night trains');
  expect(core.createPlaylist('   ')).toBeNull();
  expect(core.createPlaylist('Other')?.id).not.toBe(id);
  expect(core.addToPlaylist(id, song('a'))).toBe(true);
  expect(core.addToPlaylist(id, song('a'))).toBe(false);
  expect(core.addToPlaylist('pl_0', song('a'))).toBe(false);
  core.removeFromPlaylist(id, song('a'));
  core.deletePlaylist(id);
  end();
  expect(JSON.parse(localStorage.getItem('varnoli_playlists') ?? '')).toMatchObject([{ name: 'Other' }]);
  expect(told).toHaveBeenCalledTimes(5);
});

test('songs join the queue after the current one, or ahead of those that the player added', () => {
  core.playNextInQueue(song('first'));
  goTo(0);
  queueRun().append([{ ...song('auto'), _auto: true }]);
  core.addToQueue(song('last'));
  core.playNextInQueue(song('next'));
  expect(state.queue.map(({ id }) => id)).toEqual(['first', 'next', 'last', 'auto']);
});

test('a list that lacks the song begins with it, and a song that is there twice plays where it was asked for', () => {
  const list = [song('a'), song('b'), song('a')];
  void core.playTrack(song('a'), list, 2);
  expect(state.queueIndex).toBe(2);
  void core.playTrack(song('b'), list, 0);
  expect(state.queueIndex).toBe(1);
  void core.playTrack(song('d'), list, 0);
  expect(state.queue.map(({ id }) => id)).toEqual(['d', 'a', 'b', 'a']);
});

test('seek takes any number and holds it inside the song', () => {
  core.seek('12');
  expect(currentPosition()).toBe(12);
  core.seek('soon');
  expect(currentPosition()).toBe(12);
  core.seek(-5);
  expect(currentPosition()).toBe(0);
});

test('what another writer stored shows without a restart', () => {
  localStorage.setItem('varnoli_history', JSON.stringify([song('a')]));
  localStorage.setItem('plovik_theme_accent', '#10b981');
  core.reloadFromStorage(['plovik_theme_accent', '__proto__']);
  expect(state).toMatchObject({ themeAccent: '#10b981', history: [] });
  core.reloadFromStorage(['varnoli_history']);
  expect(state.history).toHaveLength(1);
});
