// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { setUpLooksSetting } from './looks-setting';

test('a coloured look needs the right, a free one does not', () => {
  globalThis.SELVO_DEV_SERVER = 'https://selvo.example';
  document.body.innerHTML = `<div id="toast-container"></div>
    <div id="setting-selvo-presets"><div class="looks-row"></div></div>`;
  setUpLooksSetting();
  const markedAfter = (id: string) => {
    document.querySelector<HTMLElement>(`[data-preset="${id}"]`)?.click();
    return document.querySelector<HTMLElement>('[aria-checked="true"]')?.dataset.preset;
  };
  expect(markedAfter('rouge')).toBe('violet');
  expect(localStorage).toHaveLength(0);
  expect(markedAfter('blanc')).toBe('blanc');
  localStorage.setItem('selvo:vip', '1');
  expect(markedAfter('rouge')).toBe('rouge');
});
