import { empty, merge, parse } from '../../../../shared/anime/record';
import type { AnimeRecord } from '../../../../shared/anime/types';
import { json } from '../../web';
import { signedIn } from './accounts';
import { type Routes, refuse } from './routes';

const KINDS = ['start', 'watch', 'op_skip', 'op_watch', 'complete', 'abandon'];

export const records = new Map<string, { state: AnimeRecord; rev: number }>();
/** By account, then by the event's id. */
const recaps = new Map<string, Map<unknown, unknown>>();

export const animeRoutes: Routes = {
  'POST /api/account/anime': signedIn(({ account: { user } }, body) => {
    const before = records.get(user) ?? { state: empty(), rev: 0 };
    const state = merge(before.state, parse(body.state, Date.now()), Date.now());
    const rev = before.rev + (JSON.stringify(state) === JSON.stringify(before.state) ? 0 : 1);
    records.set(user, { state, rev });
    return json(body.rev === rev ? { rev } : { state, rev });
  }),

  'POST /api/recap/events/anime': signedIn(({ account: { user } }, { events }) => {
    const isSound =
      Array.isArray(events) && events.length <= 50 && events.every((one) => KINDS.includes(one?.kind));
    if (!isSound) return refuse(400, 'These are no recap events.');
    const known = recaps.get(user) ?? new Map();
    for (const event of events) known.set(event.eid, event);
    recaps.set(user, known);
    return json({ ok: true });
  }),

  /** What the maker sees of an account. */
  'POST /maker/anime': (_ask, { user }) =>
    json({
      state: records.get(String(user))?.state ?? empty(),
      recaps: [...(recaps.get(String(user))?.values() ?? [])],
    }),
};
