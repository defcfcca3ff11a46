import { fetchWithTimeout } from '../core';
import { origins } from '../outside/origins';
import { saveStartupCache, startupCache } from '../state-files';

const LIFE_MS = 6 * 3600_000;
const SCRIPT_ADDRESS = new RegExp(
  `src="(${origins.soundcloudAssets.replaceAll('.', '\\.')}/assets/[^"]+\\.js)"`,
  'g',
);
const CLIENT_ID = /client_id\s*[:=]\s*["']([A-Za-z0-9]{20,})["']/;

let running: Promise<string> | null = null;

/**
 * The public id under which SoundCloud's web player asks. It is kept across launches, since looking it up loads
 * megabytes of scripts; callers that come during a look-up share it.
 */
export async function soundcloudClientId(): Promise<string> {
  const known = startupCache.sc;
  if (known && Date.now() - known.at < LIFE_MS) return known.id;
  running ??= lookupSoundcloudClientId().finally(() => {
    running = null;
  });
  return running;
}

/** Forgets the id that SoundCloud refused, but not a fresh one that another search has found meanwhile. */
export function forgetSoundcloudClientId(refused: string): void {
  if (startupCache.sc?.id === refused) startupCache.sc = null;
}

async function lookupSoundcloudClientId(): Promise<string> {
  const headers = { 'User-Agent': 'Mozilla/5.0' };
  const page = await (await fetchWithTimeout(`${origins.soundcloud}/`, { headers }, 8000)).text();
  const scripts = [...page.matchAll(SCRIPT_ADDRESS)].flatMap(([, address]) => address ?? []);
  // The id sits in one of the last scripts.
  for (const script of scripts.reverse()) {
    const id = await readClientId(script).catch(() => undefined);
    if (!id) continue;
    saveStartupCache({ sc: { id, at: Date.now() } });
    return id;
  }
  throw new Error('SoundCloud client id not found');
}

async function readClientId(script: string): Promise<string | undefined> {
  const answer = await fetchWithTimeout(script, {}, 8000);
  return CLIENT_ID.exec(await answer.text())?.[1];
}
