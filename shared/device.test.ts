import { expect, test } from 'vitest';
import { type DeviceInfo, type DeviceSigns, detectDevice, targetFor } from './device';

const WINDOWS = '(Windows NT 10.0; Win64; x64) Chrome/120 Safari/537';
const MAC = '(Macintosh; Intel Mac OS X 10_15_7) Version/17.4 Safari/605';

test.each<[DeviceSigns, Partial<DeviceInfo>, string | null]>([
  [{}, { os: 'other', browser: 'other', arch: 'x64', archSure: false, kind: 'desktop' }, null],
  [{ ua: MAC, touch: 5 }, { os: 'ios', kind: 'tablet', version: '17.4', arch: 'arm64' }, 'pwa'],
  [
    { ua: '(iPhone; CPU iPhone OS 17_4_1) CriOS/1 Safari' },
    { kind: 'phone', version: '17.4', browser: 'chrome' },
    'pwa',
  ],
  [{ ua: MAC, hints: { platformVersion: '14.2' } }, { version: '14', browser: 'safari' }, 'mac'],
  [
    { ua: '(Linux; Android 14; SM-S918B) Mobile' },
    { kind: 'phone', version: '14', brand: 'samsung' },
    'android',
  ],
  [
    { ua: '(Linux; U; Android 8.1.0; fr-fr; ANE-LX1 Build/X)' },
    { kind: 'tablet', version: '8.1', brand: 'huawei' },
    'android',
  ],
  [
    { ua: '(Linux; Android 10; K)', hints: { model: 'Pixel 8', platformVersion: '15.0' } },
    { version: '15', brand: 'pixel' },
    'android',
  ],
  [{ ua: '(X11; CrOS x86_64)' }, { os: 'chromeos' }, 'pwa'],
  [{ ua: `${WINDOWS} Edg/120` }, { version: '10-11', archSure: false, browser: 'edge' }, 'windows'],
  [
    { ua: WINDOWS, brave: true, hints: { platformVersion: '15.0', architecture: 'arm' } },
    { version: '11', browser: 'brave' },
    'windows-arm',
  ],
  [{ ua: WINDOWS, hints: { platformVersion: '0.3' } }, { version: 'ancien' }, null],
  [{ ua: '(Windows NT 10.0) Firefox/1' }, { arch: 'x86', archSure: true }, 'windows-x86'],
  [{ ua: '(X11; Ubuntu; Linux aarch64)' }, { distro: 'ubuntu', arch: 'arm64' }, 'linux-arm-deb'],
  [{ ua: '(X11; Fedora; Linux x86_64)' }, { archSure: true }, 'linux-rpm'],
  [{ ua: '(X11; Linux x86_64)', hints: { architecture: 'arm' } }, { distro: '' }, 'linux-arm'],
])('%j', (signs, expected, target) => {
  const device = detectDevice(signs);
  expect(device).toMatchObject(expected);
  expect(targetFor(device)).toBe(target);
});
