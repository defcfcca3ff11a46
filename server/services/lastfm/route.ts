import type { ApiAnswer, Failure } from '../../../shared/api';
import type { LastfmRoutes } from '../../../shared/lastfm';
import { isRecord } from '../../../shared/outside-values';
import { isProfileId } from '../../../shared/profile-id';
import { BadRequest, type Fields, parseRequestJson, readRequestBody } from '../../answers';
import type { Call } from '../../api-server';
import { log } from '../../core';
import { type Body, failure, type WithStatus } from '../../handler';
import { nowPlaying, scrobble } from './listening';
import {
  askForApproval,
  logout,
  signInWithPassword,
  startInBrowser,
  status,
  UnusableAnswer,
} from './sign-in';

type Route = keyof LastfmRoutes;
type Action<R extends Route> = (profile: string, body: Body<R>) => ApiAnswer<R> | Promise<ApiAnswer<R>>;

const LONGEST_BODY = 65_536;

const actions: { [R in Route]: Action<R> } = {
  'POST /api/lastfm/status': status,
  'POST /api/lastfm/logout': logout,
  'POST /api/lastfm/token': startInBrowser,
  'POST /api/lastfm/session': askForApproval,
  'POST /api/lastfm/mobile-session': signInWithPassword,
  'POST /api/lastfm/now-playing': nowPlaying,
  'POST /api/lastfm/scrobble': scrobble,
};

/** Every path below `/api/lastfm/`. */
export async function handleLastFmRoute({
  request,
  path,
}: Call): Promise<ApiAnswer<Route> | WithStatus<Failure>> {
  if (request.method !== 'POST') return failure(405, 'POST only');
  const route = `POST ${path}`;
  if (!Object.hasOwn(actions, route)) return failure(404, 'not found');
  const body = fieldsIn(await readRequestBody(request, LONGEST_BODY));
  if (!isProfileId(body.profile)) throw new BadRequest('Unknown profile');
  try {
    return await actions[route as Route](body.profile, body);
  } catch (error) {
    if (error instanceof BadRequest) throw error;
    if (error instanceof UnusableAnswer) return failure(502, error.message);
    log('error', `Request handler error: ${path}`, error);
    return failure(500, 'Last.fm request failed');
  }
}

function fieldsIn(text: string): Fields {
  try {
    const body = parseRequestJson(text);
    if (isRecord(body)) return body;
  } catch {
    // Refused below, in the same words.
  }
  throw new BadRequest('bad request');
}
