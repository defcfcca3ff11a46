/** What the buttons of a playlist's page do with all of its songs. */

import { setShuffle } from '../../player/queue/modes';
import { playList } from '../../player/start';
import { byId } from '../../shell/elements';
import { addFavorites } from '../../shell/favorites/favorites';
import { T, Tf } from '../../shell/words';
import { sortTracksFor } from '../songs/sort-menus';
import { currentPlaylist } from './playlists';

const HIGHLIGHT_MS = 2500;

/** A search on the page narrows what is seen, not what plays. */
export function playOpenPlaylist(shuffle: boolean): void {
  const tracks = sortTracksFor('playlist', currentPlaylist()?.tracks ?? []);
  const start = shuffle ? Math.floor(Math.random() * tracks.length) : 0;
  if (!tracks.length) return;
  setShuffle(shuffle);
  void playList({ songs: tracks, from: start, as: 'playlist' });
}

/** The playlist's order ends up at the top of the favourites. Answers how many songs were new there. */
function addAllToFavorites(): number {
  return addFavorites(currentPlaylist()?.tracks.toReversed() ?? []) ?? 0;
}

export function setupFavAllPlaylist(): void {
  const button = byId('btn-fav-all-playlist');
  let timer = 0;
  const say = (words: string, isLit: boolean) => {
    for (const name of ['title', 'aria-label']) button?.setAttribute(name, words);
    button?.classList.toggle('active', isLit);
  };
  button?.addEventListener('click', () => {
    say(Tf('{0} added to favorites', [addAllToFavorites()]), true);
    clearTimeout(timer);
    timer = window.setTimeout(() => say(T('Add all to favorites'), false), HIGHLIGHT_MS);
  });
}
