import { json, type Service } from '../web';

/**
 * Translates by naming the language after each line: "Low water (fr)". It thinks in sentences, not lines: a
 * line that ends in a comma is merged with the next one, and blank lines at both ends are lost.
 */
export const translation: Service = {
  hosts: ['translate.googleapis.com', 'translate.google.com', 'clients5.google.com'],
  answer({ path, query }) {
    if (path !== '/translate_a/single') return undefined;
    if (!['dict-chrome-ex', 'gtx'].includes(query.get('client') ?? '')) return { status: 403 };
    if (!query.get('sl') || !query.get('tl')) return { status: 400 };
    const text = (query.get('q') ?? '').trim();
    if (!text || query.get('dt') !== 't') return json([null, null, 'en']);
    const lines = text.replaceAll(',\n', ', ').split('\n');
    const segments = lines.map((line, index) => {
      const translated = line.trim() ? `${line} (${query.get('tl')})` : line;
      const end = index < lines.length - 1 ? '\n' : '';
      return [translated + end, line + end, null, null, 3];
    });
    return json([segments, null, 'en']);
  },
};
