import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { SELVO_CONFIG } from '../shared/config';
import { newer } from '../shared/version';

/** Puts together what is installed: the built application, which brings all it needs. Answers its version. */
export async function gatherApp(project: string, target: string): Promise<string> {
  await mkdir(join(target, 'build'), { recursive: true });
  for (const part of ['assets', 'host', 'pages']) {
    const filter = (path: string) => !path.endsWith('.map');
    await cp(join(project, 'build', part), join(target, 'build', part), { recursive: true, filter });
  }
  const { name, productName, version, description, author, license, main, selvo } = JSON.parse(
    await readFile(join(project, 'package.json'), 'utf8'),
  );
  const { minNative, minShell } = selvo;
  // No installation could ever run it, not even its own.
  if (newer(minNative, version))
    throw new Error(`Version ${version} is below its own minNative ${minNative}.`);
  const manifest = {
    ...{ name, productName, version, description, author, license, main },
    // What an installation must have to run this version: the one who publishes it signs that too.
    selvo: { minNative, minShell },
    // Linux packages must name a page; there is none before the maker's server has an address.
    homepage: SELVO_CONFIG.SERVER || 'https://selvo.example',
    // Ties the window to its menu entry.
    desktopName: 'SELVO.desktop',
  };
  await writeFile(join(target, 'package.json'), JSON.stringify(manifest, null, 2));
  return version;
}
