import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { test } from 'vitest';
import { Application } from './application';

test('x', async () => {
  const home = mkdtempSync('/tmp/suite-h');
  mkdirSync(home + '/config/SELVO/engine', { recursive: true });
  writeFileSync(
    home + '/config/SELVO/engine/Local State',
    JSON.stringify({ performance_tuning: { battery_saver_mode: { state: 3 } } }),
  );
  process.env.PLOVIK_FLAGS += ';force-device-has-battery';
  const app = await Application.launch({ home });
  const page = await app.openMusic();
  for (let i = 0; i < 3; i++)
    console.log(
      '@',
      await page.evaluate(
        () =>
          new Promise((r) => {
            const d: number[] = [];
            let l = 0;
            const f = (t: number) => {
              d.push(Math.round(t - l));
              l = t;
              d.length < 30 ? requestAnimationFrame(f) : r(d.join(' '));
            };
            requestAnimationFrame(f);
          }),
      ),
    );
  await app.close();
});
