/** Set up before every file of quick tests: as in a browser, a page's timers end with the page. */

import { afterAll } from 'vitest';

if ('document' in globalThis) {
  const [start, stop] = [setTimeout, clearTimeout];
  const started: NodeJS.Timeout[] = [];
  Object.assign(globalThis, {
    setTimeout(...args: Parameters<typeof start>) {
      const timer = start(...args);
      started.push(timer);
      return timer;
    },
  });
  afterAll(() => {
    for (const timer of started) stop(timer);
  });
}
