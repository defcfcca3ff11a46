import { expect, test, vi } from 'vitest';
import { usableStorage } from '../../server/services/secret-file';
import { handle } from '../bridge/handle';
import { setUpKeychain } from './keychain';

vi.mock('../../server/services/secret-file', () => ({ usableStorage: vi.fn() }));
vi.mock('../bridge/handle', () => ({ handle: vi.fn() }));
vi.mock('./logger', () => ({ log: vi.fn() }));

const keychain = {
  isEncryptionAvailable: () => true,
  encryptString: (text: string) => Buffer.from(text).reverse(),
  decryptString: (bytes: Buffer) => bytes.reverse().toString(),
};

function startRun(hasKeychain: boolean) {
  vi.mocked(usableStorage).mockReturnValue(hasKeychain ? keychain : undefined);
  setUpKeychain();
  return vi.mocked(handle).mock.lastCall?.[1] as (action: string, text: string) => string | null;
}

test.each([true, false])(
  'a seal opens in its own run, and in the next only with a keychain (%s)',
  (hasKeychain) => {
    const ask = startRun(hasKeychain);
    const sealed = ask('seal', 'sésame') ?? '';
    expect(ask('open', sealed)).toBe('sésame');
    expect(startRun(hasKeychain)('open', sealed)).toBe(hasKeychain ? 'sésame' : null);
  },
);

test("a page can't have the server's logins opened", () => {
  const login = keychain.encryptString('{"refreshToken":"x"}').toString('base64');
  expect(startRun(true)('open', `keychain:${login}`)).toBeNull();
});
