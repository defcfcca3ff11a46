import { FIRST_PROFILE } from '../../../shared/profile-id';
import type { Profile } from '../../shell/storage/profiles';
import { T } from '../../shell/words';
import type { ProfileLook } from './profile-list';

/** The first profile is "Me", in the open language, until it is named. */
export function nameOf({ id, name }: Profile): string {
  return id === FIRST_PROFILE && name === 'Me' ? T('Me') : name;
}

export function lookOf(profile: Profile): ProfileLook {
  return { name: nameOf(profile), color: profile.color, emoji: profile.emoji };
}
