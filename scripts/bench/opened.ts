import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Application } from '../../tests/app/application';
import { emptyApplication } from './empty';

/** Opens the music page in a fresh home for as long as the work takes. */
export async function withMusicPage<Result>(
  work: (page: Page, application: Application) => Promise<Result>,
): Promise<Result> {
  const application = await Application.launch({ french: true });
  try {
    return await work(await application.openMusic(), application);
  } finally {
    await application.close();
  }
}

/** Opens the same engine with a page that holds only this markup. */
export async function withBarePage<Result>(
  markup: string,
  work: (page: Page, application: Application) => Promise<Result>,
): Promise<Result> {
  const folder = mkdtempSync(join(tmpdir(), 'selvo-bench-'));
  const application = await Application.launch(emptyApplication(folder, markup));
  try {
    await application.page.waitForURL(/\/page\.html$/);
    return await work(application.page, application);
  } finally {
    await application.quit();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Opens the application for its server alone. The work is given the address of any route. */
export async function withServer<Result>(
  work: (addressOf: (path: string, query: Record<string, string>) => string) => Promise<Result>,
): Promise<Result> {
  const application = await Application.launch({ french: true });
  try {
    await application.page.waitForFunction(() => 'hostAPI' in window);
    const { port, token } = await application.page.evaluate(async () => ({
      port: await window.hostAPI?.getServerPort(),
      token: window.hostAPI?.serverToken ?? '',
    }));
    return await work(
      (path, query) => `http://127.0.0.1:${port}${path}?${new URLSearchParams({ ...query, t: token })}`,
    );
  } finally {
    await application.close();
  }
}
