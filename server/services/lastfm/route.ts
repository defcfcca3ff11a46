import type { LastfmRoutes } from '../../../shared/lastfm';
import { isProfileId } from '../../../shared/profile-id';
import {
  BadRequest,
  type Fields,
  isFields,
  parseRequestJson,
  readRequestBody,
  sendJson,
} from '../../answers';
import type { Call } from '../../api-server';
import { log } from '../../core';
import { nowPlaying, scrobble } from './listening';
import {
  askForApproval,
  logout,
  signInWithPassword,
  startInBrowser,
  status,
  UnusableAnswer,
} from './sign-in';

type Action<Answer> = (profile: string, body: Fields) => Answer | Promise<Answer>;

const LONGEST_BODY = 65_536;

const actions: { [Route in keyof LastfmRoutes]: Action<LastfmRoutes[Route]['answer']> } = {
  'POST /api/lastfm/status': status,
  'POST /api/lastfm/logout': logout,
  'POST /api/lastfm/token': startInBrowser,
  'POST /api/lastfm/session': askForApproval,
  'POST /api/lastfm/mobile-session': signInWithPassword,
  'POST /api/lastfm/now-playing': nowPlaying,
  'POST /api/lastfm/scrobble': scrobble,
};

export async function handleLastFmRoute({ request, response, path }: Call): Promise<void> {
  const fail = (code: number, error: string) => sendJson(response, code, { success: false, error });
  if (request.method !== 'POST') return fail(405, 'POST only');
  const route = `POST ${path}`;
  if (!(route in actions)) return fail(404, 'not found');
  const text = await readRequestBody(request, response, LONGEST_BODY);
  if (text === null) return;
  const body = fieldsIn(text);
  if (!isProfileId(body.profile)) throw new BadRequest('Unknown profile');
  try {
    sendJson(response, 200, await actions[route as keyof LastfmRoutes](body.profile, body));
  } catch (error) {
    if (error instanceof BadRequest) throw error;
    if (error instanceof UnusableAnswer) return fail(502, error.message);
    log('error', `Request handler error: ${path}`, error);
    fail(500, 'Last.fm request failed');
  }
}

function fieldsIn(text: string): Fields {
  try {
    const body = parseRequestJson(text);
    if (isFields(body)) return body;
  } catch {
    // Refused below, in the same words.
  }
  throw new BadRequest('bad request');
}
