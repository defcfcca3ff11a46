// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import type { Track } from '../../../shared/track';
import { getTrackArt } from '../../shell/covers/track-art';
import { el, findElements } from '../../shell/elements';
import { state } from '../../shell/state';
import { renderTrackBannerFxControls } from './banner-controls';
import { applyBannerLook } from './banner-look';

const songOf = (id: string): Track => ({
  id,
  title: id,
  artist: '',
  duration: 1,
  thumbnail: '',
  url: '',
  platform: 'youtube',
});
const flip = () => document.getElementById('btn-track-banner-custom-fx')?.click();
const variables = (element: HTMLElement | null, ...names: string[]) =>
  names.map((name) => element?.style.getPropertyValue(`--banner-${name}`)).join(' ');
const effects = () => variables(el.tvBg, 'blur', 'opacity', 'fade-base').trim();

function move(name: string, value: number): void {
  const slider = document.getElementById(`slider-track-banner-${name}`) as HTMLInputElement;
  slider.value = String(value);
  slider.dispatchEvent(new Event('input'));
}

beforeEach(() => {
  localStorage.clear();
  document.body.innerHTML = `
    <audio id="native-audio"></audio>
    <div id="tv-bg"></div>
    <button id="btn-track-banner-custom-fx"></button>
    ${['blur', 'opacity', 'fade'].map((name) => `<input id="slider-track-banner-${name}" type="range" />`).join('')}`;
  findElements();
});

test('the playing song’s effects show at once, and come back after being switched off', () => {
  state.currentTrack = songOf('playing');
  renderTrackBannerFxControls(state.currentTrack);
  flip();
  expect(effects()).toBe('3px 1 100%');
  move('opacity', 70);
  move('fade', 30);
  flip();
  expect(effects()).toBe('');
  flip();
  expect(effects()).toBe('3px 0.7 30%');
});

test('another song’s effects touch neither the screen nor the song before', () => {
  const [first, second] = [songOf('first'), songOf('second')];
  state.currentTrack = first;
  renderTrackBannerFxControls(first);
  renderTrackBannerFxControls(second);
  flip();
  move('blur', 12);
  expect(getTrackArt(second).bannerFx).toMatchObject({ enabled: true, blur: 12 });
  expect([getTrackArt(first).bannerFx, effects()]).toEqual([undefined, '']);
});

test.each([
  ['fit', 'contain none'],
  ['stretch', 'fill none'],
  ['anything', 'cover scale(1.06)'],
])('banners stored to %s', (fit, expected) => {
  localStorage.setItem('plovik_banner_fit', fit);
  applyBannerLook();
  expect(variables(document.documentElement, 'object-fit', 'scale')).toBe(expected);
});
