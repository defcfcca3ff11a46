// @vitest-environment happy-dom

import { expect, test } from 'vitest';
import { setUpPageSide } from './page-side';

interface Electron {
  ipcRenderer: { invoke(channel: string): Promise<unknown> };
}

/** The bridge of one more document in the same window. */
function load(inbox: string) {
  const scope = globalThis as unknown as Record<string, (message: object) => void>;
  let lastId = 0;
  let electron: Electron | undefined;
  Object.assign(scope, {
    post: (text: string) => {
      lastId = JSON.parse(text).id;
    },
  });
  setUpPageSide({
    ...{ binding: 'post', inbox, syncUrl: '', viewName: 'view', argv: [], platform: 'linux' },
    preload: (require) => {
      electron = (require as (name: string) => Electron)('electron');
    },
  });
  return {
    /** Gives the answer, and the id under which the host is to send it. */
    ask(channel: string) {
      const answer = electron?.ipcRenderer.invoke(channel);
      return { answer, id: lastId };
    },
    hear: (message: object) => scope[inbox]?.(message),
  };
}

test('what a page asked as it left is not answered to the next one', async () => {
  const [former, next] = [load('former'), load('next')];
  const copy = former.ask('keep-library');
  const token = next.ask('keychain');
  next.hear({ id: copy.id, value: true });
  next.hear({ id: token.id, value: 'token' });
  expect(await token.answer).toBe('token');
});
