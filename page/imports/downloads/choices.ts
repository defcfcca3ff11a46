/** Format, quality and effects, as the download dialog's controls stand. */

import { byId } from '../../shell/elements';

const FORMAT_KEY = 'plovik_download_format';
const FORMATS = ['mp3', 'flac', 'm4a', 'opus', 'wav'] as const;
type Format = (typeof FORMATS)[number];
const LOSSLESS: Format[] = ['flac', 'wav'];

let selectedFormat: Format = 'mp3';
let selectedQuality = '0';

export function chosenEncoding(): { format: Format; quality: string } {
  return { format: selectedFormat, quality: selectedQuality };
}

export function wantsEffects(): boolean {
  return Boolean(byId('download-apply-effects')?.classList.contains('active'));
}

function setDownloadFormat(given: string | null | undefined): void {
  selectedFormat = FORMATS.find((format) => format === given) ?? 'mp3';
  localStorage.setItem(FORMAT_KEY, selectedFormat);
  markChip('.format-chip', 'format', selectedFormat);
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

export function setUpChoices(formatChanged: () => void): void {
  for (const chip of document.querySelectorAll<HTMLElement>('.format-chip')) {
    chip.addEventListener('click', () => {
      setDownloadFormat(chip.dataset.format);
      formatChanged();
    });
  }
  for (const chip of document.querySelectorAll<HTMLElement>('.quality-chip')) {
    chip.addEventListener('click', () => {
      selectedQuality = chip.dataset.quality ?? '0';
      markChip('.quality-chip', 'quality', selectedQuality);
    });
  }
  const effects = byId('download-apply-effects');
  effects?.addEventListener('click', () => effects.classList.toggle('active'));
  setDownloadFormat(localStorage.getItem(FORMAT_KEY));
  markChip('.quality-chip', 'quality', selectedQuality);
}
