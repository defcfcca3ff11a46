import { setTimeout as wait } from 'node:timers/promises';
import { textAt } from '../../catalogue/json';
import { safeJsonParse } from '../../core';
import { isSuccess, type TextAnswer } from '../../outside/request-text';
import { getSpotifyAccessToken, loadSpotifyAuth, refreshSpotifyAccessToken } from './login';
import { spotifyApiGet } from './requests';

const MOST_WAITS = 3;
const LONGEST_WAIT_SECONDS = 30;

/** The last answer whatever its status, after renewing a refused token and sitting out short rate limits. */
export async function spotifyGetWithRetry(address: string): Promise<TextAnswer> {
  let token = await getSpotifyAccessToken();
  let answer = await spotifyApiGet(address, token);
  if (answer.status === 401 && loadSpotifyAuth().refreshToken) {
    token = await refreshSpotifyAccessToken();
    answer = await spotifyApiGet(address, token);
  }
  for (let waits = 0; answer.status === 429 && waits < MOST_WAITS; waits++) {
    const seconds = spotifyRetryAfterSeconds(answer.retryAfter);
    if (seconds > LONGEST_WAIT_SECONDS) break;
    await wait(seconds * 1000);
    answer = await spotifyApiGet(address, token);
  }
  return answer;
}

/** The header holds seconds or a date. */
export function spotifyRetryAfterSeconds(header: string | undefined): number {
  const seconds = Number(header);
  if (Number.isFinite(seconds)) return seconds >= 0 ? seconds : 1;
  const date = Date.parse(header ?? '');
  return Number.isNaN(date) ? 1 : Math.max(0, (date - Date.now()) / 1000);
}

export class SpotifyApiFailure extends Error {
  readonly status: number;

  constructor({ status, text }: TextAnswer, endpoint: string) {
    const body = safeJsonParse(text, null);
    const detail = textAt(body, 'error') || textAt(body, 'error', 'message');
    super(
      status === 429
        ? 'Spotify rate limited the request. Try again later.'
        : `Spotify ${endpoint} returned HTTP ${status}${detail && `: ${detail}`}`,
    );
    this.status = status;
  }
}

/** The JSON of a good answer, null where it holds none; `endpoint` names what was asked in the failure. */
export function readSpotifyAnswer(answer: TextAnswer, endpoint: string): unknown {
  if (!isSuccess(answer)) throw new SpotifyApiFailure(answer, endpoint);
  return safeJsonParse(answer.text, null);
}
