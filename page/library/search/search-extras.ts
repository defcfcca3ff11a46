/** What a search finds besides songs: the artist who was meant, and albums. */

import { normalizeImportText } from '../../../shared/songs/import-text';
import type { Track } from '../../../shared/track';
import { apiBase } from '../../shell/api';
import { cardThumb } from '../../shell/covers/cover-sizes';
import { byId } from '../../shell/elements';
import { actAsButton } from '../../shell/widgets/act-as-button';
import { make } from '../../shell/widgets/make';
import { showName } from '../../shell/widgets/show-name';
import { I18N } from '../../shell/words';
import { homeCard } from '../home/home-card';
import { bindHorizontalWheel, updateRowFade } from '../home/sideways-rows';
import { type Album, openAlbum, openArtistProfile } from './pages-to-open';

interface ArtistAnswer {
  success?: boolean;
  artist?: { name?: string; avatar?: string };
}

interface AlbumsAnswer {
  success?: boolean;
  albums?: Album[];
}

/** The artist must be among the best songs: any text finds some artist. */
const BEST_SONGS = 5;

export function emptySearchExtras(): void {
  for (const id of ['search-artist-card', 'search-albums']) {
    byId(id)?.replaceChildren();
    byId(id)?.classList.add('hidden');
  }
}

export async function fetchArtistCardForSearch(
  query: string,
  songs: readonly Track[],
  isLatest: () => boolean,
): Promise<void> {
  const open = openArtistProfile;
  if (!open) return;
  const answer = await ask<ArtistAnswer>('/api/artist', { name: query });
  const { name = '', avatar } = answer?.artist ?? {};
  const wanted = normalizeImportText(name);
  const isMeant = songs
    .slice(0, BEST_SONGS)
    .some(({ artist }) => normalizeImportText(artist).includes(wanted));
  if (!isLatest() || !answer?.success || !wanted || !isMeant) return;

  const title = make('span', 'search-artist-name');
  const kind = make('span', 'search-artist-kind');
  showName(title, name);
  I18N.text(kind, 'Artist');
  const cover = avatar || songs[0]?.thumbnail;
  const card = fill(
    'search-artist-card',
    ...(cover ? [picture(cover, 'hide')] : []),
    make('div', 'search-artist-text', title, kind),
  );
  if (card) actAsButton(card, () => open(name));
}

export async function fetchAlbumsForSearch(query: string, isLatest: () => boolean): Promise<void> {
  const open = openAlbum;
  if (!open) return;
  const answer = await ask<AlbumsAnswer>('/api/albums/search', { q: query });
  const albums = answer?.success && Array.isArray(answer.albums) ? answer.albums : [];
  if (!isLatest() || !albums.length) return;

  const cards = albums.map((album) => {
    const { title, artist, year, cover } = album;
    const sub = [artist, year].filter(Boolean).join(' · ');
    return homeCard({
      cover: picture(cardThumb(cover), 'grey'),
      title,
      sub,
      onClick: () => open(album),
    });
  });
  const heading = make('h2');
  I18N.text(heading, 'Albums');
  const row = make('div', 'search-albums-row', ...cards);
  fill('search-albums', heading, row);
  bindHorizontalWheel(row);
  requestAnimationFrame(() => updateRowFade(row));
}

/** Nothing where the route fails: the songs are what was searched for. */
async function ask<Answer>(path: string, query: Record<string, string>): Promise<Answer | null> {
  const response = await fetch(`${apiBase()}${path}?${new URLSearchParams(query)}`).catch(() => null);
  return response?.ok ? response.json().catch(() => null) : null;
}

function picture(address: string, onError: string): HTMLImageElement {
  const image = new Image();
  image.alt = '';
  image.loading = 'lazy';
  image.dataset.onerror = onError;
  image.src = address;
  return image;
}

function fill(id: string, ...content: Node[]): HTMLElement | null {
  const place = byId(id);
  place?.replaceChildren(...content);
  place?.classList.remove('hidden');
  return place;
}
