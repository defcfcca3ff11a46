/** The dialog that saves a song as a file. One download runs at a time. */

import { isDiskFull } from '../../../shared/disk-full';
import { isSameTrack } from '../../../shared/songs/track-id';
import type { Track } from '../../../shared/track';
import { whenRowButtonPressed } from '../../library/songs/row-events';
import { addSongMenuItem } from '../../library/songs/song-menu-items';
import { nextPlayerArt } from '../../shell/covers/cover-fallbacks';
import { getTrackThumbUrl } from '../../shell/covers/covers';
import { closeModal, openModal } from '../../shell/dialogs';
import { byId, el } from '../../shell/elements';
import { vipAllows } from '../../shell/rights';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { formatDuration } from '../../shell/widgets/duration';
import { showName } from '../../shell/widgets/show-name';
import { I18N, Tm } from '../../shell/words';
import { openTools } from '../tools/tools';
import { prepareTrimPane } from '../trims/trim-pane';
import { saveSongAsFile } from './download-song';
import { parseTimeInputToSeconds } from './time-input';

const FORMAT_KEY = 'plovik_download_format';
const FORMATS = ['mp3', 'flac', 'm4a', 'opus', 'wav'] as const;
type Format = (typeof FORMATS)[number];
const LOSSLESS: Format[] = ['flac', 'wav'];

let trackToDownload: Track | null = null;
let selectedFormat: Format = 'mp3';
let selectedQuality = '0';
/** There exactly while a download runs. */
let downloadAbort: AbortController | null = null;
/** What the end field held when the dialog opened: untouched, it means the song's own end. */
let wholeLength = '';

export function openDownloadModal(track: Track | null | undefined): void {
  if (!track || !vipAllows('music.download')) return;
  trackToDownload = track;
  showName(el.downloadPreviewTitle, track.title, 'untitled');
  showName(el.downloadPreviewArtist, track.artist, 'unknown artist');
  showCover(track);
  wholeLength = lengthOf(track);
  const [start, end] = trimFields();
  if (start) start.value = '0:00';
  if (end) end.value = wholeLength;
  prepareTrimPane(track);
  updateDownloadBtnLabel();
  void updateDownloadCaptionPath();
  openModal(el.downloadModal);
}

function showCover(track: Track): void {
  const image = el.downloadPreviewThumb;
  if (!image) return;
  const show = (address: string) => {
    image.classList.toggle('hidden', !address);
    el.downloadPreviewFallback?.classList.toggle('hidden', address !== '');
    if (address && image.src !== address) image.src = address;
  };
  image.onerror = () => show(nextPlayerArt(track, image));
  show(getTrackThumbUrl(track));
}

/** The player knows a loaded song's length better than the catalogue does. */
function lengthOf(track: Track): string {
  const played = isSameTrack(track, state.currentTrack) ? el.nativeAudio.duration : 0;
  const seconds = Math.round(Number.isFinite(played) && played > 0 ? played : track.duration || 0);
  return seconds > 0 ? formatDuration(seconds) : '';
}

function trimFields(): (HTMLInputElement | null)[] {
  return [byId('trim-start', 'input'), byId('trim-end', 'input')];
}

async function updateDownloadCaptionPath(): Promise<void> {
  const folder = await window.hostAPI?.getDownloadDir().catch((error) => {
    console.warn('getDownloadDir failed:', error);
  });
  byId('download-caption-path')?.replaceChildren(folder?.dir || '~/Downloads');
}

// ---- Format and quality

function setDownloadFormat(given: string | null | undefined): void {
  selectedFormat = FORMATS.find((format) => format === given) ?? 'mp3';
  localStorage.setItem(FORMAT_KEY, selectedFormat);
  markChip('.format-chip', 'format', selectedFormat);
  updateDownloadBtnLabel();
  // They have no bitrate to choose.
  const isLossless = LOSSLESS.includes(selectedFormat);
  byId('download-qualities')?.classList.toggle('is-disabled', isLossless);
  byId('download-qualities')?.toggleAttribute('inert', isLossless);
}

