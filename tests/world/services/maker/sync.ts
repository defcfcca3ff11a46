import { finish, isPresent, type Lists, mergeLists } from '../../../../shared/sync/items';
import { PLAYLIST_PART, PLAYLISTS } from '../../../../shared/sync/playlists';
import { joinSnapshots, readSnapshot, type Snapshot, snapshotOf } from '../../../../shared/sync/snapshot';
import { json } from '../../web';
import { type Account, signedIn, standingOf } from './accounts';
import { type Routes, refuse } from './routes';

/** `steps` are the changes that made each revision. */
export const libraries = new Map<Account, { lists: Lists; steps: Snapshot[] }>();

export const syncRoutes: Routes = {
  'POST /api/account/sync': signedIn(({ account }, { rev, snapshot }) => {
    const before = libraries.get(account) ?? { lists: new Map(), steps: [] };
    const sent = snapshot === undefined ? new Map() : finish(readSnapshot(snapshot));
    if (!sent || typeof rev !== 'number') return refuse(400, 'This is no snapshot.');
    const standing = standingOf(account);
    const allowed = withinLimit(before.lists, sent, standing.rights.limits.musicPlaylists);
    const { lists, changes } = finish(mergeLists(before.lists, allowed));
    const steps = changes.size ? [...before.steps, snapshotOf(changes)] : before.steps;
    libraries.set(account, { lists, steps });
    const missed = before.steps.slice(rev);
    const news = () => (rev > 0 && missed.length ? joinSnapshots(missed) : snapshotOf(lists));
    return json({ rev: steps.length, ...standing, ...(rev !== before.steps.length && { snapshot: news() }) });
  }),
};

/** New playlists beyond the limit are left out without a word. */
function withinLimit(held: Lists, sent: Lists, limit: number | null): Lists {
  if (limit === null) return sent;
  const known = held.get(PLAYLISTS) ?? new Map();
  const heads = finish(mergeLists(held, sent)).lists.get(PLAYLISTS) ?? new Map();
  const present = [...heads.keys()].filter((id) => isPresent(heads.get(id)));
  const room = Math.max(0, limit - present.filter((id) => known.has(id)).length);
  const refused = new Set(present.filter((id) => !known.has(id)).slice(room));
  const isTaken = (id: string) => heads.has(id) && !refused.has(id);
  const lists = new Map(sent);
  for (const name of sent.keys()) {
    const id = PLAYLIST_PART.exec(name)?.[2];
    if (id && !isTaken(id)) lists.delete(name);
  }
  return lists.set(PLAYLISTS, new Map([...(sent.get(PLAYLISTS) ?? [])].filter(([id]) => isTaken(id))));
}
