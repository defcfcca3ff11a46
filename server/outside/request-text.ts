import https from 'node:https';

export interface TextRequest {
  headers: Record<string, string>;
  /** Sent with POST; without one it is a GET, whose redirects are followed. */
  body?: string;
  /** Gives up when the connection has been silent for so long. */
  idleMs: number;
  maxBytes: number;
}

export interface TextAnswer {
  status: number;
  text: string;
}

// YouTube sends more header bytes than Node takes by default.
const MAX_HEADER_BYTES = 128 * 1024;

const REDIRECTS = new Set([301, 302, 303, 307, 308]);

/** Asks a service for a short answer, whatever its status; it never leaves https. */
export function requestText(address: string, options: TextRequest, redirects = 3): Promise<TextAnswer> {
  const { headers, body, idleMs, maxBytes } = options;
  return new Promise((resolve, reject) => {
    const request = https.request(address, {
      method: body === undefined ? 'GET' : 'POST',
      headers,
      timeout: idleMs,
      maxHeaderSize: MAX_HEADER_BYTES,
    });
    request.on('timeout', () => request.destroy(new Error('timed out')));
    request.on('error', reject);
    request.on('response', (answer) => {
      const { statusCode: status = 0 } = answer;
      const { location } = answer.headers;
      if (body === undefined && location && redirects > 0 && REDIRECTS.has(status)) {
        answer.resume();
        const next = URL.canParse(location, address) ? new URL(location, address) : null;
        if (next?.protocol === 'https:') resolve(requestText(next.href, options, redirects - 1));
        else reject(new Error('insecure redirect'));
        return;
      }
      const pieces: Buffer[] = [];
      let length = 0;
      answer.on('error', reject);
      answer.on('data', (piece: Buffer) => {
        pieces.push(piece);
        length += piece.length;
        if (length > maxBytes) answer.destroy(new Error('response too large'));
      });
      answer.on('end', () => resolve({ status, text: Buffer.concat(pieces).toString() }));
    });
    request.end(body);
  });
}
