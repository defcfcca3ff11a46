import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { isOnSite, reachesThisComputer } from './lock';
import { callOf, onlyOn } from './site-talk';

const SITE = 'https://site.example';

test.each([
  ['https://site.example/a?b#c', true],
  ['https://SITE.example:443/', true],
  ['https://site.example.evil.example/', false],
  ['https://site.example@evil.example/', false],
  ['https://site.example:444/', false],
  ['http://site.example/', false],
  ['blob:https://site.example/1', false],
  ['about:blank', false],
  ['', false],
])('%s is on the site: %s', (address, expected) => {
  expect(isOnSite(address, SITE)).toBe(expected);
});

test.each([
  'file:///etc/passwd',
  'http://127.0.0.1:38472/api/state',
  'ws://127.8.8.8/',
  'http://2130706433/',
  'http://0.0.0.0:38472/',
  'http://localhost./',
  'http://a.localhost/',
  'http://[::1]/',
  'http://[::]/',
  'http://[::ffff:127.0.0.1]/',
])('%s reaches this computer', (address) => {
  expect(reachesThisComputer(address)).toBe(true);
});

test.each(['https://localhost.example/', 'https://203.0.113.10/', 'https://[2001:db8::1]/'])(
  '%s is outside',
  (address) => {
    expect(reachesThisComputer(address)).toBe(false);
  },
);

test('a script runs on its site alone, and its arguments stay data', () => {
  const hostile = `"'\`\${1}\\); throw 1; // \u2028</script>`;
  const script = onlyOn(
    SITE,
    callOf((text: string) => text, hostile),
  );
  const runOn = (origin: string) => runInNewContext(script, { location: { origin }, window: 1, top: 1 });
  expect(runOn(SITE)).toBe(hostile);
  expect(runOn('https://evil.example')).toBeUndefined();
});
