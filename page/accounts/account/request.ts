/** One request to the maker's server. */

import { isRecord } from '../../shell/base';
import { fromElsewhere, T, Tf } from '../../shell/words';
import { isOptedOut } from '../audience/queue';

const PATIENCE_MS = 20_000;
const SAFE_ORIGIN = /^(?:https:\/\/[\w.-]+|http:\/\/(?:127\.0\.0\.1|localhost))(?::\d+)?$/;

export type ServerAnswer = Record<string, unknown>;

export interface CallOptions {
  /** Lets the request outlive the page. All such requests together may carry 64 KiB. */
  keepalive?: boolean;
}

/** Its message is for the listener. */
export class AccountError extends Error {
  /** The server's refusal; 0 where it gave none. */
  readonly status: number;
  /** The server wasn't reached. */
  readonly offline: boolean;

  constructor(message: string, { status = 0, offline = false } = {}) {
    super(message);
    this.status = status;
    this.offline = offline;
  }
}

export async function postTo(
  origin: string,
  path: string,
  body: object,
  { token, keepalive = false }: CallOptions & { token?: string } = {},
): Promise<ServerAnswer> {
  const headers = {
    'Content-Type': 'application/json',
    ...(token && { Authorization: `Bearer ${token}` }),
    ...(isOptedOut() && { 'X-Selvo-Audience-Off': '1' }),
  };
  let response: Response;
  let text: string;
  try {
    if (!SAFE_ORIGIN.test(origin) || !path.startsWith('/')) throw new Error('No secret may go there');
    response = await fetch(origin + path, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
      keepalive,
      // A redirect would carry the password or the library to whoever it names.
      redirect: 'error',
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    text = await response.text();
  } catch {
    throw new AccountError(T("Can't reach the SELVO server. Check your internet connection."), {
      offline: true,
    });
  }
  const answer = recordIn(text);
  if (response.ok) return answer;
  const { status } = response;
  const message =
    answer.error && typeof answer.error === 'string'
      ? String(fromElsewhere(answer.error.slice(0, 300)))
      : Tf('The SELVO server answered with an error ({0}). Try again later.', [status]);
  throw new AccountError(message, { status });
}

function recordIn(text: string): ServerAnswer {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}
