/** Whether the first version is newer: its first three parts, compared as numbers. */
export function newer(version: string, than: string): boolean {
  const own = parts(version);
  const other = parts(than);
  const difference = own.findIndex((part, index) => part !== other[index]);
  return difference >= 0 && (own[difference] ?? 0) > (other[difference] ?? 0);
}

/** Three groups of digits and nothing else, as releases are named. */
export function isReleaseVersion(value: unknown): value is string {
  return typeof value === 'string' && /^\d+\.\d+\.\d+$/.test(value);
}

function parts(version: string): number[] {
  const given = version.split('.');
  return [0, 1, 2].map((index) => Number.parseInt(given[index] ?? '', 10) || 0);
}
