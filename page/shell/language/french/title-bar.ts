/** The title bar's tools and the groups of Settings. */
export const titleBar = {
  News: 'Nouveautés',
  Community: 'Communauté',
  'Nothing new for now.': 'Rien de nouveau pour le moment.',
  "Can't load the news. Check your internet connection.":
    'Impossible de charger les nouveautés. Vérifie ta connexion Internet.',
  'Account and profiles': 'Compte et profils',
  Appearance: 'Apparence',
  Universes: 'Univers',
};
