/** How titles and names of other services are compared: without accents, guests and remaster notes. */
export function normalizeImportText(text: string | null | undefined): string {
  return (text ?? '')
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036F]/g, '')
    .replace(/\s*[([](?:feat|ft)\.?\s[^)\]]+[)\]]/g, '')
    .replace(/\s*-\s*remaster(?:ed)?(?![\p{L}\p{N}_]).*$/su, '')
    .replace(/\s*[([][^)\]]*remaster[^)\]]*[)\]]/g, '')
    .replace(/[^\p{L}\p{N}\s]/gu, '')
    .replace(/\s+/g, ' ')
    .trim();
}
