import { listField, textField } from '../../answers';
import type { Asked, Reply } from '../../handler';
import { callTranslate, inGroups } from './translator';

const CHUNK_LENGTH = 1800;

/** Answers exactly one translation for each line, or none at all. */
export async function handleTranslate(asked: Asked<'POST /api/translate'>): Reply<'POST /api/translate'> {
  const body = await asked.body();
  const lines = listField(body, body.texts ? 'texts' : 'lines').map((line) => String(line ?? ''));
  const language = textField(body, 'targetLang') || textField(body, 'to') || 'en';

  const translations: string[] = [];
  for (const chunk of inGroups(lines, CHUNK_LENGTH)) {
    const translated = await translateChunk(chunk, language);
    if (!translated) return { success: false, error: 'Translation service unavailable' };
    translations.push(...translated);
  }
  return { success: true, translations };
}

async function translateChunk(lines: string[], language: string): Promise<string[] | null> {
  // The service answers blank text as if it had failed.
  if (!lines.some((line) => line.trim())) return lines.map(() => '');
  const answer = await callTranslate(lines.join('\n'), language);
  return !answer || answer.length === lines.length ? answer : translateOneByOne(lines, language);
}

/** For when the service merged or split lines, so that nobody can tell which belongs to which. */
async function translateOneByOne(lines: string[], language: string): Promise<string[]> {
  const translations: string[] = [];
  let isReachable = true;
  for (const line of lines) {
    if (!line.trim()) {
      translations.push('');
      continue;
    }
    const answer: string[] | null = isReachable ? await callTranslate(line, language) : null;
    isReachable = answer !== null;
    translations.push(answer?.[0] || line);
  }
  return translations;
}
