/**
 * Where songs are searched, each by its own name. A new one also gets its search in `server/catalogue/search.ts`, which
 * doesn't compile without it, and its button in `pages/music/search-bar.html`.
 */
export const SOURCES = {
  youtube: 'YouTube',
  ytmusic: 'YouTube Music',
  soundcloud: 'SoundCloud',
};

export type SearchPlatform = keyof typeof SOURCES;
export type Platform = SearchPlatform | 'local';

export const SEARCH_PLATFORMS = Object.keys(SOURCES) as SearchPlatform[];

export function isSearchPlatform(value: unknown): value is SearchPlatform {
  return SEARCH_PLATFORMS.some((platform) => platform === value);
}

export function isPlatform(value: unknown): value is Platform {
  return value === 'local' || isSearchPlatform(value);
}
