import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { appRoot } from '../window/pages';
import { getLauncherInfo, installLauncher, registerAppImage } from './launcher';

vi.mock('electron', () => ({ app: { getName: () => 'SELVO' } }));
vi.mock('../window/pages', () => ({ appRoot: mkdtempSync(join(tmpdir(), 'selvo-code-')) }));

test.runIf(process.platform === 'linux')('an AppImage enters the applications menu', () => {
  const home = mkdtempSync(join(tmpdir(), 'selvo-menu-'));
  mkdirSync(join(appRoot, 'build', 'assets'), { recursive: true });
  writeFileSync(join(appRoot, 'build', 'assets', 'icon.png'), 'picture');
  const appImage = join(home, 'My "$100%" SELVO.AppImage');
  writeFileSync(appImage, '');
  vi.stubEnv('HOME', home);
  // The system's own tools would change this machine's settings.
  vi.stubEnv('PATH', '');
  expect(installLauncher()).toEqual({ ok: false });
  vi.stubEnv('APPIMAGE', appImage);
  const applications = join(home, '.local/share/applications');
  // Links find it before it is in the menu.
  registerAppImage();
  expect(readFileSync(join(applications, 'plovik-links.desktop'), 'utf8')).toMatch(
    /^MimeType=x-scheme-handler\/plovik;$.*^NoDisplay=true$/ms,
  );
  expect(getLauncherInfo()).toMatchObject({ canInstall: true, installed: false });
  expect(installLauncher()).toEqual({ ok: true });
  expect(getLauncherInfo().installed).toBe(true);

  expect(readdirSync(applications)).toEqual(['plovik.desktop']);
  const entry = readFileSync(join(applications, 'plovik.desktop'), 'utf8').split('\n');
  expect(entry).toHaveLength(15);
  expect(entry).toContain(`Exec="${home}/My \\"\\$100%%\\" SELVO.AppImage" %U`);
  expect(entry).toContain(`TryExec=${appImage}`);
  const icon = entry.find((line) => line.startsWith('Icon='))?.slice(5) ?? '';
  expect(statSync(icon).size).toBeGreaterThan(0);
  expect(statSync(appImage).mode & 0o111).toBeTruthy();

  vi.stubEnv('APPIMAGE', '/opt/moved.AppImage');
  registerAppImage();
  expect(readFileSync(join(applications, 'plovik.desktop'), 'utf8')).toContain('Exec="/opt/moved.AppImage"');
  for (const folder of [home, appRoot]) rmSync(folder, { recursive: true });
});
