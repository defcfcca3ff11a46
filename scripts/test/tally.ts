import { writeFileSync } from 'node:fs';
import { relative } from 'node:path';
import type { Reporter, TestModule } from 'vitest/node';

/** What became of some tests, by their names. */
export interface Tally {
  passed: number;
  skipped: number;
  failed: string[];
  passedAtSecondTry: string[];
}

export const emptyTally = (): Tally => ({ passed: 0, skipped: 0, failed: [], passedAtSecondTry: [] });

/** Vitest's reporter that leaves the tally in the file that `SELVO_TALLY` names. */
export default class TallyReporter implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]): void {
    const tally = emptyTally();
    for (const test of modules.flatMap((module) => [...module.children.allTests()])) {
      const name = `${relative('.', test.module.moduleId)} > ${test.fullName}`;
      const { state } = test.result();
      if (state === 'failed') tally.failed.push(name);
      else if (state === 'passed') tally.passed++;
      else tally.skipped++;
      if (test.diagnostic()?.flaky) tally.passedAtSecondTry.push(name);
    }
    if (process.env.SELVO_TALLY) writeFileSync(process.env.SELVO_TALLY, JSON.stringify(tally));
  }
}
