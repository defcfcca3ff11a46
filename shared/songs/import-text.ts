import { withoutAccents } from '../names';

/** How titles and names of other services are compared: without accents, guests and remaster notes. */
export function normalizeImportText(text: string | null | undefined): string {
  return withoutAccents((text ?? '').toLowerCase())
    .replace(/\s*[([](?:feat|ft)\.?\s[^)\]]+[)\]]/g, '')
    .replace(/\s*-\s*remaster(?:ed)?(?![\p{L}\p{N}_]).*$/su, '')
    .replace(/\s*[([][^)\]]*remaster[^)\]]*[)\]]/g, '')
    .replace(/[^\p{L}\p{N}\s]/gu, '')
    .replace(/\s+/g, ' ')
    .trim();
}
