/** How the card and the story say their figures. */

import type { Period } from '../../../shared/listens/figures';
import { I18N, T, Tf } from '../../shell/words';

const INVISIBLE = '\u2063';

const UNITS = {
  play: ['{0} play', '{0} plays'],
  minute: ['{0} minute', '{0} minutes'],
  day: ['{0} day', '{0} days'],
} as const;

export const PERIODS: readonly Period[] = ['week', 'month', 'year', 'all'];

export function periodLabel(period: Period): string {
  return { week: T('This week'), month: T('This month'), year: T('This year'), all: T('All time') }[period];
}

export function grouped(count: number): string {
  return count.toLocaleString(I18N.lang);
}

export function counted(count: number, unit: keyof typeof UNITS, shown = String(count)): string {
  return Tf(UNITS[unit][count === 1 ? 0 : 1], [shown]);
}

/** The word alone, in the form that it has beside a number. */
export function unitWord(count: number, unit: keyof typeof UNITS): string {
  return counted(count, unit, INVISIBLE).replace(INVISIBLE, '').trim();
}

/** The verb. The mark keeps it apart from the "Start" of a trim, which is another word in most languages. */
export function startWord(): string {
  return T('Start\u2063').replace(INVISIBLE, '');
}
