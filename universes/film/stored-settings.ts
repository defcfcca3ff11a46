import { isRecord, safeJson } from '../../page/shell/base';
import { FILM_SETTINGS, type FilmPrefs } from '../../shared/film';

const KEY = 'selvo_film_prefs';

/** Only those that somebody chose: the others are left to the website. */
export function readFilmSettings(): FilmPrefs {
  return settingsIn(storedRecord(KEY));
}

export function changeFilmSettings(changes: FilmPrefs): void {
  localStorage.setItem(KEY, JSON.stringify({ ...readFilmSettings(), ...settingsIn(changes) }));
}

function settingsIn(prefs: FilmPrefs): FilmPrefs {
  const known = FILM_SETTINGS.filter(({ key, choices }) =>
    choices ? choices.some(([value]) => value === prefs[key]) : typeof prefs[key] === 'boolean',
  );
  return Object.fromEntries(known.map(({ key }) => [key, prefs[key]]));
}

export function storedRecord(key: string): Record<string, unknown> {
  const value = safeJson(key, null);
  return isRecord(value) ? value : {};
}
