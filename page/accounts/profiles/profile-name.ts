import { FIRST_PROFILE } from '../../../shared/profile-id';
import type { Profile } from '../../shell/storage/profiles';
import { T } from '../../shell/words';

/** The first profile is "Me", in the open language, until it is named. */
export function nameOf({ id, name }: Profile): string {
  return id === FIRST_PROFILE && name === 'Me' ? T('Me') : name;
}
