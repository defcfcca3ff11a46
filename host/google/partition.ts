/** Each profile's Google sign-in lives in a storage partition of its own, which no page of ours can read. */

import { type Session, session } from 'electron';
import { FIRST_PROFILE, isProfileId } from '../../shared/profile-id';

const CHROME_UA =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/124.0.0.0 Safari/537.36';
const GOOGLE_DOMAIN = /(^|\.)(youtube|google)\.com$/;

const prepared = new WeakSet<Session>();

export function partitionFor(profile: unknown): string {
  const isOther = isProfileId(profile) && profile !== FIRST_PROFILE;
  return isOther ? `persist:plovik-google-${profile}` : 'persist:plovik-google';
}

export function googleSession(profile: unknown): Session {
  const partition = session.fromPartition(partitionFor(profile));
  if (prepared.has(partition)) return partition;
  prepared.add(partition);
  partition.setUserAgent(CHROME_UA);
  partition.setPermissionRequestHandler((_contents, _permission, answer) => answer(false));
  partition.setPermissionCheckHandler(() => false);
  return partition;
}

/** What Google knows the sign-in by; empty while there is none. */
export async function signInOf(partition: Session): Promise<string> {
  const cookies = await partition.cookies.get({ name: 'SAPISID' }).catch(() => []);
  return cookies.find(({ value, domain = '' }) => value && GOOGLE_DOMAIN.test(domain))?.value ?? '';
}

export async function isSignedIn(profile: string): Promise<boolean> {
  return (await signInOf(googleSession(profile))) !== '';
}
