/**
 * A light page and a background each set the interface's opacity for as long as they last. Either can end first, so
 * the one that stays takes over what the other would have put back.
 */

interface Change {
  /** Storage keys. */
  before: string;
  setTo: string;
}

/** See-through panels read badly on a light page. */
export const FOR_LIGHT: Change = {
  before: 'plovik_ui_alpha_light_prev',
  setTo: 'plovik_ui_alpha_light_auto',
};
/** A background that was just added should be seen. */
export const FOR_BACKGROUND: Change = { before: 'plovik_ui_alpha_prev', setTo: 'plovik_ui_alpha_auto' };

const CHANGES = [FOR_LIGHT, FOR_BACKGROUND];

export function rememberChange(change: Change, before: number, setTo: number): void {
  localStorage.setItem(change.before, String(before));
  localStorage.setItem(change.setTo, String(setTo));
}

/** Answers the opacity to go back to; none where the listener has moved it since, or another change lies over it. */
export function endChange(change: Change, shown: number): number | undefined {
  const before = localStorage.getItem(change.before);
  const setTo = localStorage.getItem(change.setTo);
  localStorage.removeItem(change.before);
  localStorage.removeItem(change.setTo);
  if (before === null || setTo === null) return undefined;
  if (setTo === String(shown)) return Number(before);
  const over = CHANGES.find((other) => localStorage.getItem(other.before) === setTo);
  if (over) localStorage.setItem(over.before, before);
  return undefined;
}
