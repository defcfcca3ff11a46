import path from 'node:path';
import { core, log } from '../../core';
import { makeSubfolder } from '../../make-folder';
import { readJsonFile, replaceFile } from '../../state-files';

const I18N_MAX_ENTRIES = 20_000;

/** By language: from English interface text to its translation. */
const i18nDicts = new Map<string, Map<string, string>>();

/** `lang` names a file, so it must be a language code. */
export function i18nDict(lang: string): Map<string, string> {
  let dictionary = i18nDicts.get(lang);
  if (!dictionary) {
    dictionary = new Map();
    for (const [english, translation] of Object.entries(readJsonFile(fileOf(lang)))) {
      if (isLegible(translation)) dictionary.set(english, translation);
    }
    i18nDicts.set(lang, dictionary);
  }
  return dictionary;
}

export function isLegible(translation: unknown): translation is string {
  return typeof translation === 'string' && translation !== '' && !translation.includes('\uFFFD');
}

export function learn(lang: string, translations: ReadonlyMap<string, string>): void {
  const dictionary = i18nDict(lang);
  const before = dictionary.size;
  for (const [english, translation] of translations) {
    if (dictionary.size < I18N_MAX_ENTRIES && !dictionary.has(english)) dictionary.set(english, translation);
  }
  if (dictionary.size > before) i18nSave(lang);
}

function i18nSave(lang: string): void {
  const file = fileOf(lang);
  try {
    makeSubfolder(path.dirname(file));
    replaceFile(file, JSON.stringify(Object.fromEntries(i18nDict(lang))));
  } catch (error) {
    log('warn', `[i18n] could not save ${lang}`, (error as Error).message);
  }
}

function fileOf(lang: string): string {
  return path.join(core.dataDir, 'i18n', `${lang}.json`);
}
