import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statfsSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { Track } from '../../shared/track';
import type { Upload } from '../world/catalogue';
import { inWorld } from '../world/control';
import { Application, startAndEnd } from './application';
import { Singer, sungSongs } from './singer';
import { openSongs, trackOf } from './songs';

const newHome = () => mkdtempSync(join(tmpdir(), 'selvo-'));

test.runIf(inWorld)('settings that the engine falls over stop no start', async () => {
  const home = newHome();
  const file = join(home, 'config', 'SELVO', 'engine', 'Default', 'Preferences');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify({ protection: 5, in_product_help: 5, default_apps_install_state: 'x' }));
  const app = await Application.launch({ home });
  await app.openMusic();
  await app.close();
});

describe.runIf(inWorld)('on a small disk', () => {
  let home: string;

  beforeEach(() => {
    home = newHome();
  });
  afterEach(() => {
    execFileSync('umount', ['--lazy', home]);
    rmSync(home, { recursive: true });
  });
  const makeDisk = (size: string) =>
    execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${size}`, 'tmpfs', home]);

  test('a start that can’t write a single file says why nothing opens', async () => {
    makeDisk('4k');
    writeFileSync(join(home, 'filler'), Buffer.alloc(4096));
    const { said, code } = await startAndEnd(home);
    expect(said).toContain('The disk is full.');
    expect(code).toBe(1);
  });

  test('starts on a full or nearly full disk lose nothing of the library', async () => {
    makeDisk('400m');
    let app = await Application.launch({ onStandIn: true, home });
    let page = await app.openMusic();
    const song = openSongs()[0] as Track;
    await page.evaluate((song) => window.PlovikCore?.toggleFavorite(song), song);
    await app.quit();
    const versions = tryVersion(home);

    const filler = join(home, 'filler');
    for (const left of [0, 1, 30]) {
      fillDisk(filler, left * 1024 * 1024);
      const { said, code } = await startAndEnd(home);
      expect(said).toContain('The disk is full.');
      expect(code).toBe(1);
      expect(versions()).toEqual(TRIED);
    }

    rmSync(filler);
    app = await Application.launch({ onStandIn: true, home });
    page = await app.openMusic();
    const liked = await page.evaluate(() => window.PlovikCore?.state.favorites.map(({ title }) => title));
    expect(liked).toEqual([song.title]);
    await app.quit();
  });
});

describe.runIf(inWorld)('with the disk of the music folder unplugged', () => {
  const home = newHome();
  const music = join(home, 'stick', 'music');
  const answers = join(home, 'answers.json');
  const config = join(home, 'config', 'selvo', 'config.json');
  const env = { PLOVIK_DATA_DIR: '', PLOVIK_DIALOG_ANSWERS: answers };

  beforeEach(() => {
    mkdirSync(dirname(config), { recursive: true });
    writeFileSync(config, JSON.stringify({ dataDir: music }));
  });
  const answer = (...given: string[]) => writeFileSync(answers, JSON.stringify(given));

  test('a start names the folder, makes no new one there, and counts for no version', async () => {
    const versions = tryVersion(home);
    answer('Try again', 'Quit');
    const { said, code } = await startAndEnd(home, env);
    expect(said.match(/can't open its music folder/g)).toHaveLength(2);
    expect(said).toContain(music);
    expect(code).toBe(0);
    expect(existsSync(dirname(music))).toBe(false);
    expect(versions()).toEqual(TRIED);
  });

  test('renamed under a running application it isn’t made anew, and the next start asks for it', async () => {
    mkdirSync(music, { recursive: true });
    const app = await Application.launch({ onStandIn: true, home, env });
    const page = await app.openMusic();
    renameSync(music, `${music} of mine`);
    await page.locator('#btn-toggle-lyrics-panel').click();
    const [sung] = sungSongs('timed') as [Upload];
    await new Singer(page).play(trackOf(sung));
    await page.locator('#lyric-line-0').waitFor();
    await app.quit();
    expect(existsSync(music)).toBe(false);
    answer('Quit');
    expect((await startAndEnd(home, env)).said).toContain("can't open its music folder");
  });

  test.each([
    ['another folder', ['Choose another folder', join(home, 'other')], join(home, 'other')],
    ['the usual one', ['Use the usual folder'], undefined],
  ])('the listener can go on with %s', async (_, given, dataDir) => {
    mkdirSync(join(home, 'other'), { recursive: true });
    answer(...given);
    const app = await Application.launch({ onStandIn: true, home, env });
    await app.openMusic();
    expect(JSON.parse(readFileSync(config, 'utf8')).dataDir).toBe(dataDir);
    expect(existsSync(join(dataDir ?? join(home, 'data', 'selvo'), 'tracks'))).toBe(true);
    await app.quit();
  });
});

/** A downloaded version whose next failed start would put it aside. */
const TRIED = { current: null, trying: '90.2.0', fails: 1 };

/** Leaves a home as such a version would. Reads what its record has become. */
function tryVersion(home: string): () => unknown {
  const file = join(home, 'config', 'SELVO', 'maj', 'state.json');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(TRIED));
  return () => JSON.parse(readFileSync(file, 'utf8'));
}

/** Writes until only so many bytes are left. */
function fillDisk(file: string, left: number): void {
  rmSync(file, { force: true });
  const { bavail, bsize } = statfsSync(dirname(file));
  writeFileSync(file, Buffer.alloc(bavail * bsize - left));
}

describe.runIf(inWorld)('on an unkind desktop', () => {
  let app: Application;
  let page: Page;
  let shared: string;

  beforeAll(async () => {
    const home = newHome();
    shared = mkdtempSync(join(tmpdir(), 's-'));
    const tools = join(home, 'tools');
    mkdirSync(tools);
    writeFileSync(join(tools, 'xclip'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
    app = await Application.launch({
      onStandIn: true,
      home,
      env: { TMPDIR: shared, PATH: `${tools}:${process.env.PATH}` },
    });
    page = await app.openMusic();
  });
  afterAll(async () => {
    await app?.close();
    rmSync(shared, { recursive: true, force: true });
  });

  test('nothing of ours lies open in the folder that all users share', () => {
    const ours = readdirSync(shared).filter((name) => name.startsWith('selvo-'));
    expect(ours.map((name) => statSync(join(shared, name)).mode)).toEqual([0o40700]);
  });

  test('the diagnostics reach the clipboard although its program fails', async () => {
    await page.locator('#btn-copy-diagnostics').dispatchEvent('click');
    await page.getByText('Diagnostics copied').waitFor();
    expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/^SELVO \d/);
  });

  test('a page that the host didn’t open is closed before it can read the storage', async () => {
    await page.evaluate(() => localStorage.removeItem('read'));
    const file = join(app.home, 'dropped.html');
    writeFileSync(file, "<script>localStorage.setItem('read', 'yes')</script>");
    const session = await page.context().newCDPSession(page);
    // What the browser does with a dropped file.
    const { targetId } = await session.send('Target.createTarget', { url: pathToFileURL(file).href });
    const open = async () => (await session.send('Target.getTargets')).targetInfos.map((one) => one.targetId);
    await expect.poll(open).not.toContain(targetId);
    expect(await page.evaluate(() => localStorage.getItem('read'))).toBeNull();
  });

  test('an open dialog can be clicked where it lies over the title bar', async () => {
    const regions = await page.evaluate(() =>
      [...document.querySelectorAll('.modal-backdrop')].map((layer) =>
        getComputedStyle(layer).getPropertyValue('app-region'),
      ),
    );
    expect(new Set(regions)).toEqual(new Set(['no-drag']));
  });

  test('the window was shown, though nobody said that it is ready to', async () => {
    // The tray's icon hides only a window that shows.
    app.process.send?.({ tray: '' });
    await expect.poll(async () => (await app.windowBounds()).windowState).toBe('minimized');
  });
});
