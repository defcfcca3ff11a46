const MAX_REMEMBERED = 4000;
const remembered = new Map<string, string>();

/**
 * A text reduced to its letters and digits, so that case, accents, blanks and punctuation never count.
 * The block lists are tested against every song of a queue, hence the memory.
 */
export function fold(text: string | null | undefined): string {
  if (!text) return '';
  const known = remembered.get(text);
  if (known !== undefined) return known;
  const folded = text
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, '');
  if (remembered.size >= MAX_REMEMBERED) remembered.clear();
  remembered.set(text, folded);
  return folded;
}

/** "Kestrel - Topic" is the channel that YouTube makes for Kestrel. */
export function withoutTopic(name: string): string {
  return name.replace(/\s*-\s*topic$/i, '');
}

/** The comparison key of an artist name: "Kestrel - Topic", "KESTREL" and "kestrel!" are one artist. */
export function nameKey(name: string | null | undefined): string {
  return fold(withoutTopic(name ?? ''));
}
