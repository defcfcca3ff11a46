export const FIRST_PROFILE = 'default';

export function isProfileId(id: unknown): id is string {
  return id === FIRST_PROFILE || (typeof id === 'string' && /^[a-z0-9]{4,16}$/.test(id));
}
