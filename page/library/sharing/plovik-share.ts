/** Share links, written and read. Nothing in here needs a page: the web player opens them with the same code. */

import { SELVO_CONFIG } from '../../../shared/config';
import { decode, encode, payloadFrom } from './share-payload';
import { packTrack, unpackTrack } from './share-rows';
import { fillInfo, tidy } from './video-info';

const WEB = SELVO_CONFIG.WEB_PLAYER_URL;

export const PlovikShare = {
  WEB,
  appLink: (payload: string) => `plovik://playlist?p=${payload}`,
  /** What follows the "#" never reaches the web player's server. */
  webLink: (payload: string) => `${WEB}#p=${payload}`,
  encode,
  decode,
  payloadFrom,
  fillInfo,
  tidy,
  packTrack,
  unpackTrack,
};
