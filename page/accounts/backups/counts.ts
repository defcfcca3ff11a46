import { Tn, type TranslatableMessage } from '../../shell/words';

export function playlistCount(count: number): TranslatableMessage {
  return Tn(count, '1 playlist', '{0} playlists');
}

export function favoriteCount(count: number): TranslatableMessage {
  return Tn(count, '1 favorite', '{0} favorites');
}
