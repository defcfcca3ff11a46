/** Runs in the music page's head, ahead of its first element. */

import { coverWhileBooting } from './shell/boot-cover';
import { loadFontSheet, watchImages } from './shell/image-fallbacks';

watchImages();
coverWhileBooting();
document.addEventListener('DOMContentLoaded', loadFontSheet);
