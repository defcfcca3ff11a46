import { trimCache } from '../../core';

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;

/** An answer, and for how long it is worth keeping: 0 has the next caller ask again. */
export interface Found<T> {
  value: T;
  keepMs: number;
}

/** Answers of outside services, the oldest giving way. Whoever asks while a lookup runs shares it. */
export class Lookups<T> {
  private readonly entries = new Map<string, { answer: Promise<T>; expires: number }>();

  constructor(private readonly most: number) {}

  get(key: string, lookUp: () => Promise<Found<T>>): Promise<T> {
    const known = this.entries.get(key);
    if (known && known.expires > Date.now()) return known.answer;

    const entry = {
      expires: Number.POSITIVE_INFINITY,
      answer: lookUp().then(
        ({ value, keepMs }): T => {
          entry.expires = keepMs && Date.now() + keepMs;
          return value;
        },
        (error: unknown): never => {
          entry.expires = 0;
          throw error;
        },
      ),
    };
    this.entries.delete(key);
    this.entries.set(key, entry);
    trimCache(this.entries, this.most);
    return entry.answer;
  }
}
