import type { Service } from '../web';
import { adLists, adNetwork } from './anime/ads';
import { animePlayer, animeSite } from './anime/site';
import { appleFeed, appleMusic } from './apple';
import { broker } from './broker';
import { deezer } from './deezer';
import { fonts } from './fonts';
import { googleAccounts } from './google';
import { itunes } from './itunes';
import { lastfm, lastfmSite } from './lastfm';
import { genius, lrclib, netease } from './lyrics';
import { maker } from './maker';
import { pictures } from './pictures';
import { releases } from './releases';
import { soundcloud, soundcloudApi, soundcloudMedia } from './soundcloud';
import { spotify, spotifyAccounts, spotifyApi, spotifyPartner } from './spotify';
import { translation } from './translation';
import { wikipedia } from './wikipedia';
import { yandex } from './yandex';
import { youtube, youtubeConsent } from './youtube';
import { youtubeMedia } from './youtube-media';
import { youtubeMusic } from './youtube-music';

/** Everything outside. A host that no service has does not exist. */
export const services: Service[] = [
  youtube,
  youtubeConsent,
  youtubeMedia,
  youtubeMusic,
  soundcloud,
  soundcloudApi,
  soundcloudMedia,
  itunes,
  pictures,
  fonts,
  releases,
  broker,
  deezer,
  appleFeed,
  appleMusic,
  lastfm,
  lastfmSite,
  lrclib,
  genius,
  netease,
  translation,
  wikipedia,
  spotify,
  spotifyPartner,
  spotifyAccounts,
  spotifyApi,
  yandex,
  googleAccounts,
  maker,
  animeSite,
  animePlayer,
  adNetwork,
  adLists,
];
