/** Step 5: a Spotify playlist to begin with. */

import { isRecord } from '../../page/shell/base';
import { byId } from '../../page/shell/elements';
import type { WelcomeDetail } from '../../shared/bridge/channels';

type Playlist = NonNullable<WelcomeDetail['spotify']>;

export interface PlaylistStep {
  /** The playlist found last. */
  found: () => Playlist | null;
  /** Looks up a link that was typed but never looked up. */
  lookUpLeftOver: () => Promise<void>;
}

export function isPlaylistLink(text: string): boolean {
  return (
    /open\.spotify\.com\/(intl-[a-z]+\/)?playlist\/[a-z0-9]+/i.test(text) ||
    /^spotify:playlist:[a-z0-9]+$/i.test(text)
  );
}

export function setUpPlaylistStep(): PlaylistStep {
  const field = byId('wiz-spotify-url', 'input');
  const button = byId('btn-wiz-import', 'button');
  const say = (text: string) => byId('wiz-import-status')?.replaceChildren(text);
  const typed = () => field?.value.trim() ?? '';
  let pending: Playlist | null = null;

  const lookUp = async () => {
    const url = typed();
    pending = null;
    if (!url || !isPlaylistLink(url)) {
      say(url && 'Ce n’est pas un lien de playlist Spotify');
      return;
    }
    if (button) button.disabled = true;
    say('Recherche de la playlist…');
    const answer = await fetchPlaylist(url);
    if (button) button.disabled = false;
    if (typeof answer === 'string') {
      say(answer);
      return;
    }
    pending = answer;
    say(`${answer.tracks.length} titres trouvés dans « ${answer.name} ». Ils seront ajoutés à la fin.`);
  };
  button?.addEventListener('click', () => void lookUp());
  field?.addEventListener('keydown', (event) => {
    if (event.key === 'Enter') void lookUp();
  });
  return {
    found: () => pending,
    lookUpLeftOver: async () => {
      if (!pending && isPlaylistLink(typed())) await lookUp();
    },
  };
}

/** The playlist, or why there is none. */
async function fetchPlaylist(url: string): Promise<Playlist | string> {
  const port = await window.hostAPI?.getServerPort().catch(() => null);
  if (!port) return 'Selvo Music server is not available here';
  let answer: unknown;
  try {
    const address = `http://127.0.0.1:${port}/api/spotify-import?url=${encodeURIComponent(url)}`;
    const headers = { 'X-Plovik-Token': window.hostAPI?.serverToken ?? '' };
    answer = await (await fetch(address, { headers })).json();
  } catch {
    return 'Could not reach the Selvo Music server';
  }
  if (!isRecord(answer) || !answer.success || !Array.isArray(answer.tracks) || !answer.tracks.length) {
    return String((isRecord(answer) && answer.error) || 'Aucun titre dans cette playlist');
  }
  return { url, name: String(answer.name ?? ''), tracks: answer.tracks };
}
