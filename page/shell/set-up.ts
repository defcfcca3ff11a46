/** Wires the page's frame, once its elements are known. */

import { setUpSlowPhone } from './device/slow-phone';
import { on } from './events';
import { setUpLanguageRow } from './language/language-row';
import { setUpCompactLayout } from './layout/compact';
import { setUpDrawer } from './layout/drawer';
import { setUpPressFeedback } from './layout/press';
import { setUpRail } from './layout/rail';
import { setUpRailDrawer } from './layout/rail-drawer';
import { setUpRowHold } from './layout/row-hold';
import { setUpViews } from './layout/views';
import { setUpWindowButtons } from './layout/window';
import { nameControls } from './settings/accessible-names';
import { setUpSettingsFrame } from './settings/settings-frame';
import { setUpSliderTicks } from './settings/slider-ticks';
import { runSteps } from './start/steps';
import { tellStorageFull } from './storage/stored-lists';

export function setUpShell(): void {
  on('plovik:storage-full', tellStorageFull);

  runSteps([
    setUpWindowButtons,
    setUpViews,
    setUpDrawer,
    setUpRailDrawer,
    setUpCompactLayout,
    setUpRail,

    setUpSettingsFrame,
    setUpLanguageRow,
    setUpSliderTicks,
    setUpSlowPhone,

    setUpPressFeedback,
    setUpRowHold,
    nameControls,
  ]);
}
