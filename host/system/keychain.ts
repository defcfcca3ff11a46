/** Seals what the pages must keep and nobody may read from their storage: the account's token, the link keys. */

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { usableStorage } from '../../server/services/secret-file';
import { handle } from '../bridge/handle';
import { log } from './logger';

/** The same keychain holds the server's logins. A page gets back only what a page had sealed. */
const MARK = 'page:';
const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

interface Lock {
  encryptString(text: string): Buffer;
  decryptString(bytes: Buffer): string;
}

export function setUpKeychain(): void {
  // Without a keychain, what is sealed opens only until the application quits.
  const forThisRun = lockWith(randomBytes(32));

  function seal(text: string): string {
    const keychain = usableStorage();
    const bytes = (keychain ?? forThisRun).encryptString(MARK + text);
    return `${keychain ? 'keychain' : 'run'}:${bytes.toString('base64')}`;
  }

  function open(sealed: string): string | null {
    const [kind, bytes = ''] = sealed.split(':');
    const lock = kind === 'keychain' ? usableStorage() : forThisRun;
    const text = lock?.decryptString(Buffer.from(bytes, 'base64'));
    return text?.startsWith(MARK) ? text.slice(MARK.length) : null;
  }

  handle('keychain', (action, text) => {
    try {
      return action === 'seal' ? seal(text) : open(text);
    } catch {
      log('WARN', `A secret could not be ${action === 'seal' ? 'sealed' : 'opened'}`);
      return null;
    }
  });
}

function lockWith(key: Buffer): Lock {
  return {
    encryptString(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key, nonce);
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), body]);
    },
    decryptString(bytes) {
      const bodyAt = NONCE_BYTES + TAG_BYTES;
      const cipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      });
      cipher.setAuthTag(bytes.subarray(NONCE_BYTES, bodyAt));
      return Buffer.concat([cipher.update(bytes.subarray(bodyAt)), cipher.final()]).toString();
    },
  };
}
