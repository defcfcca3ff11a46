/** What the VIP window says of each refusal. French in every language. */

export interface Refusal {
  title: string;
  text: string;
  perk: string;
}

const DEFAULT: Refusal = {
  title: 'Avantage VIP',
  text: 'Cette fonction fait partie des avantages VIP.',
  perk: 'Le VIP s’obtient sur le Discord de Selvo.',
};

const TEXTS: Record<string, Refusal> = {
  'music.download': {
    title: 'Téléchargement réservé aux VIP',
    text: 'Télécharger des titres pour les garder sur l’appareil fait partie des avantages VIP. L’écoute en ligne reste libre.',
    perk: 'Avec le VIP, ta musique t’accompagne sans connexion.',
  },
  'music.import': {
    title: 'Import de fichiers réservé aux VIP',
    text: 'Ajouter tes propres fichiers audio à Selvo Music fait partie des avantages VIP.',
    perk: 'Avec le VIP, tes fichiers rejoignent ta bibliothèque, avec leurs pochettes.',
  },
  musicPlaylists: {
    title: 'Limite de playlists atteinte',
    text: 'Un compte gratuit peut créer {limit} playlists. Tes playlists existantes restent là.',
    perk: 'Avec le VIP, crée autant de playlists que tu veux.',
  },
  profiles: {
    title: 'Limite de profils atteinte',
    text: 'Un compte gratuit peut avoir {limit} profils.',
    perk: 'Avec le VIP, plus de profils : un pour chaque personne de la maison.',
  },
  'theme.custom': {
    title: 'Couleurs réservées aux VIP',
    text: 'Le compte gratuit garde les couleurs de base de Selvo (Violet, Sobre ou Blanc). Ta couleur reste enregistrée : elle revient avec le VIP.',
    perk: 'Avec le VIP, choisis ta couleur, tes ambiances et ton style.',
  },
  'local.web': {
    title: 'Fichiers audio dans le navigateur',
    text: 'Les fichiers de cette catégorie sont gardés sur cet appareil, dans le stockage de ce navigateur. Les titres téléchargés restent soumis aux droits VIP.',
    perk: 'Avec le VIP, garde tes morceaux dans la bibliothèque de cet appareil.',
  },
  'local.pc': {
    title: 'Inutile sur ordinateur',
    text: 'Sur PC, la musique continue déjà en arrière-plan.',
    perk: 'Cette catégorie sert aux iPhone et aux Samsung qui veulent écouter écran éteint sans installer l’application. Elle demande le VIP.',
  },
  'android.icon': {
    title: 'Icône réservée aux VIP',
    text: 'Changer l’icône de l’application fait partie des avantages VIP.',
    perk: 'Avec le VIP, choisis l’icône de SELVO sur ton écran d’accueil.',
  },
};

export function refusalOf(reason: string, limit: number | null): Refusal {
  const refusal = (Object.hasOwn(TEXTS, reason) && TEXTS[reason]) || DEFAULT;
  return { ...refusal, text: refusal.text.replace('{limit}', String(limit ?? '')) };
}
