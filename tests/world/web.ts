import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import type { Asked, Trouble } from './control';
import type { Events } from './events';

export interface Ask {
  url: URL;
  path: string;
  query: URLSearchParams;
  method: string;
  headers: IncomingMessage['headers'];
  body: string;
}

export interface Reply {
  status?: number;
  headers?: Record<string, string>;
  /** The body: a value sent as JSON, a text or bytes, or a file that is served in ranges. */
  json?: unknown;
  body?: string | Buffer;
  file?: string;
}

/** A stand-in for one outside service. No reply means "not found". */
export interface Service {
  /** Host names; `*.` in front stands for every name below. */
  hosts: string[];
  answer(ask: Ask): Reply | undefined | Promise<Reply | undefined>;
}

export const json = (value: unknown): Reply => ({ json: value });
export const page = (markup: string): Reply => ({
  headers: { 'content-type': 'text/html; charset=utf-8' },
  body: markup,
});
export const redirect = (location: string): Reply => ({ status: 302, headers: { location } });

/** Finds the service of a host. */
export function serviceFinder(services: Service[]): (host: string) => Service | undefined {
  const byHost = new Map(
    services.flatMap((service) => service.hosts.map((host) => [host, service] as const)),
  );
  return (host) => byHost.get(host) ?? byHost.get(`*.${host.slice(host.indexOf('.') + 1)}`);
}

export function createWeb(find: (host: string) => Service | undefined, events: Events): RequestListener {
  return (request, response) => {
    void answer(request, response, find, events).catch((error: unknown) => {
      console.error(`world: ${request.headers.host}${request.url}:`, error);
      response.destroy();
    });
  };
}

/** Opens the usual ports. The answer breaks off all connections. */
export async function listen(web: RequestListener, tls: { cert: string; key: string }): Promise<() => void> {
  const servers = [createSecureServer(tls, web).listen(443), createServer(web).listen(80)];
  await Promise.all(servers.map((server) => once(server, 'listening')));
  return () => {
    for (const server of servers) server.closeAllConnections();
  };
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  find: (host: string) => Service | undefined,
  events: Events,
): Promise<void> {
  const { method = 'GET', headers } = request;
  const url = new URL(request.url ?? '/', `https://${headers.host ?? 'nobody'}`);
  const body = method === 'GET' || method === 'HEAD' ? '' : await text(request);
  const asked: Asked = { method, host: url.hostname, path: url.pathname + url.search, headers, body };
  response.on('close', () => events.ended(asked, response.writableFinished ? 'whole' : 'cut'));
  events.record(asked);

  const trouble = events.takeTrouble(asked);
  if (trouble?.delay) await wait(trouble.delay);
  if (trouble?.silent) return;
  if (trouble?.refused) return void response.destroy();
  const service = find(url.hostname);
  const isReplaced = trouble?.status !== undefined || trouble?.body !== undefined;
  const reply = isReplaced
    ? { status: trouble.status ?? 200, body: trouble.body ?? '' }
    : ((await service?.answer({
        url,
        path: url.pathname,
        query: url.searchParams,
        method,
        headers,
        body,
      })) ?? {
        status: 404,
        body: 'Not found',
      });
  await send(request, response, reply, trouble);
  asked.status = response.statusCode;
}

async function send(
  request: IncomingMessage,
  response: ServerResponse,
  reply: Reply,
  trouble: Trouble | undefined,
): Promise<void> {
  const headers: Record<string, string | number | null> = {
    'content-type':
      reply.json === undefined ? 'text/plain; charset=utf-8' : 'application/json; charset=utf-8',
    ...reply.headers,
  };
  let status = reply.status ?? 200;
  const bytes =
    reply.json === undefined ? Buffer.from(reply.body ?? '') : Buffer.from(JSON.stringify(reply.json));
  const size = reply.file ? (await stat(reply.file)).size : bytes.length;
  let start = 0;
  let end = size - 1;
  if (reply.file) {
    headers['accept-ranges'] = 'bytes';
    const range = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '');
    if (range) {
      const [, first, last] = range;
      start = first ? Number(first) : Math.max(0, size - Number(last));
      end = first && last ? Math.min(Number(last), size - 1) : size - 1;
      if (start > end) {
        response.writeHead(416, { 'content-range': `bytes */${size}` }).end();
        return;
      }
      status = 206;
      headers['content-range'] = `bytes ${start}-${end}/${size}`;
    }
  }
  headers['content-length'] = end - start + 1;
  Object.assign(headers, trouble?.headers);
  for (const [name, value] of Object.entries(headers)) if (value !== null) response.setHeader(name, value);
  response.writeHead(status);
  if (request.method === 'HEAD') return void response.end();
  if (trouble && (trouble.cutAt ?? trouble.stallAt ?? trouble.over) !== undefined) {
    const body = reply.file ? createReadStream(reply.file, { start, end }) : [bytes];
    return sendBadly(response, body, end - start + 1, trouble);
  }
  if (!reply.file) return void response.end(bytes);
  const stream = createReadStream(reply.file, { start, end, highWaterMark: 1 << 18 });
  response.on('close', () => stream.destroy());
  stream.pipe(response);
}

async function sendBadly(
  response: ServerResponse,
  body: AsyncIterable<Buffer> | Iterable<Buffer>,
  size: number,
  { cutAt, stallAt, over = 0 }: Trouble,
): Promise<void> {
  const limit = Math.min(cutAt ?? size, stallAt ?? size);
  const piece = Math.max(1, Math.ceil(size / 40));
  let sent = 0;
  for await (const chunk of body) {
    for (let at = 0; at < chunk.length && sent < limit; at += piece) {
      const part = chunk.subarray(at, Math.min(at + piece, at + limit - sent));
      response.write(part);
      sent += part.length;
      if (over) await wait((over * part.length) / size);
      if (response.destroyed) return;
    }
  }
  if (sent >= size) response.end();
  else if (cutAt !== undefined && sent >= cutAt) response.socket?.destroySoon();
}
