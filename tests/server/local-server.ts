import http, { type IncomingHttpHeaders, type OutgoingHttpHeaders } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { core, getServerToken, livePort, setUpCore } from '../../server/core';
import { startServer, stopServer } from '../../server/frame';

export interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  body: Buffer;
}

/** The local API as the application runs it, in this process and with the world's data folder. */
export async function openServer(): Promise<void> {
  const dataDir = process.env.PLOVIK_DATA_DIR;
  if (!dataDir) throw new Error('no data folder of our own');
  setUpCore({ dataDir, log: () => {} });
  await startServer(0);
}

export { core, stopServer };

interface Options {
  method?: string;
  headers?: OutgoingHttpHeaders;
}

/** Asks a route as the page does. */
export async function ask(
  path: string,
  query: Record<string, string> = {},
  options: Options = {},
): Promise<Answer> {
  const answer = await open(path, query, options);
  return { status: answer.statusCode ?? 0, headers: answer.headers, body: await buffer(answer) };
}

export async function askJson<T>(
  path: string,
  query?: Record<string, string>,
  options?: Options,
): Promise<T> {
  return JSON.parse(String((await ask(path, query, options)).body));
}

/** The answer while it is still coming. */
export function open(
  path: string,
  query: Record<string, string>,
  { method = 'GET', headers }: Options = {},
): Promise<http.IncomingMessage> {
  const search = new URLSearchParams({ ...query, t: getServerToken() });
  return new Promise((resolve, reject) => {
    http
      .request(`http://127.0.0.1:${livePort()}${path}?${search}`, { method, headers, agent: false }, resolve)
      .on('error', reject)
      .end();
  });
}
