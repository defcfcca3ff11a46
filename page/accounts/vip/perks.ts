import { FREE } from './allowance';

/** On the film website. */
const VIP_PROFILES = 5;

/** By universe: what the VIP adds, and what the free account has. */
export const PERKS: Record<string, [adds: string, free: string | number][]> = {
  'Selvo Film': [
    ['Films et épisodes sans publicité', '5 publicités par film ou épisode'],
    ['Télécharger les films et les séries, quand la source le permet', 'Non'],
    ['Les chaînes en continu (la séance du jeudi reste ouverte à tous)', 'Non'],
    ['Listes de films illimitées', `${FREE.filmLists} en plus de « Ma liste »`],
    [
      'Regarder ensemble : jusqu’à 8 personnes, sans limite par jour',
      `${FREE.partyMembers} personnes, ${FREE.partyFilmsPerDay} film par jour`,
    ],
  ],
  'Selvo Music': [
    ['Télécharger des titres pour l’écoute hors ligne', 'Non'],
    ['Importer tes propres fichiers audio', 'Non'],
    ['Playlists illimitées', FREE.musicPlaylists],
  ],
  Culture: [['Listes illimitées (notes et critiques restent libres pour tous)', FREE.cultureLists]],
  Personnalisation: [
    ['Toutes les couleurs, ambiances et styles', 'Couleurs de base'],
    ['Icône de l’application au choix (Android, PC)', 'Icône de base'],
  ],
  Profils: [[`Plus de profils (Film : jusqu’à ${VIP_PROFILES})`, FREE.profiles]],
};
