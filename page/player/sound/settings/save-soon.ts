/** Sliders change many times a second: what they set is written once they rest, or when the page goes. */

const REST_MS = 300;

export function saveSoon(write: () => void): () => void {
  let timer = 0;
  const writeNow = () => {
    clearTimeout(timer);
    window.removeEventListener('beforeunload', writeNow);
    write();
  };
  return () => {
    clearTimeout(timer);
    timer = window.setTimeout(writeNow, REST_MS);
    // Not "pagehide": a browser that is about to end may not wait for it.
    window.addEventListener('beforeunload', writeNow);
  };
}
