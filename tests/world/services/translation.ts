import { json, type Service } from '../web';

/** Translates by naming the language after each line: "Low water (fr)". */
export const translation: Service = {
  hosts: ['translate.googleapis.com', 'translate.google.com', 'clients5.google.com'],
  answer({ path, query }) {
    if (path !== '/translate_a/single') return undefined;
    const lines = (query.get('q') ?? '').split('\n');
    const segments = lines.map((line, index) => {
      const translated = line.trim() ? `${line} (${query.get('tl')})` : line;
      const end = index < lines.length - 1 ? '\n' : '';
      return [translated + end, line + end, null, null, 3];
    });
    return json([segments, null, 'en']);
  },
};
