import type { ApiPath } from './api';

/**
 * The engine opens six connections to one port, and whatever waits there for a slow service holds up the rest. So what
 * a song needs to sound has a port of its own, and so have the covers that must be looked for, dozens at a time.
 */
export interface ServerPorts {
  general: number;
  sound: number;
  covers: number;
}

const LINES: { readonly [Path in ApiPath]?: keyof ServerPorts } = {
  '/api/stream-info': 'sound',
  '/api/audio-proxy': 'sound',
  '/api/local-track': 'sound',
  '/api/library-file': 'sound',
  '/api/downloaded-track': 'sound',
  '/api/image-proxy': 'covers',
};

export function portFor(path: ApiPath, ports: ServerPorts): number {
  return ports[LINES[path] ?? 'general'];
}

export const onOnePort = (port: number): ServerPorts => ({ general: port, sound: port, covers: port });
