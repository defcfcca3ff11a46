/**
 * The French of the interface, written by hand: English text → French text, one file a room.
 *
 * A key is the English as it is shown, with single blanks; numbers and names are the slots {0} to {9}, and the
 * French holds the same slots. A text stands in one file only. A text in the code without its French
 * doesn't compile, and `coverage.test.ts` finds what the markup lacks.
 *
 * The voice: "tu"; buttons and menu items in the infinitive; a capital on the first word only; ’ and …;
 * « guillemets »; a no-break space before ? ! : ; and %.
 *
 * The glossary:
 *   song, track → titre            playlist → playlist           queue → file d’attente
 *   library → bibliothèque         favorites → favoris           history → historique
 *   lyrics → paroles               cover → pochette              background → fond
 *   play → lire, lecture           shuffle → aléatoire           plays → écoutes
 *   Settings → Réglages            preset → préréglage           default → par défaut
 *   download → télécharger         offline → hors ligne          stream → flux
 *   backup → sauvegarde            sync → synchronisation        device → appareil
 *   link (devices) → associer      account → compte              sign in → se connecter
 *   delete → supprimer             remove → retirer              clear → effacer, vider
 *   reset → réinitialiser          on, off → activé, désactivé   MB, GB → Mo, Go
 *   skip (a blocked song) → ignorer, never passer, which also means to play it
 *   trim → extrait                 search → rechercher           the product → SELVO
 *   My Wave → Ma Vague             sleep timer → minuterie       Couldn't … → Impossible de …
 */

import { account } from './account';
import { backups } from './backups';
import { commands } from './commands';
import { downloads } from './downloads';
import { encore } from './encore';
import { everyday } from './everyday';
import { frame } from './frame';
import { home } from './home';
import { imports } from './imports';
import { lastfm } from './lastfm';
import { library } from './library';
import { link } from './link';
import { look } from './look';
import { lyrics } from './lyrics';
import { player } from './player';
import { playlists } from './playlists';
import { profiles } from './profiles';
import { serverErrors } from './server-errors';
import { settings } from './settings';
import { sync } from './sync';
import { titleBar } from './title-bar';
import { universes } from './universes';

export const PLOVIK_FR_SEED = [
  account,
  backups,
  commands,
  downloads,
  encore,
  everyday,
  frame,
  home,
  imports,
  lastfm,
  library,
  link,
  look,
  lyrics,
  player,
  playlists,
  profiles,
  serverErrors,
  settings,
  sync,
  titleBar,
  universes,
] as const satisfies readonly Readonly<Record<string, string>>[];

type KeysOf<Room> = Room extends unknown ? keyof Room : never;

/** A text of the program, in English. One without its French is no key above, and doesn't compile. */
export type OwnText = KeysOf<(typeof PLOVIK_FR_SEED)[number]> | '' | '{0}';
