/** The sound's rows on the Settings page: crossfade, and what happens to the sound settings. */

import { byId } from '../../../shell/elements';
import { follow, whenChanged } from '../../../shell/storage/settings';
import { I18N } from '../../../shell/words';
import { persistSoundSettings } from './stored';

export function setUpPlaybackRows(): void {
  const label = byId('val-crossfade');
  follow('crossfade', (seconds) => {
    if (seconds) label?.replaceChildren(`${seconds}s`);
    else I18N.text(label, 'Off');
  });
  whenChanged(['keepSound'], persistSoundSettings);
}
