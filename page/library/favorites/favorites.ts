/** The listener's favourite songs: one copy of each, newest first unless they were dragged into another order. */

import type { Track } from '../../../shared/track';
import { byId } from '../../shell/elements';
import { emit } from '../../shell/events';
import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { saveList, tellStorageFull } from '../../shell/storage/stored-lists';
import { dedupeFavoriteTracks, SongIndex } from './same-song';

interface Index {
  of: readonly Track[];
  length: number;
  songs: SongIndex<Track>;
}

/** Every heart on screen asks whether its song is one of thousands. */
let index: Index | null = null;

function currentIndex(): SongIndex<Track> {
  const { favorites } = state;
  // Imports append to the list itself.
  if (index?.of !== favorites || index.length !== favorites.length) keepIndex(new SongIndex(favorites));
  return index?.songs ?? new SongIndex();
}

function keepIndex(songs: SongIndex<Track>): void {
  index = { of: state.favorites, length: state.favorites.length, songs };
}

function sameFavorites(track: Track): Track[] {
  return currentIndex().same(track);
}

export function isFavorite(track: Track | null | undefined): boolean {
  return track ? sameFavorites(track).length > 0 : false;
}

/** Taking a song out takes out every copy of it. */
export function toggleFavoriteTrack(track: Track | null | undefined): void {
  if (!track) return;
  const before = state.favorites;
  const songs = currentIndex();
  const copies = new Set(songs.same(track));
  if (copies.size) {
    state.favorites = state.favorites.filter((favorite) => !copies.has(favorite));
    for (const copy of copies) songs.remove(copy);
  } else {
    const favorite = stampAddedAt(track);
    state.favorites = [favorite, ...state.favorites];
    songs.add(favorite);
  }
  keepIndex(songs);
  if (!saveFavorites()) {
    state.favorites = before;
    tellStorageFull();
  }
  showFavorites();
}

/** What lists keep when a song is added to them: a copy that knows since when, and nothing of other lists. */
export function stampAddedAt(track: QueuedTrack): Track {
  const { _auto, _radio, formerKey, ...song } = track;
  return { ...song, addedAt: Date.now() };
}

/** False where the storage had no room for them. */
export function saveFavorites(): boolean {
  return saveList('favorites');
}

/** For a list that another writer stored. Looking for its doubles files the songs, which needn't be done twice. */
export function showReloadedFavorites(): void {
  const songs = new SongIndex<Track>();
  state.favorites = dedupeFavoriteTracks(state.favorites, songs);
  keepIndex(songs);
  showFavorites();
}

/** Everything on the page that tells of the favourites. */
export function showFavorites(): void {
  updateFavoritesBadge();
  // Thousands of songs take a while to file: better now than when the first heart is drawn.
  requestIdleCallback(currentIndex);
  updateFavoriteIcon();
  emit('plovik:favorites');
}

/** Of the player bar and of the karaoke view. */
function hearts(): (HTMLElement | null)[] {
  return [byId('btn-toggle-fav'), byId('btn-tvk-fav')];
}

export function updateFavoriteIcon(): void {
  const isOn = isFavorite(state.currentTrack);
  for (const heart of hearts()) if (heart) fillHeart(heart, isOn);
  const inKaraoke = byId('btn-tvk-fav');
  inKaraoke?.classList.toggle('active', isOn);
  inKaraoke?.toggleAttribute('disabled', !state.currentTrack);
}

export function fillHeart(button: Element, isOn: boolean): void {
  button.classList.toggle('is-fav', isOn);
  button.setAttribute('aria-pressed', String(isOn));
  button.querySelector('use')?.setAttribute('href', isOn ? '#i-heart-on' : '#i-heart');
}

function updateFavoritesBadge(): void {
  showCount(byId('favorites-count'), state.favorites.length);
}

export function updateLocalBadge(): void {
  showCount(byId('local-count'), state.localTracks.length);
}

export function showCount(badge: HTMLElement | null, count: number): void {
  badge?.replaceChildren(String(count));
  badge?.classList.toggle('hidden', count === 0);
}

export function setUpFavorites(): void {
  for (const heart of hearts()) {
    heart?.addEventListener('click', () => toggleFavoriteTrack(state.currentTrack));
  }
}
