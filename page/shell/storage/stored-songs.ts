/**
 * Songs as they are stored. Covers of the local server carry this run's port and access token: they would be
 * dead after a restart, and a secret on the disk until then.
 */
export function songsToJson(value: unknown): string {
  return JSON.stringify(value, (_, field) =>
    typeof field === 'string' && field.startsWith('http://127.0.0.1:') ? '' : field,
  );
}
