import { generateKeyPairSync, randomBytes, sign } from 'node:crypto';

/** A throw-away certificate for the given host names. It is its own authority: trusting it is enough. */
export function makeCertificate(hosts: string[]): { certificate: string; key: string } {
  const keys = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const name = sequence(tlv(0x31, sequence(oid(0x55, 0x04, 0x03), text('SELVO test world'))));
  const ecdsaWithSha256 = sequence(oid(0x2a, 0x86, 0x48, 0xce, 0x3d, 0x04, 0x03, 0x02));
  const day = 86_400_000;
  const isAuthority = sequence(oid(0x55, 0x1d, 0x13), bytes(sequence(tlv(0x01, Buffer.from([0xff])))));
  const hostNames = hosts.map((host) => tlv(0x82, Buffer.from(host)));
  const body = sequence(
    tlv(0xa0, integer(Buffer.from([2]))),
    integer(Buffer.concat([Buffer.from([1]), randomBytes(8)])),
    ecdsaWithSha256,
    name,
    sequence(time(Date.now() - day), time(Date.now() + 30 * day)),
    name,
    keys.publicKey.export({ type: 'spki', format: 'der' }),
    tlv(0xa3, sequence(isAuthority, sequence(oid(0x55, 0x1d, 0x11), bytes(sequence(...hostNames))))),
  );
  const signature = sign('sha256', body, keys.privateKey);
  const whole = sequence(body, ecdsaWithSha256, tlv(0x03, Buffer.from([0]), signature));
  const lines = whole.toString('base64').replace(/.{1,64}/g, '$&\n');
  return {
    certificate: `-----BEGIN CERTIFICATE-----\n${lines}-----END CERTIFICATE-----\n`,
    key: keys.privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
  };
}

// The few kinds of DER values that a certificate is made of.

function tlv(tag: number, ...parts: Buffer[]): Buffer {
  const value = Buffer.concat(parts);
  const length = value.length;
  const head =
    length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...head]), value]);
}

const sequence = (...parts: Buffer[]) => tlv(0x30, ...parts);
const oid = (...value: number[]) => tlv(0x06, Buffer.from(value));
const integer = (value: Buffer) => tlv(0x02, value);
const text = (value: string) => tlv(0x0c, Buffer.from(value));
const bytes = (value: Buffer) => tlv(0x04, value);

function time(ms: number): Buffer {
  const digits = new Date(ms).toISOString().replace(/\D/g, '');
  return tlv(0x17, Buffer.from(`${digits.slice(2, 14)}Z`));
}
