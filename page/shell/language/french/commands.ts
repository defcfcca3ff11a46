/** The palette and the keys. */
export const commands = {
  'Open favorites': 'Ouvrir les favoris',
  'Open local library': 'Ouvrir mes fichiers',
  'Open queue': 'Ouvrir la file d’attente',
  'Open history': 'Ouvrir l’historique',
  'Open discover': 'Ouvrir la page Découvrir',
  'Open settings': 'Ouvrir les réglages',
  'Audio settings': 'Réglages du son',
  'Turn on': 'Activer',
  Results: 'Résultats',
  "Couldn't open the search": 'Impossible d’ouvrir la recherche',
};
