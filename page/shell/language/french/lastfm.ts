/** Last.fm. */
export const lastfm = {
  'Last.fm scrobbling': 'Scrobbling Last.fm',
  'Connected account': 'Compte connecté',
  'Songs you listen to in this profile show up on your Last.fm page. SELVO keeps the login on this device only.':
    'Les titres que tu écoutes dans ce profil apparaissent sur ta page Last.fm. SELVO ne garde ta connexion que sur cet appareil.',
  'Connect in the browser': 'Se connecter dans le navigateur',
  'or sign in here': 'ou connecte-toi ici',
  'Last.fm username': 'Nom d’utilisateur Last.fm',
  'Last.fm password': 'Mot de passe Last.fm',
  'Your own API key (optional)': 'Ta propre clé d’API (facultatif)',
  'API key': 'Clé d’API',
  'Shared secret': 'Secret partagé',
  'Not connected': 'Non connecté',
  'Scrobbling as {0}': 'Scrobbling en tant que {0}',
  'Paused ({0})': 'En pause ({0})',
  Account: 'Compte',
  'Opening Last.fm…': 'Ouverture de Last.fm…',
  "Couldn't start the sign-in": 'Impossible de lancer la connexion',
  'Allow SELVO on the Last.fm page, then come back here':
    'Autorise SELVO sur la page de Last.fm, puis reviens ici',
  'The sign-in took too long. Try again.': 'La connexion a pris trop de temps. Réessaie.',
  'The sign-in expired. Try again.': 'La connexion a expiré. Réessaie.',
  'The sign-in expired. Start again.': 'La connexion a expiré. Recommence.',
  'Enter your Last.fm username and password': 'Saisis ton nom d’utilisateur et ton mot de passe Last.fm',
  'Signing in…': 'Connexion…',
  "Couldn't sign in": 'Connexion impossible',
  'Connected to Last.fm as @{0}': 'Connecté à Last.fm en tant que @{0}',
  'Logged out': 'Déconnecté',
  'Now playing: {0} — {1}': 'En cours : {0} — {1}',
  'Scrobbled: {0} — {1}': 'Scrobblé : {0} — {1}',
  'Last.fm signed SELVO out. Connect again in Settings.':
    'Last.fm a déconnecté SELVO. Reconnecte-toi dans les Réglages.',
  'Last.fm signed Selvo Music out. Connect again.': 'Last.fm a déconnecté SELVO. Reconnecte-toi.',
  "Can't reach Last.fm": 'Impossible de joindre Last.fm',
  'This copy of SELVO has no Last.fm API key. Enter one under "Your own API key".':
    'Cette copie de SELVO n’a pas de clé d’API Last.fm. Saisis-en une dans « Ta propre clé d’API ».',
  'Last.fm sent an answer Selvo Music could not read':
    'Last.fm a envoyé une réponse que SELVO n’a pas pu lire',
  'Last.fm did not answer in time': 'Last.fm n’a pas répondu à temps',
  'Last.fm refused the request': 'Last.fm a refusé la requête',
  'Last.fm request failed': 'La requête à Last.fm a échoué',
  'Last.fm sent an unusable session': 'Last.fm a envoyé une session inutilisable',
  'The saved Last.fm login could not be read. Please connect again.':
    'Impossible de lire la connexion Last.fm enregistrée. Reconnecte-toi.',
  'The Last.fm login could not be saved securely; connect again after restarting Selvo Music.':
    'La connexion Last.fm n’a pas pu être gardée en sécurité : reconnecte-toi après avoir redémarré SELVO.',
  'Connected until Selvo Music closes: this system has no secure place to keep the login.':
    'Connecté jusqu’à la fermeture de SELVO : ce système n’a pas d’endroit sûr où garder la connexion.',
  'Wrong Last.fm username or password': 'Nom d’utilisateur ou mot de passe Last.fm incorrect',
  'An API key and its shared secret are 32 letters and digits each':
    'Une clé d’API et son secret partagé comptent chacun 32 lettres et chiffres',
};
