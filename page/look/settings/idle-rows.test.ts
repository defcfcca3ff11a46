// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { reloadFromStorage } from '../../shell/storage/reload';
import { set } from '../../shell/storage/settings';
import { setUpIdleRows } from './idle-rows';

test('a row that Slow phone sets anew at each start says so', () => {
  document.body.innerHTML = `<div id="view-settings" class="active"><div class="setting-item">
    <div class="setting-name">Shaped cover</div><button data-setting="shapedCover"></button></div></div>`;
  setUpIdleRows();
  const whyIdle = () => {
    document.querySelector('button')?.click();
    return document.querySelector('.setting-name')?.getAttribute('data-idle');
  };
  set('slowPhone', true);
  expect(whyIdle()).toBe('Set by Slow phone');
  set('slowPhone', false);
  expect(whyIdle()).toBeNull();
});

test('the cover background asks for the automatic look only where that isn’t chosen', () => {
  // An account without the right to own colours.
  globalThis.SELVO_DEV_SERVER = 'https://selvo.example';
  document.body.innerHTML = `<div id="view-settings" class="active"><div class="setting-item">
    <div class="setting-name">Cover background</div><button data-adv="cover_bg"></button></div></div>`;
  setUpIdleRows();
  const whyIdle = (mode: 'auto' | 'dark') => {
    set('themeMode', mode);
    document.querySelector('button')?.click();
    return document.querySelector('.setting-name')?.getAttribute('data-idle');
  };
  expect([whyIdle('dark'), whyIdle('auto')]).toEqual(['Needs Auto (album)', null]);
});

test('a row is no longer idle once another device has switched on what it needs', () => {
  document.body.innerHTML = `<div id="view-settings" class="active"><div class="setting-item">
    <div class="setting-name">Auto-translate</div><button id="btn-tr-auto"></button></div></div>`;
  setUpIdleRows();
  document.querySelector('button')?.click();
  const whyIdle = () => document.querySelector('.setting-name')?.getAttribute('data-idle');
  expect(whyIdle()).toBe('Needs the lyrics translation');
  localStorage.setItem('plovik_tr_enabled', 'true');
  reloadFromStorage(['plovik_tr_enabled']);
  expect(whyIdle()).toBeNull();
});
