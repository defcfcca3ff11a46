/**
 * The account files (.vnacc) of Vond, the program before this one:
 * "VNAC", the 12-byte vector and the 16-byte tag of AES-256-GCM, then raw-deflated JSON under that cipher.
 */

import { SELVO_CONFIG } from '../../../shared/config';
import { LIMITS } from '../../../shared/library/outside-songs';
import { inflate } from '../../library/sharing/bytes';
import { Unreadable } from './unreadable';

const MARK = 'VNAC';
const VECTOR_AT = 4;
const TAG_AT = 16;
const CONTENT_AT = 32;

export function isAccountFile(bytes: Uint8Array): boolean {
  return bytes.length > CONTENT_AT && String.fromCharCode(...bytes.subarray(0, VECTOR_AT)) === MARK;
}

export async function readAccountFile(bytes: Uint8Array): Promise<unknown> {
  if (!globalThis.crypto?.subtle || typeof DecompressionStream === 'undefined') {
    throw new Unreadable("This device can't open account files");
  }
  if (!isAccountFile(bytes)) throw new Unreadable("That file isn't an account file");
  try {
    return JSON.parse(await unpack(await decrypt(bytes)));
  } catch (cause) {
    throw cause instanceof Unreadable ? cause : new Unreadable('That account file is damaged', { cause });
  }
}

async function decrypt(bytes: Uint8Array): Promise<ArrayBuffer> {
  const phrase = new TextEncoder().encode(SELVO_CONFIG.ACCOUNT_FILE_PHRASE);
  const digest = await crypto.subtle.digest('SHA-256', phrase);
  const key = await crypto.subtle.importKey('raw', digest, 'AES-GCM', false, ['decrypt']);
  // WebCrypto wants the tag behind the content.
  const sealed = new Uint8Array(bytes.length - TAG_AT);
  sealed.set(bytes.subarray(CONTENT_AT));
  sealed.set(bytes.subarray(TAG_AT, CONTENT_AT), bytes.length - CONTENT_AT);
  return crypto.subtle.decrypt({ name: 'AES-GCM', iv: bytes.slice(VECTOR_AT, TAG_AT) }, key, sealed);
}

/** A small file can unpack into gigabytes. */
async function unpack(packed: ArrayBuffer): Promise<string> {
  try {
    return new TextDecoder().decode(await inflate(new Uint8Array(packed), 2 * LIMITS.totalBytes));
  } catch (cause) {
    throw cause instanceof RangeError ? new Unreadable('That account file is too big', { cause }) : cause;
  }
}
