import { createHash, generateKeyPairSync, sign } from 'node:crypto';

/**
 * The maker, who signs updates. Every test run has a pair of keys of its own. Code that is not built finds the
 * public one as a global, which has to be there before it loads:
 *
 *     await vi.hoisted(async () => (await import('../tests/maker')).trustMaker());
 */
const keys = generateKeyPairSync('ec', { namedCurve: 'P-256' });

export const publicKey = keys.publicKey.export({ type: 'spki', format: 'der' }).toString('base64');

export function trustMaker(): void {
  Object.assign(globalThis, { SELVO_UPDATE_KEY: publicKey });
}

interface Lines {
  version: string;
  /** The oldest application that it runs on. */
  oldest?: string | number;
  file?: string;
  size: number;
  sha256: string;
}

export function signature(kind: string, { version, oldest = '', file = '', size, sha256 }: Lines): string {
  const text = ['selvo-maj', kind, version, oldest, file, size, sha256].join('\n');
  const key = { key: keys.privateKey, dsaEncoding: 'ieee-p1363' } as const;
  return sign('sha256', Buffer.from(text), key).toString('base64');
}

/** What a record says about the bytes of its file. */
export function measure(bytes: Uint8Array): { size: number; sha256: string } {
  return { size: bytes.length, sha256: createHash('sha256').update(bytes).digest('hex') };
}
