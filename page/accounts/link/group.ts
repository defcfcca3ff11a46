/** The devices that this profile is linked to, as stored. The key is there only while there is one. */

import { isRecord, safeJson } from '../../shell/base';
import { emit } from '../../shell/events';
import type { Device } from '../account/device';

const GROUP_KEY = 'plovik_sync_group';

export interface Member extends Device {
  /** Where it is found at the broker. */
  address: string;
  /** The key that only the two devices know, sealed by the host. */
  key: string;
  /** When it was last connected. */
  seen: number;
}

export interface Group {
  /** Where this profile is found at the broker. */
  address: string;
  members: Member[];
}

export function readGroup(): Group | null {
  const stored = safeJson(GROUP_KEY, null);
  if (!isRecord(stored) || typeof stored.address !== 'string' || !Array.isArray(stored.members)) return null;
  const members = stored.members.filter(isMember);
  return members.length > 0 ? { address: stored.address, members } : null;
}

export function linkedDevices(): Member[] {
  return readGroup()?.members ?? [];
}

export function isLinked(): boolean {
  return readGroup() !== null;
}

/** Takes the place of an earlier link to the same device. False when the storage had no room for it. */
export function addMember(address: string, member: Member): boolean {
  writeGroup({ address, members: [...linkedDevices().filter(({ id }) => id !== member.id), member] });
  return linkedDevices().some(({ key }) => key === member.key);
}

export function noteSeen({ id, name }: Device): void {
  changeMembers((members) =>
    members.map((one) => (one.id === id ? { ...one, name, seen: Date.now() } : one)),
  );
}

/** A device that is connected is told so, and sends and gets nothing more. */
export function endLink(id: string): void {
  changeMembers((members) => members.filter((member) => member.id !== id));
  emit('plovik:unlinked', id);
}

export function endAllLinks(): void {
  for (const { id } of linkedDevices()) endLink(id);
}

function changeMembers(change: (members: Member[]) => Member[]): void {
  const group = readGroup();
  if (group) writeGroup({ ...group, members: change(group.members) });
}

function writeGroup(group: Group): void {
  if (group.members.length > 0) localStorage.setItem(GROUP_KEY, JSON.stringify(group));
  else localStorage.removeItem(GROUP_KEY);
  emit('plovik:links');
}

function isMember(value: unknown): value is Member {
  if (!isRecord(value) || typeof value.seen !== 'number') return false;
  return [value.id, value.name, value.address, value.key].every((field) => typeof field === 'string');
}
