/** One line per playback problem, in the console and in the application's log. */

import { el } from '../../shell/elements';
import { reportError } from '../../shell/start/error-report';
import { currentLoad } from '../load';
import { hasHls } from './hls';

export function logPlaybackIssue(what: string, error?: unknown): string {
  const line = `${what}: ${describeError(error)} | ${describeMediaState(el.nativeAudio)} | load=${currentLoad().number}`;
  console.warn(line);
  reportError(line, 'WARN');
  return line;
}

function describeMediaState(audio: HTMLAudioElement): string {
  const { error } = audio;
  const problem = error ? `${error.code}${error.message ? ` ${error.message}` : ''}` : 'none';
  return [
    `mediaError=${problem}`,
    `readyState=${audio.readyState}`,
    `networkState=${audio.networkState}`,
    `paused=${audio.paused}`,
    `src=${hostOf(audio.currentSrc || audio.getAttribute('src') || '')}${hasHls() ? ' hls' : ''}`,
  ].join(' ');
}

function describeError(error: unknown): string {
  if (error === undefined || error === null) return 'no details';
  return error instanceof Error ? `${error.name || 'Error'}: ${error.message}` : `Error: ${error}`;
}

/** The host alone: the rest of a stream's address is as good as a key. */
function hostOf(address: string): string {
  if (!address) return '(none)';
  try {
    return new URL(address).host;
  } catch {
    return '(bad url)';
  }
}
