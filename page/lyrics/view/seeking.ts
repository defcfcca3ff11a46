import { seekTo } from '../../player/stream/place';
import { getLineStartTime } from '../line-times';

/** A click on a timed line moves the music there. */
export function seekOnClick(line: HTMLElement, index: number): void {
  if (getLineStartTime(index) < 0) return;
  line.classList.add('timed');
  line.addEventListener('click', () => {
    // While the next song's lyrics are looked up, the old lines are still in the page.
    const start = getLineStartTime(index);
    if (start >= 0) seekTo(start);
  });
}
