/** The universes, Discord, the bell and Help. */
export const universes = {
  Anime: 'Animés',
  Home: 'Accueil',
  Music: 'Musique',
  Reload: 'Actualiser',
  "Couldn't open the anime site.": 'Impossible d’ouvrir le site d’animés.',
};
