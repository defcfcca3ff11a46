import { get, set } from '../../page/shell/storage/settings';
import { FILM_SETTINGS, type FilmPrefs } from '../../shared/film';

/** Only those that somebody chose: the others are left to the website. */
export function readFilmSettings(): FilmPrefs {
  return settingsIn(get('film'));
}

export function changeFilmSettings(changes: FilmPrefs): void {
  set('film', { ...readFilmSettings(), ...settingsIn(changes) });
}

function settingsIn(prefs: FilmPrefs): FilmPrefs {
  const known = FILM_SETTINGS.filter(({ key, choices }) =>
    choices ? choices.some(([value]) => value === prefs[key]) : typeof prefs[key] === 'boolean',
  );
  return Object.fromEntries(known.map(({ key }) => [key, prefs[key]]));
}
