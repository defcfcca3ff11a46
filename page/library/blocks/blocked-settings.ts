/** The list in Settings from which artists and songs are unblocked. */

import { withoutTopic } from '../../../shared/names';
import { byId } from '../../shell/elements';
import { emit, on } from '../../shell/events';
import { icon } from '../../shell/icons';
import { whenShown } from '../../shell/layout/views';
import { whenReloaded } from '../../shell/storage/reload';
import { make } from '../../shell/widgets/make';
import { redraw } from '../../shell/widgets/redraw';
import { isSecondClick } from '../../shell/widgets/second-click';
import { showName } from '../../shell/widgets/show-name';
import { I18N, type OwnText, T } from '../../shell/words';
import { BLOCKED_ARTISTS_KEY, BLOCKED_SONGS_KEY, getBlocks, toggleBlockSong, unblockArtists } from './blocks';

function renderBlockedSettings(): void {
  const { artists, songs } = getBlocks();
  const buttons = [
    ...artists.map((name) => unblockButton(name, 'Artist', () => unblockArtists([name]))),
    ...songs.map((song) => {
      const name = [song.title, withoutTopic(song.artist)].filter(Boolean).join(' · ');
      return unblockButton(name, 'Song', () => toggleBlockSong(song));
    }),
  ];
  redraw(byId('blocked-list'), buttons.length ? buttons : [nothingBlocked()]);
}

function unblockButton(name: string, kind: OwnText, unblock: () => void): HTMLElement {
  const label = make('span', 'blocked-name');
  showName(label, name);
  const tag = make('span', 'blocked-kind');
  I18N.text(tag, kind);
  const button = make('button', 'chip-btn blocked-chip', label, tag, icon('close'));
  button.title = T('Unblock');
  button.addEventListener('click', (event) => isSecondClick(event) || unblock());
  return button;
}

function nothingBlocked(): HTMLElement {
  const note = make('p', 'setting-hint');
  I18N.text(note, 'Nothing blocked. Block an artist or a song from its menu or the artist page.');
  return note;
}

export function setUpBlockedSettings(): void {
  whenShown('settings', renderBlockedSettings);
  on('plovik:blocks', renderBlockedSettings);
  whenReloaded([BLOCKED_ARTISTS_KEY, BLOCKED_SONGS_KEY], () => emit('plovik:blocks'));
}
