import type { HostApi } from '../host/bridge/channels';

declare global {
  /** What other scripts than the music page's own find on the window. */
  interface Window {
    /** The bridge to the host; missing where the page is opened in a plain browser. */
    hostAPI?: HostApi;
    /** Tries the next cover of an image whose picture failed; for the script in the page's head. */
    plovikArtNext?: (image: HTMLImageElement) => void;
  }
}
