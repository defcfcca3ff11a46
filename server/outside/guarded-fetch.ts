import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { LookupFunction } from 'node:net';
import { type Address, publicAddressOf, type Resolver } from './public-address';

export interface GuardedOptions {
  method?: 'GET' | 'HEAD';
  headers?: Record<string, string>;
  /** Redirects to follow; the one after the last is handed over like any other answer. */
  maxRedirects?: number;
  /** Gives up when the connection has been silent for so long, also while the body is read. */
  idleMs?: number;
  /** Ends the request, or its answer's body, at once. */
  signal?: AbortSignal;
  resolve?: Resolver;
}

export interface GuardedAnswer {
  status: number;
  headers: http.IncomingHttpHeaders;
  /** To be read or destroyed by the caller. */
  body: IncomingMessage;
  redirects: number;
}

/** Why a guarded fetch refused an address; every other failure is the connection's own error. */
export class RefusedAddress extends Error {
  constructor(readonly reason: 'private host' | 'bad address') {
    super(reason);
  }
}

const REDIRECTS = new Set([301, 302, 303, 307, 308]);

// Media hosts send more header bytes than Node takes by default.
const MAX_HEADER_BYTES = 128 * 1024;

// Agents of their own: every connection they keep was made to an address that passed the test.
const agents = {
  http: new http.Agent({ keepAlive: true, maxFreeSockets: 8 }),
  https: new https.Agent({ keepAlive: true, maxFreeSockets: 8 }),
};

/**
 * Fetches an address that came from outside: a cover, a media address, a picture in a shared playlist. Each hop
 * must lie on the public internet, and the connection goes to exactly the address that was tested, so that a
 * name which changes its mind in between leads nowhere.
 */
export async function guardedFetch(address: string, options: GuardedOptions = {}): Promise<GuardedAnswer> {
  const { maxRedirects = 5, signal } = options;
  let url = parse(address);
  for (let redirects = 0; ; redirects++) {
    const target = await publicAddressOf(url.hostname, options.resolve);
    signal?.throwIfAborted();
    if (!target) throw new RefusedAddress('private host');

    const body = await request(url, target, options);
    const status = body.statusCode ?? 0;
    const { location } = body.headers;
    if (!REDIRECTS.has(status) || !location || redirects >= maxRedirects) {
      return { status, headers: body.headers, body, redirects };
    }
    body.destroy();
    url = parse(location, url);
  }
}

/** The whole body, or null when it is longer than `maxBytes`. */
export async function readBody(answer: GuardedAnswer, maxBytes: number): Promise<Buffer | null> {
  const pieces: Buffer[] = [];
  let length = 0;
  if (Number(answer.headers['content-length']) > maxBytes) {
    answer.body.destroy();
    return null;
  }
  for await (const piece of answer.body) {
    length += piece.length;
    // Leaving the loop destroys the body, and with it the connection.
    if (length > maxBytes) return null;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

function parse(address: string, base?: URL): URL {
  const url = URL.canParse(address, base?.href) ? new URL(address, base) : null;
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:') throw new RefusedAddress('bad address');
  return url;
}

function request(url: URL, target: Address, options: GuardedOptions): Promise<IncomingMessage> {
  const { method = 'GET', headers, idleMs = 60_000, signal } = options;
  const secure = url.protocol === 'https:';
  const answerTarget: LookupFunction = (_host, { all }, done) => {
    if (all) done(null, [target]);
    else done(null, target.address, target.family);
  };
  return new Promise((resolve, reject) => {
    const outgoing = (secure ? https : http).request(url, {
      method,
      headers,
      agent: secure ? agents.https : agents.http,
      lookup: answerTarget,
      maxHeaderSize: MAX_HEADER_BYTES,
      signal,
    });
    outgoing.setTimeout(idleMs, () => outgoing.destroy(new Error(`no data for ${idleMs} ms`)));
    let answered = false;
    outgoing.on('response', (answer) => {
      answered = true;
      resolve(answer);
    });
    outgoing.on('error', (error: NodeJS.ErrnoException) => {
      // A kept connection that the other side had closed meanwhile: not a failure of this request.
      const stale = outgoing.reusedSocket && error.code === 'ECONNRESET';
      if (stale && !answered && !signal?.aborted) resolve(request(url, target, options));
      else reject(error);
    });
    outgoing.end();
  });
}
