// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { setUpHomeIconPicker } from './home-icon';

const KEY = 'plovik_app_icon';
const OWN = 'file:///pictures/cat.png';

const picture = () => document.getElementById('nav-home-app-icon');
const shown = () => [
  picture()?.getAttribute('src'),
  document.querySelector<HTMLElement>('.active')?.dataset.homeIcon,
];

function open(stored: string): void {
  localStorage.setItem(KEY, stored);
  document.body.innerHTML = `<div id="toast-container"></div><img id="nav-home-app-icon" />
    <button data-home-icon="classic"></button><button id="btn-pick-custom-home-icon"></button>`;
  setUpHomeIconPicker();
}

test.each(['retired', OWN, 'https://watching.example/a.png', 'file://host/share/a.png'])(
  '%s gives way to the compass where it can’t be shown, and stays stored',
  (value) => {
    open(value);
    if (picture()?.hasAttribute('src')) picture()?.dispatchEvent(new Event('error'));
    expect(shown()).toEqual([null, 'classic']);
    expect(localStorage.getItem(KEY)).toBe(value);
  },
);

test('a picked picture becomes the icon, a video does not', async () => {
  const pickMedia = vi.fn().mockResolvedValueOnce(OWN).mockResolvedValueOnce('file:///film.MP4');
  Object.assign(window, { hostAPI: { pickMedia } });
  open('classic');
  document.getElementById('btn-pick-custom-home-icon')?.click();
  document.getElementById('btn-pick-custom-home-icon')?.click();
  await expect.poll(() => document.body.textContent).toContain('Pick an image for the icon');
  expect(shown()).toEqual([OWN, undefined]);
  expect(localStorage.getItem(KEY)).toBe(OWN);
});