function markChip(chips: string, field: string, value: string): void {
  for (const chip of document.querySelectorAll<HTMLElement>(chips)) {
    const isChosen = chip.dataset[field] === value;
    chip.classList.toggle('active', isChosen);
    chip.setAttribute('aria-pressed', String(isChosen));
  }
}

function updateDownloadBtnLabel(): void {
  I18N.text(el.downloadBtnText, 'Download {0}', [selectedFormat.toUpperCase()]);
}

// ---- The download

async function download(): Promise<void> {
  const track = trackToDownload;
  if (!track || downloadAbort) return;
  if (!vipAllows('music.download')) {
    closeModal(el.downloadModal);
    return;
  }
  const [start = 0, typedEnd] = trimFields().map((field) => parseTimeInputToSeconds(field?.value ?? ''));
  const songEnd = parseTimeInputToSeconds(wholeLength) ?? Number.POSITIVE_INFINITY;
  if (Math.min(typedEnd ?? songEnd, songEnd) <= start) {
    showToast(Tm('Trim end must be after start'), 'error');
    return;
  }
  const end = trimFields()[1]?.value === wholeLength ? undefined : typedEnd;

  const run = new AbortController();
  downloadAbort = run;
  showRunning(true);
  // The button pressed can't keep the focus.
  el.btnCancelDownload?.focus();
  showToast(Tm('Downloading: {0}', [`${track.title || 'Track'} (.${selectedFormat})`]));
  try {
    const file = { format: selectedFormat, quality: selectedQuality, start, end };
    const saved = await saveSongAsFile(track, file, run.signal);
    showToast(Tm('Download complete: saved to {0}', [saved]));
    closeModal(el.downloadModal);
  } catch (error) {
    if (run.signal.aborted) return;
    console.error('Download error:', error);
    tellFailure((error as Error).message);
  } finally {
    if (downloadAbort === run) endRun();
  }
}

function tellFailure(reason: string): void {
  if (isDiskFull(reason)) showToast(Tm('Download failed: the disk is full'), 'error');
  else if (!navigator.onLine) showToast(Tm('Download failed: you are offline'), 'error');
  else {
    const install = reason === 'ffmpeg not found' ? { label: Tm('Install'), run: openTools } : null;
    showToast(Tm('Download failed: {0}', [reason]), 'error', null, install);
  }
}

/** Answers whether there was one to cancel. */
function cancelCurrentDownload(): boolean {
  if (!downloadAbort) return false;
  downloadAbort.abort();
  endRun();
  showToast(Tm('Download cancelled'));
  closeModal(el.downloadModal);
  return true;
}

function endRun(): void {
  downloadAbort = null;
  showRunning(false);
}

function showRunning(isRunning: boolean): void {
  el.btnConfirmDownload?.toggleAttribute('disabled', isRunning);
  el.downloadSpinner?.classList.toggle('hidden', !isRunning);
}

export function setUpDownloads(): void {
  for (const chip of document.querySelectorAll<HTMLElement>('.format-chip')) {
    chip.addEventListener('click', () => setDownloadFormat(chip.dataset.format));
  }
  for (const chip of document.querySelectorAll<HTMLElement>('.quality-chip')) {
    chip.addEventListener('click', () => {
      selectedQuality = chip.dataset.quality ?? '0';
      markChip('.quality-chip', 'quality', selectedQuality);
    });
  }
  setDownloadFormat(localStorage.getItem(FORMAT_KEY));
  markChip('.quality-chip', 'quality', selectedQuality);

  for (const button of [el.btnCloseDownloadModal, el.btnCancelDownload]) {
    button?.addEventListener('click', () => cancelCurrentDownload() || closeModal(el.downloadModal));
  }
  el.btnConfirmDownload?.addEventListener('click', () => void download());
  whenRowButtonPressed('btn-row-more', ({ track }) => openDownloadModal(track));
  addSongMenuItem(({ track }) =>
    track.platform === 'local'
      ? null
      : { label: 'Download…', icon: 'download', run: () => openDownloadModal(track) },
  );
  el.btnPlaybarMore?.addEventListener('click', () => {
    if (state.currentTrack) openDownloadModal(state.currentTrack);
    else showToast(Tm('No track currently playing'));
  });
}
