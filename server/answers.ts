import type { IncomingMessage, ServerResponse } from 'node:http';
import { StringDecoder } from 'node:string_decoder';

/** The largest JSON body that a route takes, in characters. */
export const MAX_BODY_LENGTH = 2 * 1024 * 1024;

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify(body));
}

/** A bare status, with a short text for people who look at the traffic. */
export function sendText(response: ServerResponse, status: number, text = ''): void {
  response.writeHead(status);
  response.end(text);
}

/**
 * The whole body as text, or null when there is nothing left to do: the client has gone, or the body was longer
 * than the cap and has been refused. The rest of a refused body is still read, so that the connection isn't
 * left hanging.
 */
export function readRequestBody(
  request: IncomingMessage,
  response: ServerResponse,
  maxLength = MAX_BODY_LENGTH,
): Promise<string | null> {
  return new Promise((resolve) => {
    const decoder = new StringDecoder('utf8');
    let text = '';
    const collect = (piece: Buffer) => {
      text += decoder.write(piece);
      if (text.length <= maxLength) return;
      text = '';
      request.off('data', collect);
      request.resume();
      sendJson(response, 413, { success: false, error: 'payload too large' });
      resolve(null);
    };
    request.on('data', collect);
    request.on('end', () => resolve(text + decoder.end()));
    request.on('error', () => resolve(null));
  });
}

/** The body's JSON object, an empty one for an empty body; null when there is nothing left to do. */
export async function readJsonBody(
  request: IncomingMessage,
  response: ServerResponse,
): Promise<Record<string, unknown> | null> {
  const text = await readRequestBody(request, response);
  if (text === null) return null;
  try {
    const value: unknown = JSON.parse(text || '{}');
    if (typeof value === 'object' && value !== null) return { ...value };
  } catch {
    // Answered like any other body that holds no object.
  }
  sendJson(response, 400, { success: false, error: 'The request holds no JSON object' });
  return null;
}
