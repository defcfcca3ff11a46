/** Asks the server how the account stands: its rights, and the devices that are signed in to it. */

import { isRecord } from '../../shell/base';
import { emit } from '../../shell/events';
import { accountCall, signedInAccount } from './client';
import type { Device } from './device';

interface Standing {
  user: string;
  devices: Device[];
  /** Why the last request failed; empty when it didn't. */
  failure: string;
}

let standing: Standing | undefined;
let underWay: Promise<void> | undefined;

export function accountStanding(): Omit<Standing, 'user'> {
  return standing && standing.user === signedInAccount()?.user ? standing : { devices: [], failure: '' };
}

/** One request at a time. Never fails: a failure is shown in Settings. */
export async function refreshRights(): Promise<void> {
  const user = signedInAccount()?.user;
  if (!user) return;
  underWay ??= ask(user);
  await underWay;
}

async function ask(user: string): Promise<void> {
  try {
    const { devices } = await accountCall('/api/account/devices');
    standing = { user, devices: (Array.isArray(devices) ? devices : []).flatMap(readDevice), failure: '' };
  } catch (error) {
    console.warn("The account's status could not be read:", error);
    // A sign-in that has just ended speaks for itself.
    standing = signedInAccount()
      ? { ...accountStanding(), user, failure: (error as Error).message }
      : undefined;
  }
  underWay = undefined;
  emit('selvo:account');
}

function readDevice(given: unknown): Device[] {
  if (!isRecord(given) || typeof given.id !== 'string') return [];
  return [{ id: given.id, name: typeof given.name === 'string' ? given.name.slice(0, 60) : '' }];
}
