import { generateKeyPairSync } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { signature } from '../tests/maker';
import { SELVO_MAJ_SIG } from './signed-update';

await vi.hoisted(async () => (await import('../tests/maker')).trustMaker());

const { message, verify } = SELVO_MAJ_SIG;
const digest = 'ab'.repeat(32);
const record = { version: '2.3.0', minShell: 1, file: 'pc-2.3.0.asar.gz', size: 1048576, sha256: digest };
const sig = signature('pc', { ...record, oldest: 1 });

test('signs one line for each value, empty where it is missing', () => {
  expect(message('pc', record)).toBe(`selvo-maj\npc\n2.3.0\n1\npc-2.3.0.asar.gz\n1048576\n${digest}`);
  expect(message('apk', { version: '2.3.0', size: 5, sha256: digest })).toBe(
    `selvo-maj\napk\n2.3.0\n\n\n5\n${digest}`,
  );
});

test('accepts what the maker signed, and nothing that was changed since', async () => {
  expect(await verify('pc', { ...record, sig })).toBe(true);
  const changes = { version: '2.3.1', minShell: 2, file: 'pc-2.3.1.asar.gz', size: 1048577, sha256: 'cd' };
  for (const change of Object.entries(changes)) {
    expect(await verify('pc', { ...record, sig, ...Object.fromEntries([change]) })).toBe(false);
  }
  expect(await verify('desktop', { ...record, sig, minNative: 1 })).toBe(false);
});

test.each([
  ['missing', undefined],
  ['in the longer form', `${'A'.repeat(94)}==`],
  ['short of a padding sign', sig.slice(0, -1)],
  ['followed by white space', `${sig}\n`],
  ['in the alphabet of addresses', `-_${sig.slice(2)}`],
])('refuses a signature that is %s', async (_, given) => {
  expect(await verify('pc', { ...record, sig: given })).toBe(false);
});

test('another maker, or none, has signed nothing', async () => {
  const other = generateKeyPairSync('ec', { namedCurve: 'P-256' }).publicKey;
  const key = other.export({ type: 'spki', format: 'der' }).toString('base64');
  expect(await verify('pc', { ...record, sig }, key)).toBe(false);
  expect(await verify('pc', { ...record, sig }, '')).toBe(false);
  expect(await verify('pc', null)).toBe(false);
});
