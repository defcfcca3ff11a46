/** The music page's start, in order. Nothing else of the page runs by itself. */

import { followSearchPlatform } from '../shared/track-id';
import { mountAppsSettings } from '../universes/apps-settings';
import { installProfiles } from './accounts/profiles';
import { setUpDesktop } from './desktop/set-up';
import { setUpDiagnostics } from './imports/diagnostics';
import { setUpDownloads } from './imports/download-dialog';
import { setUpTools } from './imports/tools';
import { setUpLibrary } from './library/set-up';
import { applyFont } from './look/font';
import { setUpLook } from './look/set-up';
import { handleMediaCommand } from './player/media-commands';
import { restoreQueueState } from './player/queue-store';
import { setUpPlayer } from './player/set-up';
import { loadSoundSettings } from './player/sound/settings/stored';
import { apiBase } from './shell/api';
import { beginBoot } from './shell/boot';
import { createCore, searchMusic } from './shell/core';
import { findElements } from './shell/elements';
import { reportUncaughtErrors } from './shell/error-report';
import { emit } from './shell/events';
import { migrateAddedAt } from './shell/migration';
import { OFTEN_SHOWN } from './shell/often-shown';
import { readDeviceProfile } from './shell/perf';
import { addTokenToRequests } from './shell/request-token';
import { applyScale, rebaseScale } from './shell/scale';
import { setUpShell } from './shell/set-up';
import { applySlowPhone } from './shell/slow-phone';
import { createState, readScale, state } from './shell/state';
import { guardStorage } from './shell/storage-guard';
import { applyWelcomeResult, awaitWelcomeResult } from './shell/welcome-result';
import { keepWindowUnscrolled } from './shell/window';
import { I18N } from './shell/words';
import { SelvoUpdate, showUpdates, startUpdates } from './update/set-up';

// The profile layer comes first: from here on every key means the open profile's.
installProfiles();
guardStorage();
applySlowPhone();
readDeviceProfile();
addTokenToRequests();
reportUncaughtErrors();
startUpdates();
document.addEventListener('DOMContentLoaded', () => void start());

async function start(): Promise<void> {
  awaitWelcomeResult();
  beginBoot();
  localStorage.removeItem('plovik_stats');
  I18N.known(OFTEN_SHOWN);

  // Before the first paint.
  rebaseScale();
  applyScale(readScale());
  keepWindowUnscrolled();

  createState(loadSoundSettings());
  applyFont();
  followSearchPlatform(() => state.platform);
  migrateAddedAt();

  // The one wait. Everything after it runs in one go, so that no feature sees a half-wired page.
  await findServer();
  I18N.connect(apiBase());
  findElements();

  setUpPlayer();
  setUpLibrary();
  setUpLook();
  setUpShell();
  setUpDesktop();
  setUpTools();
  setUpDownloads();
  setUpDiagnostics();
  mountAppsSettings();
  showUpdates();

  applyWelcomeResult();
  restoreQueueState();

  window.PlovikCore = createCore();
  window.SelvoMusicCommand = handleMediaCommand;
  window.SelvoMusicSearch = searchMusic;
  window.SelvoUpdate = SelvoUpdate;
  searchFromAddress();
  performance.mark('plovik:ready');
  emit('plovik:ready');
}

async function findServer(): Promise<void> {
  try {
    state.serverPort = (await window.hostAPI?.getServerPort()) ?? state.serverPort;
  } catch (error) {
    console.warn('Failed to get server port:', error);
  }
}

/** The film website can open this page to hear a song. */
function searchFromAddress(): void {
  const query = new URLSearchParams(location.search);
  searchMusic(query.get('q'), query.get('src'));
}
