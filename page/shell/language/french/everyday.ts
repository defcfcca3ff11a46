/** Words that every room uses. */
export const everyday = {
  Cancel: 'Annuler',
  Close: 'Fermer',
  Save: 'Enregistrer',
  Delete: 'Supprimer',
  Remove: 'Retirer',
  Rename: 'Renommer',
  Undo: 'Annuler',
  Done: 'Terminé',
  Back: 'Retour',
  'Try again': 'Réessayer',
  'Added to "{0}"': 'Ajouté à « {0} »',
  '1 song': '1 titre',
  '{0} songs': '{0} titres',
};
