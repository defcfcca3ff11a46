import { readBody } from './guarded-fetch';
import { openService } from './request';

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
  /** The header with which a busy service tells when to ask again. */
  retryAfter?: string;
}

export function isSuccess({ status }: { status: number }): boolean {
  return status >= 200 && status < 300;
}

/** Asks a service for a short answer, whatever its status; it never leaves https. */
export async function requestText(
  address: string,
  { maxBytes, ...options }: TextRequest,
  redirects = 3,
): Promise<TextAnswer> {
  const posts = options.body !== undefined;
  const method = posts ? 'POST' : 'GET';
  const answer = await openService(address, { ...options, method }, posts ? 0 : redirects);
  const bytes = await readBody({ headers: answer.headers, body: answer }, maxBytes);
  if (!bytes) throw new Error('response too large');
  return {
    status: answer.statusCode ?? 0,
    text: bytes.toString(),
    retryAfter: answer.headers['retry-after'],
  };
}
