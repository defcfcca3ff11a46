/** Runs in the music page's head, ahead of its first element. */

import { coverWhileBooting } from './shell/start/boot-cover';
import { refuseDrops } from './shell/start/drops';
import { loadFontSheet, watchImages } from './shell/start/image-fallbacks';

refuseDrops();
watchImages();
coverWhileBooting();
document.addEventListener('DOMContentLoaded', loadFontSheet);
