/** Everything that is derived: from the code a secret and an address, from a secret the keys of one connection. */

import type { Bytes } from '../../../library/sharing/bytes';

const CODE_ROUNDS = 600_000;
/** Devices that speak another version derive other keys, and never get as far as misunderstanding each other. */
const VERSION = 'selvo-link-1';
const ADDRESS_BYTES = 16;
export const KEY_BYTES = 32;

/** Who dialled, and who waited for it. */
export type Side = 'caller' | 'answerer';

export interface SessionKeys extends Record<Side, CryptoKey> {
  /** Six digits, the same on two screens only with nobody in between. */
  digits: string;
}

const utf8 = (text: string) => new TextEncoder().encode(text);

export function randomBytes(count: number): Bytes {
  return crypto.getRandomValues(new Uint8Array(count));
}

export async function sha256(bytes: BufferSource): Promise<Bytes> {
  return new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
}

/** Slow on purpose: the broker sees the address, and must not find the code from it while the code lives. */
export async function secretOfCode(code: string): Promise<Bytes> {
  const material = await crypto.subtle.importKey('raw', utf8(code), 'PBKDF2', false, ['deriveBits']);
  const stretch = { name: 'PBKDF2', hash: 'SHA-256', salt: utf8(VERSION), iterations: CODE_ROUNDS };
  return new Uint8Array(await crypto.subtle.deriveBits(stretch, material, KEY_BYTES * 8));
}

/** Where the device that shows the code waits. */
export async function addressOfSecret(secret: Bytes): Promise<string> {
  return asAddress(await derive(secret, new Uint8Array(), 'address', ADDRESS_BYTES));
}

export function randomAddress(): string {
  return asAddress(randomBytes(ADDRESS_BYTES));
}

export function isAddress(value: unknown): value is string {
  return typeof value === 'string' && /^selvo-[\da-f]{32}$/.test(value);
}

/** `transcript` is what both ends must have seen alike, in pieces of fixed length. */
export async function sessionKeys(secret: Bytes, transcript: readonly Bytes[]): Promise<SessionKeys> {
  const salt = Uint8Array.from(transcript.flatMap((piece) => [...piece]));
  const keyOf = async (side: Side) =>
    crypto.subtle.importKey('raw', await derive(secret, salt, side, KEY_BYTES), 'AES-GCM', false, [
      'encrypt',
      'decrypt',
    ]);
  const number = new DataView((await derive(secret, salt, 'digits', 4)).buffer).getUint32(0);
  return {
    caller: await keyOf('caller'),
    answerer: await keyOf('answerer'),
    digits: String(number % 1_000_000).padStart(6, '0'),
  };
}

async function derive(secret: Bytes, salt: Bytes, purpose: string, length: number): Promise<Bytes> {
  const material = await crypto.subtle.importKey('raw', secret, 'HKDF', false, ['deriveBits']);
  const expand = { name: 'HKDF', hash: 'SHA-256', salt, info: utf8(`${VERSION} ${purpose}`) };
  return new Uint8Array(await crypto.subtle.deriveBits(expand, material, length * 8));
}

function asAddress(bytes: Bytes): string {
  return `selvo-${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}
