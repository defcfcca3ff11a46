/** Wires the page's frame, once its elements are known. */

import { setUpUniverseTabs } from '../../universes/tabs';
import { nameControls } from './accessible-names';
import { setUpCompactLayout } from './compact';
import { setUpDrawer } from './drawer';
import { on } from './events';
import { setUpKeys } from './keys';
import { setUpPressFeedback } from './press';
import { setUpRail } from './rail';
import { setUpRailDrawer } from './rail-drawer';
import { setUpRowHold } from './row-hold';
import { setUpScale } from './scale';
import { setUpSettingsFrame } from './settings-frame';
import { setUpSliderTicks } from './slider-ticks';
import { setUpSlowPhone } from './slow-phone';
import { showToast } from './toasts';
import { setUpViews } from './views';
import { setUpWindowButtons } from './window';
import { Tm } from './words';

export function setUpShell(): void {
  on('plovik:storage-full', () => {
    showToast(Tm('Storage is full: some changes could not be saved'), 'error');
  });

  setUpWindowButtons();
  setUpUniverseTabs('music', showToast);
  setUpViews();
  setUpDrawer();
  setUpRailDrawer();
  setUpCompactLayout();
  setUpRail();

  setUpSettingsFrame();
  setUpScale();
  setUpSliderTicks();
  setUpSlowPhone();

  setUpKeys();
  setUpPressFeedback();
  setUpRowHold();
  nameControls();
}
