import type { Page } from 'playwright-core';
import type { Track } from '../../shared/track';
import { catalogue, credit, type Song, type Upload } from '../world/catalogue';

export function trackOf({ id, title, by, seconds }: Upload): Track {
  const url = `https://www.youtube.com/watch?v=${id}`;
  return { id, title, artist: by.name, duration: seconds, thumbnail: '', url, platform: 'youtube' };
}

/** As the charts bring it: known by name, its address a search. */
export function chartSong(song: Song): Track {
  const { title, seconds: duration } = song;
  const artist = credit(song);
  const searchQuery = `${artist} ${title}`;
  const url = `https://www.youtube.com/results?search_query=${encodeURIComponent(searchQuery)}`;
  return {
    id: `dz_${duration}`,
    title,
    artist,
    duration,
    thumbnail: '',
    url,
    platform: 'youtube',
    searchQuery,
  };
}

/** Songs that play, no two of the same title. */
export function openSongs(): Track[] {
  const open = catalogue().videos.filter(({ kind, access }) => kind === 'song' && access === 'open');
  return [...new Map(open.map((video) => [video.title, trackOf(video)])).values()];
}

/** Puts songs among the favourites as another device would, and opens their page. */
export async function showAsFavorites(page: Page, songs: Track[]): Promise<void> {
  await page.evaluate((list) => {
    localStorage.setItem('varnoli_favorites', JSON.stringify(list));
    window.PlovikCore?.reloadFromStorage(['varnoli_favorites']);
  }, songs);
  await page.locator('#nav-favorites').click();
}
