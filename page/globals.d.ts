import type { HostApi } from '../shared/bridge/host-api';
import type { PageFunctions } from '../shared/bridge/page-functions';
import type { SelvoAudience } from './accounts/audience/set-up';
import type { SelvoVip } from './accounts/vip/vip';
import type { PlayerInterface } from './commands/core';
import type { PlovikShare } from './library/sharing/plovik-share';
import type { SelvoPrivate } from './shell/private-session';
import type { PlovikProfiles } from './shell/storage/profiles';
import type { PhoneNative } from './update/phone/native';
import type { SelvoUpdate } from './update/set-up';

declare global {
  /** What other scripts than the music page's own find on the window. */
  interface Window extends Partial<PageFunctions> {
    /** The bridge to the host; missing where the page is opened in a plain browser. */
    hostAPI?: HostApi;
    /** The phone application around the page, where there is no host. */
    SelvoPhone?: PhoneNative;
    /** Searches for a new version and tells what is known about it. */
    SelvoUpdate?: typeof SelvoUpdate;
    /** Set where the page is opened only for its settings; the home loads nothing then. */
    SELVO_SETTINGS_ONLY?: 'film';
    /** The player, from "plovik:ready" on. */
    PlovikCore?: PlayerInterface;
    /** The host asks it whose film and anime sites to show. */
    PlovikProfiles?: typeof PlovikProfiles;
    /** Writes and reads share links. */
    PlovikShare?: typeof PlovikShare;
    /** The private session's switch, for scripts outside the music page's own. */
    SelvoPrivate?: typeof SelvoPrivate;
    /** What the account allows; missing without a server for accounts, and then everything is allowed. */
    SelvoVip?: typeof SelvoVip;
    /** The audience measure; the host hands it what the anime site reports. */
    SelvoAudience?: typeof SelvoAudience;
    /** Searches for what the film website's visitor wants to hear. */
    SelvoMusicSearch?: (query: unknown, source?: unknown) => void;
    /** Tries the next cover of an image whose picture failed; for the script in the page's head. */
    plovikArtNext?: (image: HTMLImageElement) => void;
  }
}
