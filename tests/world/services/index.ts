import type { Service } from '../web';
import { itunes } from './itunes';
import { pictures } from './pictures';
import { releases } from './releases';
import { soundcloud, soundcloudApi, soundcloudMedia } from './soundcloud';
import { youtube } from './youtube';
import { youtubeMedia } from './youtube-media';
import { youtubeMusic } from './youtube-music';

/** Everything outside. A host that no service has does not exist. */
export const services: Service[] = [
  youtube,
  youtubeMedia,
  youtubeMusic,
  soundcloud,
  soundcloudApi,
  soundcloudMedia,
  itunes,
  pictures,
  releases,
];
