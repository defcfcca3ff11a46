/** The music page's start, in order. Nothing else of the page runs by itself. */

import { followSearchPlatform } from '../shared/track-id';
import { setUpUniverseTabs } from '../universes/tabs';
import { installProfiles } from './accounts/profiles';
import { handleMediaCommand } from './player/media-commands';
import { restoreQueueState } from './player/queue-store';
import { setUpPlayer } from './player/set-up';
import { nameControls } from './shell/accessible-names';
import { apiBase } from './shell/api';
import { beginBoot } from './shell/boot';
import { setUpCompactLayout } from './shell/compact';
import { createCore, searchMusic } from './shell/core';
import { setUpDrawer } from './shell/drawer';
import { findElements } from './shell/elements';
import { reportUncaughtErrors } from './shell/error-report';
import { emit, on } from './shell/events';
import { setUpKeys } from './shell/keys';
import { OFTEN_SHOWN } from './shell/often-shown';
import { setUpPressFeedback } from './shell/press';
import { setUpRail } from './shell/rail';
import { setUpRailDrawer } from './shell/rail-drawer';
import { addTokenToRequests } from './shell/request-token';
import { setUpRowHold } from './shell/row-hold';
import { applyScale, rebaseScale, setUpScale } from './shell/scale';
import { setUpSettingsFrame } from './shell/settings-frame';
import { setUpSliderTicks } from './shell/slider-ticks';
import { createState, readScale, state } from './shell/state';
import { guardStorage } from './shell/storage-guard';
import { showToast } from './shell/toasts';
import { setUpViews } from './shell/views';
import { applyWelcomeResult, awaitWelcomeResult } from './shell/welcome-result';
import { keepWindowUnscrolled, setUpWindowButtons } from './shell/window';
import { I18N, Tm } from './shell/words';

// The profile layer comes first: from here on every key means the open profile's.
installProfiles();
guardStorage();
addTokenToRequests();
reportUncaughtErrors();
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

  createState();
  followSearchPlatform(() => state.platform);

  // The one wait. Everything after it runs in one go, so that no feature sees a half-wired page.
  await findServer();
  I18N.connect(apiBase());
  findElements();

  on('plovik:storage-full', () => {
    showToast(Tm('Storage is full: some changes could not be saved'), 'error');
  });

  setUpPlayer();
  setUpWindowButtons();
  setUpUniverseTabs('music', showToast);
  setUpViews();
  setUpDrawer();
  setUpRailDrawer();
  setUpPressFeedback();
  setUpRowHold();
  setUpKeys();
  setUpSettingsFrame();
  setUpScale();
  setUpSliderTicks();
  nameControls();
  setUpCompactLayout();
  setUpRail();

  applyWelcomeResult();
  restoreQueueState();

  window.PlovikCore = createCore();
  window.SelvoMusicCommand = handleMediaCommand;
  window.SelvoMusicSearch = searchMusic;
  searchFromAddress();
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
