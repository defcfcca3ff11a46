/** The component that plays HLS streams. Large and seldom needed: loaded with the first such stream. */

import type Hls from 'hls.js';
import { addScript } from '../../shell/start/add-script';

declare global {
  interface Window {
    Hls?: typeof Hls;
  }
}

let loading: Promise<void> | null = null;

/** None where it can't be had, or where this system can't run it. */
export async function loadHls(): Promise<typeof Hls | null> {
  if (!window.Hls) {
    loading ??= addScript('hls.js').finally(() => {
      loading = null;
    });
    await loading;
  }
  return window.Hls?.isSupported() ? window.Hls : null;
}
