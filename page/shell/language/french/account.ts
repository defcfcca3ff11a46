/** The account and VIP. */
export const account = {
  "Can't reach the SELVO server. Check your internet connection.":
    'Impossible de joindre le serveur SELVO. Vérifie ta connexion Internet.',
  'The SELVO server answered with an error ({0}). Try again later.':
    'Le serveur SELVO a répondu par une erreur ({0}). Réessaie plus tard.',
  'Choose a password of at least {0} characters.': 'Choisis un mot de passe d’au moins {0} caractères.',
  'The storage is full. Free some space, then sign in again.':
    'Le stockage est plein. Libère de la place, puis reconnecte-toi.',
  'Your sign-in has expired. Your library is still here.':
    'Ta connexion a expiré. Ta bibliothèque est toujours là.',
  "This device couldn't keep your sign-in. Your library is still here.":
    'Cet appareil n’a pas pu garder ta connexion. Ta bibliothèque est toujours là.',
  "This computer's keychain is locked. Unlock it, then restart SELVO.":
    'Le trousseau de cet ordinateur est verrouillé. Déverrouille-le, puis redémarre SELVO.',
  'SELVO account': 'Compte SELVO',
  'Sign out': 'Se déconnecter',
  'Signed in. If you sign out, your library stays on this device.':
    'Connexion active. Si tu te déconnectes, ta bibliothèque reste sur cet appareil.',
  'Signed in until SELVO quits: this system has no keychain to keep the sign-in safe.':
    'Connexion active jusqu’à la fermeture de SELVO : ce système n’a pas de trousseau pour la garder en sécurité.',
  'VIP account': 'Compte VIP',
  'Free account': 'Compte gratuit',
  'See VIP': 'Voir le VIP',
  'Signed-in devices': 'Appareils connectés',
  'This device': 'Cet appareil',
  'This device, {0}': 'Cet appareil, {0}',
  'I have an account': 'J’ai un compte',
  "I'm new here": 'Je n’en ai pas encore',
  'Create my account': 'Créer mon compte',
  "At least {0} characters. Remember it well: it can't be reset.":
    'Au moins {0} caractères. Retiens-le bien : il ne peut pas être réinitialisé.',
  'Enter your name and your password.': 'Saisis ton nom de compte et ton mot de passe.',
  'Account name': 'Nom de compte',
  Password: 'Mot de passe',
  Show: 'Afficher',
  Hide: 'Masquer',
  'Your favorites, playlists and colors follow you to every device where you sign in.':
    'Tes favoris, tes playlists et tes couleurs te suivent sur chaque appareil où tu te connectes.',

  // The server's refusals
  'Your sign-in has expired. Sign in again.': 'Ta connexion a expiré. Reconnecte-toi.',
  'A name has 3 to 32 letters or digits.': 'Un nom de compte comporte de 3 à 32 lettres ou chiffres.',
  'This password is too short.': 'Ce mot de passe est trop court.',
  'This name is already taken.': 'Ce nom est déjà pris.',
  'Too many attempts. Try again in a minute.': 'Trop de tentatives. Réessaie dans une minute.',
  'Wrong name or password.': 'Nom de compte ou mot de passe incorrect.',
};
