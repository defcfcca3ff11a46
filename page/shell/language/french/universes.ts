/** The universes, Discord, the bell and Help. */
export const universes = {
  Anime: 'Animés',
  Reload: 'Actualiser',
  "Couldn't open the anime site.": 'Impossible d’ouvrir le site d’animés.',
  "Can't reach the anime site. Check your internet connection.":
    'Le site d’animés est injoignable. Vérifie ta connexion internet.',
};
