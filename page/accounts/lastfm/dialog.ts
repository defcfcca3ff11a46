/** The Last.fm dialog: signing in through the browser or with a password, and logging out. */

import { LASTFM_APPROVAL_PAGE, type LastfmConnected, type OwnKey } from '../../../shared/lastfm';
import { closeModal, onBackdropClick, onModalClosed, openModal } from '../../shell/dialogs';
import { byId } from '../../shell/elements';
import { showToast } from '../../shell/toasts';
import { fromElsewhere, I18N, type OwnText, Tm, type TranslatableMessage } from '../../shell/words';
import { drawAccount, showConnected, showDisconnected } from './account';
import { ask } from './ask';
import { announceSong } from './scrobbling';

const POLL_MS = 2500;
const PATIENCE_MS = 10 * 60_000;

/** The sign-in in the browser that is under way. */
let waiting: AbortController | undefined;

const dialog = () => byId('lastfm-modal');
const field = (name: 'user' | 'pass' | 'key' | 'secret') => byId(`lastfm-input-${name}`, 'input');
const close = () => closeModal(dialog());

export function setUpLastfmDialog(): void {
  byId('btn-lastfm-open-modal')?.addEventListener('click', () => {
    showStatus('');
    drawAccount();
    openModal(dialog());
  });
  byId('btn-close-lastfm-modal')?.addEventListener('click', close);
  byId('btn-cancel-lastfm-modal')?.addEventListener('click', close);
  onBackdropClick(dialog(), close);
  onModalClosed(dialog(), () => {
    waiting?.abort();
    clearField('pass');
  });
  byId('btn-lastfm-web-auth')?.addEventListener('click', () => void webAuth());
  byId('btn-lastfm-login-direct')?.addEventListener('click', () => void directSignIn());
  field('pass')?.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter') void directSignIn();
  });
  byId('btn-lastfm-disconnect')?.addEventListener('click', () => void logout());
}

async function webAuth(): Promise<void> {
  waiting?.abort();
  const attempt = new AbortController();
  waiting = attempt;
  showStatus('Opening Last.fm…');
  const answer = await ask('POST /api/lastfm/token', ownKey());
  if (attempt.signal.aborted) return;
  if (!answer.success || !answer.authUrl.startsWith(LASTFM_APPROVAL_PAGE)) {
    showStatus(reasonOf(answer) ?? "Couldn't start the sign-in", 'error');
    return;
  }
  if (window.hostAPI) window.hostAPI.openExternal(answer.authUrl);
  else window.open(answer.authUrl, '_blank', 'noopener');
  showStatus('Allow SELVO on the Last.fm page, then come back here');
  awaitApproval(attempt);
}

function awaitApproval(attempt: AbortController): void {
  const { signal } = attempt;
  const deadline = Date.now() + PATIENCE_MS;
  let isAsking = false;
  const giveUp = (reason: OwnText | TranslatableMessage) => {
    attempt.abort();
    showStatus(reason, 'error');
  };

  async function poll(): Promise<void> {
    // A token gives its session once: a second question at the same time would hear that it has expired.
    if (isAsking) return;
    if (Date.now() > deadline) return giveUp('The sign-in took too long. Try again.');
    isAsking = true;
    const answer = await ask('POST /api/lastfm/session', {});
    isAsking = false;
    // Also after the dialog was closed: the server has the login now.
    if (answer.success) return connected(answer);
    if (signal.aborted) return;
    if (answer.expired) giveUp(reasonOf(answer) ?? 'The sign-in expired. Try again.');
    else if (!answer.pending && answer.error) showStatus(fromElsewhere(answer.error), 'error');
  }
  const timer = setInterval(() => void poll(), POLL_MS);
  signal.addEventListener('abort', () => clearInterval(timer));
  document.addEventListener('visibilitychange', () => document.hidden || void poll(), { signal });
}

async function directSignIn(): Promise<void> {
  const button = byId('btn-lastfm-login-direct', 'button');
  if (!button || button.disabled) return;
  const username = field('user')?.value.trim();
  const password = field('pass')?.value;
  if (!username || !password) return showStatus('Enter your Last.fm username and password', 'error');
  button.disabled = true;
  showStatus('Signing in…');
  const answer = await ask('POST /api/lastfm/mobile-session', { username, password, ...ownKey() });
  clearField('pass');
  button.disabled = false;
  if (answer.success) connected(answer);
  else showStatus(reasonOf(answer) ?? "Couldn't sign in", 'error');
}

function connected({ username, error }: LastfmConnected): void {
  // First, while the focus is still in the dialog and can be given back. It ends the polling too.
  close();
  showConnected(username);
  clearField('secret');
  if (error) showToast(fromElsewhere(error));
  else showToast(Tm('Connected to Last.fm as @{0}', [username]), 'success');
  void announceSong();
}

async function logout(): Promise<void> {
  waiting?.abort();
  await ask('POST /api/lastfm/logout', {});
  showDisconnected();
  showStatus('Logged out');
  byId('btn-lastfm-web-auth')?.focus();
}

function reasonOf(answer: { success: boolean; error?: string }): TranslatableMessage | undefined {
  return answer.error ? fromElsewhere(answer.error) : undefined;
}

function ownKey(): OwnKey {
  const [apiKey = '', apiSecret = ''] = [field('key')?.value.trim(), field('secret')?.value.trim()];
  return apiKey || apiSecret ? { apiKey, apiSecret } : {};
}

function clearField(name: 'pass' | 'secret'): void {
  const input = field(name);
  if (input) input.value = '';
}

function showStatus(words: OwnText | TranslatableMessage, kind?: 'error'): void {
  const line = byId('lastfm-modal-status');
  I18N.text(line, words);
  line?.classList.toggle('hidden', !words);
  line?.classList.toggle('error', kind === 'error');
}
