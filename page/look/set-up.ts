/** Wires the look, once the page's elements are known. */

import { setUpColourSettings } from './colour-settings';
import { setUpCoverBackground } from './cover-background';
import { setUpCoverRing } from './cover-ring';
import { setUpEffectSwitches } from './effect-switches';
import { setUpFont } from './font';
import { setUpGlass } from './glass';
import { setUpLayoutSettings } from './layout-settings';
import { setUpOpacity } from './opacity';
import { setUpPageEffects } from './page-effects';
import { setUpPageSwitches } from './page-switches';
import { setUpSliders } from './sliders';
import { setUpTheme, updateThemeFromState } from './theme';

export function setUpLook(): void {
  setUpSliders();
  setUpTheme();
  setUpColourSettings();
  setUpOpacity();
  setUpFont();
  setUpLayoutSettings();

  setUpCoverBackground(updateThemeFromState);
  setUpPageEffects();
  setUpGlass();
  setUpEffectSwitches();
  setUpPageSwitches();
  setUpCoverRing();
}
