export const ANIME_HOST = 'animes.example';
export const ANIME_URL = `https://${ANIME_HOST}`;
/** Where the site's trailers play, in a frame. */
export const PLAYER_HOST = 'lecteur.example';
/** The filter list knows this one. */
export const AD_HOST = 'ads.example';
/** No list knows this one: pop-ups and redirects lead here. */
export const CASINO_HOST = 'casino.example';

export const SERIES = [
  { id: 1, slug: 'paper-birds', title: 'Oiseaux de papier', genres: ['Aventure', 'Fantastique'] },
  { id: 2, slug: 'night-bus', title: 'Le Bus de nuit', genres: ['Mystère'] },
  { id: 3, slug: 'far-island', title: 'L’Île lointaine', genres: ['Aventure'] },
  { id: 4, slug: 'orbit', title: 'Orbite basse', genres: ['Science-fiction'] },
  { id: 5, slug: 'kitchen', title: 'La Cuisine de Momo', genres: ['Comédie'] },
];
