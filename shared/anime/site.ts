/** What SELVO knows of the anime site's insides. It goes with the site's address in shared/config.ts. */
export const ANIME_SITE = {
  /** Where the site stores each list. It keeps the continue-watching row twice. */
  lists: {
    watchlist: ['watchlist'],
    favorites: ['favorites'],
    watched: ['watched'],
    cont: ['continueWatching', 'history'],
  },
  progressKey: 'progress',
  /** Followed by a video's id. */
  positionPrefix: 'position_',

  /** Catches the series, the season and, where the address has it, the episode. */
  episodePath: /^\/catalogue\/([a-z0-9-]+)\/([a-z0-9-]+)(?:\/(\d+))?/,
  planningPath: /^\/planning\b/,
  seriesLinks: 'a[href^="/catalogue/"]',
  series: '.series-title',
  season: '.season-title',
  episodeTitle: '.episode-title',
  episodes: '.episodes a',
  language: '.languages .active',
  genres: '.genres a',
  studio: '.studio',
  /** Shown while the opening runs. */
  skipOpening: '.skip-opening',

  /** The site's own colour variables, and which of the listener's colours each one takes. */
  colours: {
    '--bg': 'background',
    '--panel': 'plate',
    '--text': 'ink',
    '--muted': 'faintInk',
    '--accent': 'accent',
    '--on-accent': 'onAccent',
  },
} as const;
