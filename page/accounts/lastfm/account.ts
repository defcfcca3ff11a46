/** What the page knows of the open profile's Last.fm login, and how the card and its dialog show it. */

import { byId } from '../../shell/elements';
import { PlovikProfiles } from '../../shell/storage/profiles';
import { get, set } from '../../shell/storage/settings';
import { I18N, T, Tf, translateIfKnown } from '../../shell/words';
import { ask } from './ask';

interface LastfmAccountView {
  connected: boolean;
  username: string;
  /** Shown on the card while not connected. */
  error: string;
}

const NOBODY: LastfmAccountView = { connected: false, username: '', error: '' };

let view = NOBODY;

export function isScrobbling(): boolean {
  return view.connected && get('lastfm');
}

export function setScrobbling(on: boolean): void {
  set('lastfm', on);
  drawAccount();
}

export function showConnected(username: string): void {
  view = { connected: true, username, error: '' };
  setScrobbling(true);
}

export function showDisconnected(error = ''): void {
  view = { ...NOBODY, error };
  drawAccount();
}

export async function refresh(): Promise<void> {
  const answer = await ask('POST /api/lastfm/status', {
    profiles: PlovikProfiles.list().map(({ id }) => id),
  });
  if (answer.success) view = answer;
  drawAccount();
}

export function drawAccount(): void {
  const { connected, username, error } = view;
  const name = `@${username || 'you'}`;
  const isOn = isScrobbling();
  if (!connected) showOnCard(translateIfKnown(error) || T('Not connected'));
  else showOnCard(isOn ? Tf('Scrobbling as {0}', [name]) : Tf('Paused ({0})', [name]));

  const toggle = byId('btn-lastfm-toggle');
  toggle?.classList.toggle('active', isOn);
  toggle?.toggleAttribute('disabled', !connected);
  I18N.text(byId('btn-lastfm-open-modal'), connected ? 'Account' : 'Connect');
  byId('lastfm-modal-connected-box')?.classList.toggle('hidden', !connected);
  byId('lastfm-modal-auth-box')?.classList.toggle('hidden', connected);
  byId('lastfm-modal-user')?.replaceChildren(name);
}

export function showOnCard(line: string): void {
  byId('lastfm-status-label')?.replaceChildren(line);
}
