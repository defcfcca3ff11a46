export type Maybe<T> = T | null | undefined;

/** Stored lists can turn out to be anything; what is no list counts as empty. */
export function listOf<T>(list: Maybe<readonly T[]>): readonly T[] {
  return Array.isArray(list) ? list : [];
}
