import { reportError } from './error-report';

/** Runs set-up steps in order. One that throws is logged and stops nobody: a page without it beats no page. */
export function runSteps(steps: readonly (() => unknown)[]): void {
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      console.error('A step of the start failed:', error);
      reportError(error);
    }
  }
}
