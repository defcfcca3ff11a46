import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getSystemAudioOutputInfo } from './sound-output';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'selvo-sound-'));
  vi.stubEnv('PATH', folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** The system's tools, as scripts that print this. */
function install(tools: Record<string, string>): void {
  for (const [name, output] of Object.entries(tools)) {
    writeFileSync(join(folder, name), `#!/bin/sh\n/bin/cat <<'END'\n${output}\nEND\n`);
    chmodSync(join(folder, name), 0o755);
  }
}

const headphones = `id 52, type PipeWire:Interface:Node
  * node.description = "WH-1000 headphones"
    api.bluez5.address = "38:18:4C:AA:01:FF"`;
const laptop = 'Device: /org/freedesktop/UPower/devices/battery_BAT0\n  percentage:  12%\n';

test.runIf(process.platform === 'linux').each<[string, Record<string, string>, unknown]>([
  [
    'headphones whose level the power daemon knows',
    {
      wpctl: headphones,
      upower: `${laptop}Device: /org/freedesktop/UPower/devices/headset_dev_38_18_4C_AA_01_FF\n  percentage:  80%`,
    },
    { name: 'WH-1000 headphones', battery: 80 },
  ],
  [
    'headphones that tell it themselves',
    { wpctl: headphones, upower: laptop, bluetoothctl: '\tAlias: Mine\n\tBattery Percentage: 0x5a (90)' },
    { name: 'WH-1000 headphones', battery: 90 },
  ],
  [
    'PulseAudio’s default sink among others',
    {
      pactl:
        'Default Sink: usb\nSink #1\n\tName: hdmi\n\tDescription: Screen\nSink #2\n\tName: usb\n\tDescription: Desk speakers',
    },
    { name: 'Desk speakers', battery: null },
  ],
  ['a system without any of the tools', {}, { name: 'Default output', battery: null }],
])('%s', async (_, tools, info) => {
  install(tools);
  expect(await getSystemAudioOutputInfo()).toEqual(info);
});
