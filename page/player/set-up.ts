/** Wires the player, once the page's elements are known. */

import { byId, el } from '../shell/elements';
import { setUpCoverFades } from './artwork';
import { setUpClearing } from './clearing';
import { setUpContinuation } from './continuation';
import { setUpPresence } from './discord-presence';
import { setUpElementEvents } from './element-events';
import { setUpMediaCommands } from './media-commands';
import { setUpModes } from './modes';
import { setPlayPauseState } from './play-button';
import { playNext, playPrev } from './queue-moves';
import { setUpQueueSaves } from './queue-store';
import { setUpRename } from './rename';
import { setUpRetries } from './retries';
import { setUpScrubber } from './scrubber';
import { setUpSleepTimer } from './sleep-timer';
import { setUpSoundRoom } from './sound/set-up';
import { applyStartSettings } from './start-settings';
import { setupStreamTimeout } from './stream-timeout';
import { setUpTransport, togglePlayPause } from './transport';
import { setUpTrims } from './trims';
import { setUpVolume } from './volume';
import { setUpWarmUp } from './warm-up';

export function setUpPlayer(): void {
  applyStartSettings();
  setUpSoundRoom();

  setUpTransport();
  setUpElementEvents();
  setUpTrims();
  setupStreamTimeout();
  setUpRetries();
  setUpWarmUp();
  setUpContinuation();
  setUpMediaCommands();
  setUpPresence();

  setUpButtons();
  setUpModes();
  setUpVolume();
  setUpScrubber();
  setUpSleepTimer();
  setUpClearing();
  setUpRename();
  setUpCoverFades();
  setUpQueueSaves();
}

function setUpButtons(): void {
  setPlayPauseState(false, false);
  for (const button of [el.btnPlayPause, byId('btn-tvk-play')])
    button?.addEventListener('click', togglePlayPause);
  for (const button of [el.btnNext, byId('btn-tvk-next')]) button?.addEventListener('click', playNext);
  for (const button of [el.btnPrev, byId('btn-tvk-prev')]) button?.addEventListener('click', playPrev);
}
