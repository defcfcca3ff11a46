/**
 * While the page is being built, reading its layout in the middle costs a full recomputation of the styles.
 * Whoever needs sizes asks `isBooting` and waits for the next frame instead.
 */

import { on } from '../events';

/** The page must never stay frozen, whatever became of its start. */
const LONGEST_BOOT_MS = 8000;

let booting = false;

export function isBooting(): boolean {
  return booting;
}

export function beginBoot(): void {
  booting = true;
  // A hidden page asks for no font; its first texts would have to wait for it.
  void document.fonts.load('1em "Instrument Sans"');
  const end = () => {
    // Hidden by its markup: under the boot cover, half a page would be laid out and drawn again and again.
    document.body.style.removeProperty('display');
    requestAnimationFrame(() => {
      booting = false;
      // What takes its place after the first layout doesn't glide there. Only the bars do: a change of the whole page
      // would be styled anew while its first covers come in.
      requestAnimationFrame(() => {
        for (const bar of document.querySelectorAll('.no-nav-transition'))
          bar.classList.remove('no-nav-transition');
      });
    });
  };
  on('plovik:ready', end, { once: true });
  setTimeout(end, LONGEST_BOOT_MS);
}
