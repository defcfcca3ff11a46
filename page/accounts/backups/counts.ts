import { Tm, type TranslatableMessage } from '../../shell/words';

export function playlistCount(count: number): TranslatableMessage {
  return count === 1 ? Tm('1 playlist') : Tm('{0} playlists', [count]);
}

export function favoriteCount(count: number): TranslatableMessage {
  return count === 1 ? Tm('1 favorite') : Tm('{0} favorites', [count]);
}
