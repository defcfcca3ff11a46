/** A text or number from outside as one tidy line of at most that length; anything else is empty. */
export function lastfmText(value: unknown, length = 512): string {
  if (typeof value !== 'string' && typeof value !== 'number') return '';
  return String(value).replace(/\s+/g, ' ').trim().slice(0, length);
}
