/** Runs in the music page's head, ahead of its first element. */

import { checkDirectStart } from '../universes/start-choice';
import { coverWhileBooting } from './shell/start/boot-cover';
import { refuseDrops } from './shell/start/drops';
import { loadFontSheet, watchImages } from './shell/start/image-fallbacks';

checkDirectStart();
refuseDrops();
watchImages();
coverWhileBooting();
document.addEventListener('DOMContentLoaded', loadFontSheet);
