import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { LaunchOptions } from '../../tests/app/application';
import { programIn } from '../electron';

/** The host of an application that does nothing but show one page. */
const host = `
  const { app, BrowserWindow } = require('electron');
  for (const flag of process.env.PLOVIK_FLAGS.split(';')) app.commandLine.appendSwitch(...flag.split('='));
  app.whenReady().then(() => new BrowserWindow({ width: 1280, height: 800 }).loadFile(process.env.EMPTY_PAGE));`;

/** What the real application is measured against: the same engine with a page that holds only this markup. */
export function emptyApplication(folder: string, markup = ''): LaunchOptions {
  mkdirSync(join(folder, 'build', 'host'), { recursive: true });
  cpSync('build/desktop', join(folder, 'build', 'desktop'), { recursive: true });
  const manifest = { productName: 'Empty', version: '1.0.0', main: 'build/host/boot.js' };
  writeFileSync(join(folder, 'package.json'), JSON.stringify(manifest));
  writeFileSync(join(folder, 'build', 'host', 'boot.js'), host);
  const page = join(folder, 'page.html');
  writeFileSync(page, `<!doctype html><title>Empty</title>${markup}`);
  const home = join(folder, 'empty-home');
  return { home, env: { EMPTY_PAGE: page }, program: programIn(folder) };
}
