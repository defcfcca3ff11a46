export const FIRST_PROFILE = 'default';

export function isProfileId(id: unknown): id is string {
  return id === FIRST_PROFILE || (typeof id === 'string' && /^[a-z0-9]{4,16}$/.test(id));
}

export const OTHER_PROFILES = 'plovik_p:';

/** What a profile's keys begin with in the storage that all share. Those of the first are older than profiles are. */
export function keysBeginWith(id: string): string {
  return id === FIRST_PROFILE ? '' : `${OTHER_PROFILES}${id}:`;
}
