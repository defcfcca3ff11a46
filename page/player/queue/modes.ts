/** Shuffle and repeat: their buttons, and what is stored. */

import { emit, on } from '../../shell/events';
import type { RepeatMode } from '../../shell/records';
import { state } from '../../shell/state';
import { set } from '../../shell/storage/settings';
import { type OwnText, T } from '../../shell/words';
import { controls } from '../controls/controls';

const REPEAT_TITLES: Record<RepeatMode, OwnText> = {
  off: 'Repeat',
  all: 'Repeat: playlist',
  one: 'Repeat: this song',
};
const AFTER: Record<RepeatMode, RepeatMode> = { off: 'all', all: 'one', one: 'off' };

export function setShuffle(isOn: boolean): void {
  set('isShuffle', isOn);
  for (const button of controls('shuffle')) {
    button.classList.toggle('active', isOn);
    button.setAttribute('aria-pressed', String(isOn));
  }
  emit('plovik:modes');
}

export function toggleShuffle(): boolean {
  setShuffle(!state.isShuffle);
  return state.isShuffle;
}

/** Off, the whole list, this song. */
export function toggleRepeat(): RepeatMode {
  setRepeatMode(AFTER[state.repeatMode]);
  return state.repeatMode;
}

function setRepeatMode(wanted: string): void {
  const mode = Object.hasOwn(AFTER, wanted) ? (wanted as RepeatMode) : 'off';
  set('repeatMode', mode);
  for (const button of controls('repeat')) {
    button.classList.toggle('active', mode !== 'off');
    button.classList.toggle('repeat-one', mode === 'one');
    button.setAttribute('aria-pressed', String(mode !== 'off'));
  }
  nameRepeat();
  emit('plovik:modes');
}

function nameRepeat(): void {
  const title = T(REPEAT_TITLES[state.repeatMode]);
  for (const button of controls('repeat')) {
    button.setAttribute('title', title);
    button.setAttribute('aria-label', title);
  }
}

export function setUpModes(): void {
  setShuffle(state.isShuffle);
  setRepeatMode(state.repeatMode);
  on('plovik:i18n', nameRepeat);
  for (const button of controls('shuffle')) button.addEventListener('click', toggleShuffle);
  for (const button of controls('repeat')) button.addEventListener('click', toggleRepeat);
}
