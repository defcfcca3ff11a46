// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { AudioOutputInfo } from '../../../shared/api';
import { chosenOutputName, systemOutputName } from '../../player/sound/output-device';
import { byId } from '../../shell/elements';
import { updateTvkOutput } from './output';

vi.mock('../../player/sound/output-device', () => ({ chosenOutputName: vi.fn(), systemOutputName: vi.fn() }));

beforeEach(() => {
  document.body.innerHTML =
    '<b id="tvk-output-name"></b><b id="tvk-battery"><b id="tvk-battery-level"></b><b id="tvk-battery-text"></b></b>';
});

async function show(system: AudioOutputInfo, chosen = '', listed = ''): Promise<void> {
  Object.assign(window, { hostAPI: { getAudioOutputInfo: async () => system } });
  vi.mocked(chosenOutputName).mockResolvedValue(chosen);
  vi.mocked(systemOutputName).mockResolvedValue(listed);
  await updateTvkOutput();
}

test.each([
  ['Speakers', '', 'Listed', 'Speakers'],
  ['Speakers', 'Headset', 'Listed', 'Headset'],
  ['Default output', '', 'Listed', 'Listed'],
  ['Default output', '', '', 'Default output'],
])('system "%s", chosen "%s", listed "%s": %s', async (name, chosen, listed, shown) => {
  await show({ name, battery: null }, chosen, listed);
  expect(byId('tvk-output-name')?.textContent).toBe(shown);
  expect(byId('tvk-battery')?.className).toBe('hidden');
});

test.each([
  [0, '0%', '0', 'battery-low'],
  [3, '3%', '1', 'battery-low'],
  [20.4, '20%', '2', 'battery-low'],
  [21, '21%', '3', ''],
  [140, '100%', '12', ''],
])('a battery at %s', async (battery, text, height, mark) => {
  await show({ name: 'Headset', battery });
  expect(byId('tvk-battery-text')?.textContent).toBe(text);
  expect(byId('tvk-battery-level')?.getAttribute('height')).toBe(height);
  expect(byId('tvk-battery')?.className).toBe(mark);
});
