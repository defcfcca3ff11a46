import type { HostApi } from '../host/bridge/channels';

declare global {
  interface Window {
    /** The bridge to the host; missing where the page is opened in a plain browser. */
    hostAPI?: HostApi;
  }
}
