/** The status as Discord would show it, made of the very request that the host is sent. */

import { describePresence } from '../../page/player/now-playing/discord-presence';
import { type PresenceTrack, SelvoDiscord } from '../../page/player/now-playing/discord-settings';
import { state } from '../../page/shell/state';
import { formatDuration } from '../../page/shell/widgets/duration';
import { make } from '../../page/shell/widgets/make';
import { picture } from '../../page/shell/widgets/picture';
import { SELVO_CONFIG } from '../../shared/config';
import { type PresenceRequest, SITE_BUTTON } from '../../shared/discord';
import { VERBS } from './controls';

const POSITION = 64;
const USUAL_LENGTH = 215;

const SAMPLE: PresenceTrack = {
  title: 'Clair de lune',
  artist: 'Claude Debussy',
  album: 'Suite bergamasque',
  platform: 'youtube',
  duration: 200,
  position: POSITION,
  isPlaying: true,
  thumbnail: '',
  url: 'https://www.youtube.com/',
};

export function preview(): HTMLElement[] {
  const request = SelvoDiscord.build(sample());
  if (!request) return [];
  if (request.clientId || SELVO_CONFIG.DISCORD_CLIENT_ID) return [card(request)];
  const why =
    'Cette version n’a pas d’application Discord par défaut : ton statut s’affichera avec ton propre ID, dans « Avancé ».';
  return [card(request), make('p', 'setting-note', why)];
}

function sample(): PresenceTrack {
  const track = state.currentTrack;
  if (!track) return SAMPLE;
  const duration = track.duration > 0 ? track.duration : USUAL_LENGTH;
  return { ...describePresence(track), duration, position: Math.min(POSITION, duration), isPlaying: true };
}

function card(request: PresenceRequest): HTMLElement {
  const { image, clientId } = SelvoDiscord.read();
  const verb = VERBS.find(([type]) => type === request.type)?.[1] ?? '';
  const heading = `${verb.toUpperCase()} ${clientId ? 'TON APPLICATION' : 'SELVO MUSIC'}`;
  const lines = [request.details, request.state, image ? request.largeText : ''].filter(Boolean);
  const song = make(
    'div',
    'discord-song',
    make('div', 'discord-lines', ...lines.map((line) => make('p', '', line)), ...time(request)),
  );
  if (image) song.prepend(make('div', 'discord-cover', request.thumbnail ? picture(request.thumbnail) : '♪'));
  const hasSite = request.selvoButton && SELVO_CONFIG.SERVER.startsWith('https://');
  const labels = [request.url && request.buttonLabel, hasSite ? SITE_BUTTON : ''].filter(Boolean);
  const made = make(
    'div',
    'discord-card',
    make('p', 'discord-heading', heading),
    song,
    ...labels.map((label) => make('p', 'discord-button', label)),
  );
  made.role = 'group';
  made.ariaLabel = 'Aperçu sur Discord';
  return made;
}

function time({ time: mode, position, duration }: PresenceRequest): HTMLElement[] {
  if (mode === 'elapsed') return [make('div', 'discord-times', `${formatDuration(position)} écoulées`)];
  if (mode !== 'bar') return [];
  const bar = make('div', 'discord-bar');
  bar.style.setProperty('--played', `${Math.round((position / Math.max(1, duration)) * 100)}%`);
  const times = [position, duration].map((seconds) => make('span', '', formatDuration(seconds)));
  return [bar, make('div', 'discord-times', ...times)];
}
