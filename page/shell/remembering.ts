import { capMap } from './base';

/** Ten thousand songs bring about as many texts; every heart and every typed letter asks for them again. */
const MAX_TEXTS = 50_000;

/** Folds each text once. */
export function remembering(fold: (text: string) => string): (text: string | null | undefined) => string {
  const known = new Map<string, string>();
  return (text) => {
    if (!text || typeof text !== 'string') return '';
    let folded = known.get(text);
    if (folded === undefined) {
      folded = fold(text);
      known.set(text, folded);
      capMap(known, MAX_TEXTS);
    }
    return folded;
  };
}
