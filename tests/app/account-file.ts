import { createCipheriv, createHash, randomBytes } from 'node:crypto';
import { deflateRawSync } from 'node:zlib';

/** An account file as Vond writes it. */
export function accountFile(text: string): Buffer {
  const vector = randomBytes(12);
  const key = createHash('sha256').update('pond-ribbon-tulip-9').digest();
  const cipher = createCipheriv('aes-256-gcm', key, vector);
  const content = Buffer.concat([cipher.update(deflateRawSync(text)), cipher.final()]);
  return Buffer.concat([Buffer.from('VNAC'), vector, cipher.getAuthTag(), content]);
}
