// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { setUpDropdown } from './dropdown';

test('the Escape that gives up a Japanese word leaves the menu open, the next one closes it', () => {
  document.body.innerHTML = `
    <div id="my-dropdown"><button id="my-trigger"></button><div id="my-menu"><input></div></div>`;
  setUpDropdown('my');
  Element.prototype.scrollIntoView = () => {};
  document.querySelector('button')?.click();
  const isOpenAfterEscape = (isComposing: boolean) => {
    const pressed = new KeyboardEvent('keydown', { key: 'Escape', isComposing, bubbles: true });
    document.querySelector('input')?.dispatchEvent(pressed);
    return document.querySelector('#my-dropdown')?.classList.contains('open');
  };
  expect(isOpenAfterEscape(true)).toBe(true);
  expect(isOpenAfterEscape(false)).toBe(false);
});
