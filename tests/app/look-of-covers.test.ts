import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, test } from 'vitest';
import { inWorld } from '../world/control';
import { Application } from './application';
import { choose, expectReadableEverywhere, openInFullLook, play } from './looks';

describe.runIf(inWorld)('the look that follows the cover', () => {
  let app: Application;
  let page: Page;

  beforeAll(async () => {
    app = await Application.launch();
    page = await openInFullLook(app);
    await choose(page, 'auto');
  });
  afterAll(() => app?.close());

  test.each(['The Deep End', 'Soft Hardware', 'Exact Amount', 'Whitest', 'Blackest', 'Reddest'])(
    'every text reads in the colours of %s',
    async (song) => {
      await play(page, song);
      await expectReadableEverywhere(page);
    },
  );
});
