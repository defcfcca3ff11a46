import { safeJsonParse } from '../core';
import { isPrivateHost } from '../outside/public-address';
import { rememberStreamHeaders } from './stream-memory';
import { executeYtDlp, type YtDlpOptions } from './ytdlp';

export const YT_PLAYER_CLIENTS = 'youtube:player_client=web_embedded,android';

/** Prints the media address, then the request headers that its host expects, as one JSON line. */
const LOOKUP_PRINT_ARGS = ['--print', 'urls', '--print', '%(http_headers)j'];

const KNOWN_HOSTS = /(^|\.)(youtube\.com|youtu\.be|soundcloud\.com)$/;

export interface LookupOptions extends Omit<YtDlpOptions, 'key' | 'cacheMs'> {
  timeoutMs: number;
  /** The player clients that yt-dlp presents itself as, for YouTube addresses. */
  clients?: string;
  /** False where the media host serves anybody. */
  withHeaders?: boolean;
}

/** The media address that yt-dlp finds behind a song's page, its request headers remembered; null for none. */
export async function lookUpStream(address: string, options: LookupOptions): Promise<string | null> {
  const { timeoutMs, clients, withHeaders = true, ...run } = options;
  await refusePrivateHost(address);
  const args = [
    '--no-config',
    ...(withHeaders ? LOOKUP_PRINT_ARGS : ['-g']),
    '--no-warnings',
    '--no-playlist',
    '--prefer-free-formats',
    '-f',
    'bestaudio/best',
    ...(clients ? ['--extractor-args', clients] : []),
    '--',
    address,
  ];
  // Lookups of one address are one run, whether the song is being prepared or played.
  const { url, headers } = parseLookup(await executeYtDlp(args, timeoutMs, { ...run, key: `g:${address}` }));
  if (url) rememberStreamHeaders(url, headers);
  return url;
}

/** Songs can bring any address along, in a shared playlist say; outside programs must not follow it home. */
export async function refusePrivateHost(address: string): Promise<void> {
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  if (!KNOWN_HOSTS.test(host) && (await isPrivateHost(host))) throw new Error('not a public address');
}

export function parseLookup(output: string): { url: string | null; headers: Record<string, string> | null } {
  const lines = output.split('\n').map((line) => line.trim());
  const objects = lines.filter((line) => line.startsWith('{')).map((line) => safeJsonParse(line, null));
  const headers = objects.find((value) => value !== null);
  return {
    url: lines.find((line) => line.startsWith('http')) ?? null,
    headers: headers ? Object.fromEntries(Object.entries(headers).filter(isText)) : null,
  };
}

function isText(field: [string, unknown]): field is [string, string] {
  return typeof field[1] === 'string';
}
