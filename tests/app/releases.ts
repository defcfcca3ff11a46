import { cp, mkdtemp, readFile, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import { createPackage } from '@electron/asar';
import { buildHost } from '../../scripts/build';
import { gatherApp } from '../../scripts/gather-app';
import { measure, publicKey, signature } from '../maker';
import { world } from '../world/control';
import { MAKER, MAKER_URL } from '../world/services/maker/known';

/** The surroundings in which the application looks for its new versions here. */
export const updatesOn = { SELVO_SERVER: MAKER_URL, SELVO_MAJ_TEST: '1' };

/** An installed copy of the application, which accepts what our maker signs. */
export async function install(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'installed-'));
  await cp('build', join(folder, 'build'), { recursive: true });
  await cp('package.json', join(folder, 'package.json'));
  await buildHost({ updateKey: publicKey }, join(folder, 'build'));
  await symlink(resolve('node_modules'), join(folder, 'node_modules'));
  return folder;
}

export interface Fault {
  /** Runs ahead of the version's own code. */
  code?: string;
  /** Changes one byte of the archive after it was signed. */
  changedByte?: boolean;
}

/** Packs the installed code under another number, with something that runs ahead of it. */
export async function packVersion(installed: string, version: string, ahead = ''): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'release-'));
  const code = join(folder, 'code');
  await gatherApp(installed, code);
  const manifest = JSON.parse(await readFile(join(code, 'package.json'), 'utf8'));
  await writeFile(join(code, 'package.json'), JSON.stringify({ ...manifest, version }));
  if (ahead) {
    const main = join(code, 'build', 'host', 'main.js');
    await writeFile(main, `{${ahead}}\n${await readFile(main, 'utf8')}`);
  }
  const archive = join(folder, 'app.asar');
  await createPackage(code, archive);
  return archive;
}

/** Has the maker's server offer a version, with a fault if asked for. */
export async function publish(installed: string, version: string, fault: Fault = {}): Promise<void> {
  const archive = await packVersion(installed, version, fault.code);
  const packed = gzipSync(await readFile(archive), { level: 1 });

  const file = `pc-${version}.asar.gz`;
  const record = { version, minShell: 1, file, ...measure(packed) };
  const offer = { ...record, sig: signature('pc', { ...record, oldest: 1 }) };
  if (fault.changedByte) packed[5000] = (packed[5000] ?? 0) ^ 1;
  const served = join(dirname(archive), file);
  await writeFile(served, packed);
  await world.trouble(`${MAKER}/api/maj/pc`, { body: JSON.stringify(offer) });
  await world.trouble(`${MAKER}/api/maj/${file}`, { file: served });
}
