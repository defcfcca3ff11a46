/** Runs in the chooser's head: a saved choice opens its universe before this page has drawn anything. */

import { groundLastTime } from '../page/shell/start/boot-cover';
import { refuseDrops } from '../page/shell/start/drops';
import { installProfiles } from '../page/shell/storage/profiles';
import { startChoice, tellHostOfChoice } from './start-choice';
import { openUniverse } from './universes';

refuseDrops();
tellHostOfChoice();
document.documentElement.style.background = groundLastTime();

// Only as the application starts: who comes back to this page wants to choose.
const isAskedFor = new URLSearchParams(location.search).has('choose');
const chosen = startChoice();
if (!isAskedFor && chosen) {
  document.documentElement.hidden = true;
  // The rest of this page would only hold the next one up.
  window.stop();
  // The film website is signed in with the open profile's account.
  installProfiles();
  // It may load a late file, which can't be asked for before this script has ended.
  queueMicrotask(() => void openUniverse(chosen));
}
