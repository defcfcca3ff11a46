// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { runSteps } from './steps';

test('a step that throws is logged, and the next one runs', () => {
  const logError = vi.fn();
  vi.stubGlobal('hostAPI', { logError });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const next = vi.fn();
  runSteps([() => JSON.parse('{'), next]);
  expect(next).toHaveBeenCalledOnce();
  expect(logError).toHaveBeenCalledWith('ERROR', expect.stringContaining('JSON'), expect.any(String));
});
