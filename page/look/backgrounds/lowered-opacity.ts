/** A background that was just added should be seen: the interface lets it through until it goes again. */

import { get, whenChanged } from '../../shell/storage/settings';
import { currentUiAlpha, setUiAlpha } from '../settings/opacity';
import { customBackground } from './custom-background';

const BEFORE = 'plovik_ui_alpha_prev';
const LOWERED_TO = 'plovik_ui_alpha_auto';
const LOWERED_FOR = 'plovik_ui_alpha_auto_kind';
const SEE_THROUGH = 50;

type Kind = 'custom' | 'cover';

export function onBackgroundChanged(kind: Kind, isOn: boolean): void {
  if (!get('backgroundsShow')) return;
  if (isOn) lower(kind);
  else raise(kind);
}

export function setUpLoweredOpacity(): void {
  whenChanged(['coverBackground'], () => onBackgroundChanged('cover', get('coverBackground')));
}

function lower(kind: Kind): void {
  if (currentUiAlpha() <= SEE_THROUGH) return;
  localStorage.setItem(BEFORE, String(currentUiAlpha()));
  localStorage.setItem(LOWERED_TO, String(SEE_THROUGH));
  localStorage.setItem(LOWERED_FOR, kind);
  setUiAlpha(SEE_THROUGH);
}

function raise(kind: Kind): void {
  const cause = localStorage.getItem(LOWERED_FOR);
  const isStillNeeded = cause ? cause !== kind : customBackground() !== '' || get('coverBackground');
  if (isStillNeeded) return;
  const before = localStorage.getItem(BEFORE);
  const isUntouched = localStorage.getItem(LOWERED_TO) === String(currentUiAlpha());
  if (before !== null && isUntouched) setUiAlpha(Number(before));
  for (const key of [BEFORE, LOWERED_TO, LOWERED_FOR]) localStorage.removeItem(key);
}
