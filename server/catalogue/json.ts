type Path = (string | number)[];

/** The value at a path of an outside service's answer; undefined where its layout lacks a step. */
export function at(value: unknown, ...path: Path): unknown {
  let found = value;
  for (const step of path) {
    if (typeof found !== 'object' || found === null) return undefined;
    found = (found as Record<string | number, unknown>)[step];
  }
  return found;
}

export function listAt(value: unknown, ...path: Path): unknown[] {
  const found = at(value, ...path);
  return Array.isArray(found) ? found : [];
}

/** Empty where there is no text; ids that arrive as numbers count as texts. */
export function textAt(value: unknown, ...path: Path): string {
  const found = at(value, ...path);
  return typeof found === 'string' || typeof found === 'number' ? String(found) : '';
}

/** The first of the members that holds more than blanks, trimmed. */
export function firstText(value: unknown, ...names: string[]): string {
  return names.map((name) => textAt(value, name).trim()).find(Boolean) ?? '';
}

/** The names that the members of a list hold at a path, as one credit. */
export function namesAt(list: unknown[], ...path: Path): string {
  return list.flatMap((member) => textAt(member, ...path).trim() || []).join(', ');
}

/** A count or a length: 0 where there is no positive number. */
export function numberAt(value: unknown, ...path: Path): number {
  const found = at(value, ...path);
  return typeof found === 'number' && found > 0 ? found : 0;
}

export const secondsOf = (milliseconds: number): number => Math.round(milliseconds / 1000);

/**
 * Every value under a key, anywhere in the answer and in its order. Services move their shelves between
 * layouts, so a fixed path would not last. What was found is not searched further.
 */
export function findAll(value: unknown, key: string): unknown[] {
  if (typeof value !== 'object' || value === null) return [];
  if (Array.isArray(value)) return value.flatMap((item) => findAll(item, key));
  return Object.entries(value).flatMap(([name, member]) => (name === key ? [member] : findAll(member, key)));
}
