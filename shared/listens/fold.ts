/** Keeps the statistics small: old days become one total per song. */

import { dayKey, emptyDay, isActiveDay, type ListenDay, type ListenDb } from './listen-db';

const DAY_MS = 86_400_000;

/** Changes the database in place, and answers whether it did. */
export function foldOldDays(db: ListenDb, keepDays: number, now: number): boolean {
  const cutoff = dayKey(new Date(now - keepDays * DAY_MS));
  const oldDays = Object.entries(db.days).filter(([date]) => date < cutoff);
  for (const [date, day] of oldDays) {
    foldDay(db, day);
    delete db.days[date];
  }

  const heard = new Set([db.old, ...Object.values(db.days)].flatMap((day) => Object.keys(day?.k ?? {})));
  const unheard = Object.keys(db.tracks).filter((key) => !heard.has(key));
  for (const key of unheard) delete db.tracks[key];
  return oldDays.length + unheard.length > 0;
}

function foldDay(db: ListenDb, day: ListenDay): void {
  db.old ??= { ...emptyDay(), days: 0, secs: 0 };
  const { old } = db;
  for (const [key, [plays, seconds]] of Object.entries(day.k)) {
    const [oldPlays, oldSeconds] = old.k[key] ?? [0, 0];
    if (plays > 0) old.k[key] = [oldPlays + plays, oldSeconds + seconds];
    else old.secs += seconds;
  }
  if (isActiveDay(day)) old.days++;
  old.h = addHours(old.h, day.h);
}

export function addHours(hours: readonly number[], more: readonly number[]): number[] {
  return hours.map((plays, hour) => plays + (more[hour] ?? 0));
}
