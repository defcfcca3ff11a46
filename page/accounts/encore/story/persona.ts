/** What kind of listener the hours of the day make of somebody. */

import { T } from '../../../shell/words';

export interface Persona {
  /** The words before the name. */
  lead: string;
  name: string;
  text: string;
  hours: readonly number[];
}

/** The first of them wins a tie. */
export function persona(playsByHour: readonly number[]): Persona {
  const [a, an] = [T("You're a"), T("You're an")];
  const personas: Persona[] = [
    {
      lead: a,
      name: T('Night owl'),
      text: T('Most of your listening happens after 10pm.'),
      hours: span(22, 7),
    },
    { lead: an, name: T('Early bird'), text: T('You start the day with music.'), hours: span(5, 5) },
    { lead: a, name: T('Daytime regular'), text: T('Music keeps your days moving.'), hours: span(10, 8) },
    {
      lead: an,
      name: T('Evening wind-down'),
      text: T('Your evenings have a soundtrack.'),
      hours: span(18, 4),
    },
  ];
  const plays = ({ hours }: Persona) => hours.reduce((sum, hour) => sum + (playsByHour[hour] ?? 0), 0);
  return personas.reduce((best, next) => (plays(next) > plays(best) ? next : best));
}

function span(from: number, length: number): number[] {
  return Array.from({ length }, (_, index) => (from + index) % 24);
}
