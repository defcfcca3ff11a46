/** Profiles are told apart by what their keys begin with. */

import { isRecord } from '../outside-values';
import { isProfileId, keysBeginWith } from '../profile-id';
import type { SpareCopy } from './copy';
import { PROFILES_KEY, profileOf, type Storage } from './keys';
import { entriesIn } from './lists';
import type { Mark } from './mark';

export function profilesIn({ texts }: SpareCopy): ReadonlySet<string> {
  const listed = listedIn(texts[PROFILES_KEY]).map(({ profile }) => profile);
  return new Set(['', ...listed, ...Object.keys(texts).map(profileOf)]);
}

/** One that the copy doesn't know was created since, or had been deleted before. Without a mark, it counts as new. */
export function hasNewProfile(storage: Storage, mark: Mark | null, copy: SpareCopy): boolean {
  const known = profilesIn(copy);
  return listedIn(storage.getItem(PROFILES_KEY)).some(
    ({ profile, created }) => !known.has(profile) && (!mark || created > copy.number),
  );
}

function listedIn(text: string | null | undefined): { profile: string; created: number }[] {
  return entriesIn(text ?? '').flatMap((entry) =>
    isRecord(entry) && isProfileId(entry.id)
      ? { profile: keysBeginWith(entry.id), created: Number(entry.created) }
      : [],
  );
}
