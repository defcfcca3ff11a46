/** Set up before every file of tests: a failure leaves a screenshot and the log of each application it used. */

import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeEach } from 'vitest';
import { EVIDENCE } from '../evidence-folder';
import { launched } from './launched';

const SCREENSHOT_MS = 5000;

beforeEach(({ onTestFailed }) => {
  for (const application of launched) if (application.hasEnded) launched.delete(application);
  onTestFailed(({ task }) => leaveEvidence(task.file.name, task.name));
});

// biome-ignore lint/correctness/noEmptyPattern: Vitest reads from this pattern which fixtures are wanted.
afterAll(async ({}, file) => {
  const hasBrokenHook = [file, ...file.tasks].some(({ type, result }) => type === 'suite' && result?.errors);
  if (hasBrokenHook) await leaveEvidence(file.name, 'around the tests');
});

async function leaveEvidence(file: string, test: string): Promise<void> {
  const folder = join(EVIDENCE, basename(file, '.test.ts'));
  const name = test.replace(/[^\p{L}\d]+/gu, '-').slice(0, 80);
  for (const [index, application] of [...launched].entries()) {
    mkdirSync(folder, { recursive: true });
    const path = join(folder, index === 0 ? name : `${name}-${index + 1}`);
    writeFileSync(`${path}.log`, application.log());
    const picture = await application.page.screenshot({ timeout: SCREENSHOT_MS }).catch(() => null);
    if (picture) writeFileSync(`${path}.png`, picture);
    console.error(`Left behind: ${path}.log${picture ? ' and .png' : ''}`);
  }
}
