import type { ServerResponse } from 'node:http';
import { parseRequestJson, readRequestBody } from './answers';
import type { Asked, Reply, Served } from './handler';

/** A listener that has stopped reading is let go once so much waits for it; it may come back. */
const MAX_WAITING_BYTES = 1024 * 1024;

/** Whatever the page posted last; the server never looks inside. */
let currentAppState: unknown = {};

const listeners = new Set<ServerResponse>();

/** The page tells what plays and which word is sung. */
export async function handleState({ request }: Asked<'POST /api/state'>): Reply<'POST /api/state'> {
  const state = parseRequestJson(await readRequestBody(request));
  currentAppState = state;
  for (const listener of listeners) {
    listener.write(frame(state));
    if (listener.writableLength > MAX_WAITING_BYTES) listener.destroy();
  }
  return { success: true };
}

/** The feed for programs beside the application: the state of the moment, then every new one. */
export function handleLyricsStream({ request, response }: Served<'GET /api/lyrics-stream'>): void {
  response.writeHead(200, {
    'Content-Type': 'text/event-stream',
    'Cache-Control': 'no-cache',
    Connection: 'keep-alive',
  });
  // Its headers would wait for a first line that is never sent.
  if (request.method === 'HEAD') return void response.end();
  response.write(frame(currentAppState));
  listeners.add(response);
  response.on('close', () => listeners.delete(response));
}

function frame(state: unknown): string {
  return `data: ${JSON.stringify(state)}\n\n`;
}
