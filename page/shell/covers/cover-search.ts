/**
 * A cover that the server has to look for can take as long as a slow store. The engine starts no sound beside a dozen
 * pictures that it waits for, so only a few are looked for at a time, and none for a row that is gone.
 */

const AT_ONCE = 3;

/** In the order in which they came. */
const waiting = new Map<HTMLImageElement, string>();
const asking = new Set<HTMLImageElement>();

export function showWhenFound(image: HTMLImageElement, address: string): void {
  waiting.set(image, address);
  for (const asked of asking) {
    if (asked.isConnected) continue;
    asked.removeAttribute('src');
    asking.delete(asked);
  }
  askNext();
}

function askNext(): void {
  for (const [image, address] of waiting) {
    if (asking.size >= AT_ONCE) return;
    waiting.delete(image);
    if (image.isConnected) ask(image, address);
  }
}

function ask(image: HTMLImageElement, address: string): void {
  asking.add(image);
  const answered = new AbortController();
  const end = () => {
    answered.abort();
    if (asking.delete(image)) askNext();
  };
  for (const event of ['load', 'error']) image.addEventListener(event, end, { signal: answered.signal });
  // Out of sight it would be put off, and hold up the others.
  image.loading = 'eager';
  image.src = address;
}
