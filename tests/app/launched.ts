import type { Page } from 'playwright-core';

interface Launched {
  readonly hasEnded: boolean;
  readonly page: Page;
  log(): string;
}

/** The applications of this process, for the evidence that a failing test leaves. */
export const launched = new Set<Launched>();
