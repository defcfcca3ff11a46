import type { ApiPath } from '../shared/api';
import { sendJson } from './answers';
import type { Call } from './api-server';
import { handleLyricsStream, handleState } from './now-playing';
import {
  handleCheckCache,
  handleClearOfflineLibrary,
  handleLocalThumbnail,
  handleOfflineDelete,
  handleOfflineLibrary,
} from './offline-library';
import { handleImageProxy } from './pictures/image-proxy';
import { handleAudioProxy } from './stream/audio-proxy';
import { ensureTools, toolsStatus } from './tools/tools';

interface Route {
  path: ApiPath;
  /** Any method, where none is given. */
  method?: 'GET' | 'POST';
  serve: (call: Call) => void | Promise<void>;
}

const routes: Route[] = [
  { path: '/api/audio-proxy', serve: handleAudioProxy },
  { path: '/api/image-proxy', serve: handleImageProxy },

  { path: '/api/state', method: 'POST', serve: handleState },
  { path: '/api/lyrics-stream', serve: handleLyricsStream },

  { path: '/api/check-cache', serve: handleCheckCache },
  { path: '/api/offline-library', serve: handleOfflineLibrary },
  { path: '/api/offline-delete', method: 'POST', serve: handleOfflineDelete },
  { path: '/api/clear-offline-library', method: 'POST', serve: handleClearOfflineLibrary },
  { path: '/api/local-thumbnail', serve: handleLocalThumbnail },

  { path: '/api/tools-status', serve: async ({ response }) => sendJson(response, 200, await toolsStatus()) },
  { path: '/api/tools-install', serve: handleToolsInstall },
];

/** Hands a request to the route that takes it; false when none does. */
export async function route(call: Call): Promise<boolean> {
  const { method } = call.request;
  const found = routes.find((row) => row.path === call.path && (!row.method || row.method === method));
  await found?.serve(call);
  return Boolean(found);
}

/** Answers at once; the page follows the install through its status. */
function handleToolsInstall({ response }: Call): void {
  void ensureTools();
  sendJson(response, 200, { started: true });
}
