/** Playlist files and backups. */
export const backups = {
  Backups: 'Sauvegardes',
  'Export all playlists': 'Exporter toutes les playlists',
  'Every playlist in one JSON file, readable by SELVO':
    'Toutes tes playlists dans un fichier JSON, lisible par SELVO',
  'Import playlists': 'Importer des playlists',
  'From a JSON file exported by SELVO': 'Depuis un fichier JSON exporté par SELVO',
  'Back up this profile': 'Sauvegarder ce profil',
  'Playlists, favorites, history, Encore and settings in one file':
    'Playlists, favoris, historique, Encore et réglages dans un seul fichier',
  '{0}: playlists, favorites, history, Encore and settings in one file':
    '{0} : playlists, favoris, historique, Encore et réglages dans un seul fichier',
  'Restore a backup': 'Restaurer une sauvegarde',
  "Replaces this profile's playlists, favorites, history and settings. Also reads account files (.vnacc)":
    'Remplace les playlists, les favoris, l’historique et les réglages de ce profil. Lit aussi les fichiers de compte (.vnacc)',
  'Export as JSON file': 'Exporter au format JSON',
  'Import from a JSON file': 'Importer depuis un fichier JSON',
  'No playlists to export': 'Aucune playlist à exporter',
  'Exported "{0}"': 'Playlist « {0} » exportée',
  'Exported {0} playlists': '{0} playlists exportées',
  "Couldn't export": 'Impossible d’exporter',
  "Couldn't save the file": 'Impossible d’enregistrer le fichier',
  "Couldn't write the file there": 'Impossible d’écrire le fichier à cet endroit',
  'Nothing to save': 'Rien à enregistrer',
  '{0} is too big': '{0} est trop volumineux',
  'No playlists with songs in that file': 'Ce fichier ne contient aucune playlist avec des titres',
  'Finding {0} song on {1}…': 'Recherche de {0} titre sur {1}…',
  'Finding {0} songs on {1}…': 'Recherche de {0} titres sur {1}…',
  "Search isn't answering; songs without a link were left out":
    'La recherche ne répond pas ; les titres sans lien ont été laissés de côté',
  'None of those songs could be found': 'Aucun de ces titres n’a été trouvé',
  'Imported {0} ({1})': 'Import terminé : {0} ({1})',
  'Imported {0} ({1}), {2} not found': 'Import terminé : {0} ({1}), {2} sans résultat',
  '0 favorites': '0 favori',
  '1 favorite': '1 favori',
  '{0} favorites': '{0} favoris',
  'Backup saved': 'Sauvegarde enregistrée',
  "Couldn't save the backup": 'Impossible d’enregistrer la sauvegarde',
  'That file is too big': 'Ce fichier est trop volumineux',
  "That file isn't a SELVO backup": 'Ce fichier n’est pas une sauvegarde SELVO',
  "That file isn't a SELVO backup or an account file":
    'Ce fichier n’est ni une sauvegarde SELVO ni un fichier de compte',
  'That backup is too big to restore': 'Cette sauvegarde est trop volumineuse pour être restaurée',
  "This device can't open account files": 'Cet appareil ne peut pas ouvrir les fichiers de compte',
  "That file isn't an account file": 'Ce fichier n’est pas un fichier de compte',
  'That account file is damaged': 'Ce fichier de compte est endommagé',
  'That account file is too big': 'Ce fichier de compte est trop volumineux',
  "Couldn't read that file": 'Impossible de lire ce fichier',
  'That backup has nothing SELVO can restore': 'Cette sauvegarde ne contient rien que SELVO puisse restaurer',
  'Restore {0} ({1}, {2}) into the profile "{3}"?': 'Restaurer {0} ({1}, {2}) dans le profil « {3} » ?',
  'this account file': 'ce fichier de compte',
  'the backup of "{0}"': 'la sauvegarde de « {0} »',
  'this backup': 'cette sauvegarde',
  "Its playlists, favorites, history and settings are replaced by the backup's.":
    'Ses playlists, ses favoris, son historique et ses réglages seront remplacés par ceux de la sauvegarde.',
  'Devices this profile syncs with get the restored ones too.':
    'Les appareils synchronisés avec ce profil les recevront aussi.',
  'SELVO restarts afterwards.': 'SELVO redémarrera ensuite.',
  Restore: 'Restaurer',
  'Backup restored. Restarting…': 'Sauvegarde restaurée. Redémarrage…',
  "The storage is full: part of the backup couldn't be restored":
    'Le stockage est plein : une partie de la sauvegarde n’a pas pu être restaurée',
};
