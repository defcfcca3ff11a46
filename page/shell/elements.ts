/**
 * Named handles on the elements that several files share. An entry is called after its element's id:
 * `btnNewPlaylist` is "btn-new-playlist". What a single file needs it looks up with `byId`. What comes in families
 * (views, rail items, the player's controls) is found by its room, through the pattern of its ids or `data-control`.
 */

interface Tags extends HTMLElementTagNameMap {
  element: HTMLElement;
  svg: SVGSVGElement;
}

const ELEMENTS = {
  // Search bar
  searchInput: 'input',
  // Navigation rail
  queueCount: 'element',
  // Sound presets
  presetsContainer: 'element',
  btnSavePresetDialog: 'button',
  savePresetModal: 'element',
  newPresetName: 'input',
  btnCancelPreset: 'button',
  btnConfirmSavePreset: 'button',
  renamePresetModal: 'element',
  renamePresetName: 'input',
  btnCancelRenamePreset: 'button',
  btnConfirmRenamePreset: 'button',
  // Playlists in the rail
  playlistsList: 'element',
  btnNewPlaylist: 'button',
  // Views
  viewSettings: 'element',
  // Album and artist pages
  artistProfileName: 'element',
  // Discover and search
  searchResultsContainer: 'element',
  // Library views
  favoritesTracksList: 'element',
  favoritesSearchInput: 'input',
  playlistSearchInput: 'input',
  btnClearHistory: 'button',
  btnClearQueue: 'button',
  playlistTracksList: 'element',
  playlistDetailTitle: 'element',
  // Side drawer and lyrics
  rightPanel: 'element',
  btnToggleLyricsPanel: 'button',
  coverContainer: 'element',
  rightPanelCover: 'img',
  rightPanelFallback: 'element',
  rightPanelTitle: 'element',
  rightPanelArtist: 'element',
  lyricsContainer: 'element',
  // Karaoke view
  tvKaraoke: 'element',
  tvBg: 'element',
  tvKaraokeClose: 'button',
  // Player bar
  playbarArtwork: 'img',
  artworkFallback: 'element',
  playbarTitle: 'element',
  playbarArtist: 'element',
  btnShuffle: 'button',
  btnRepeat: 'button',
  timeCurrent: 'element',
  timeDuration: 'element',
  scrubberTrack: 'element',
  btnOpenSettings: 'button',
  settingsModifiedDot: 'element',
  btnVolumeMute: 'button',
  volumeIcon: 'svg',
  volumeMutedIcon: 'svg',
  // Download dialog
  downloadModal: 'element',
  downloadPreviewTitle: 'element',
  downloadPreviewArtist: 'element',
  btnPlaybarMore: 'button',
  // Sound dialog, command palette, playlist tidy-up
  audioSettingsModal: 'element',
  btnCloseSettings: 'button',
  sleepTimerStatus: 'element',
  btnResetAudio: 'button',
  commandPalette: 'element',
  commandPaletteInput: 'input',
  btnDedupePlaylist: 'button',
  // HQ enhancer
  btnToggleHqAudio: 'button',
  hqPanelWrapper: 'element',
  hqEngineSelect: 'select',
  sliderHqVocal: 'input',
  valHqVocal: 'element',
  sliderHqAir: 'input',
  valHqAir: 'element',
  sliderHqBass: 'input',
  valHqBass: 'element',
  // Sound sliders
  sliderSpeed: 'input',
  valSpeed: 'element',
  sliderSpeedPitch: 'input',
  valSpeedPitch: 'element',
  sliderPitch: 'input',
  valPitch: 'element',
  sliderReverb: 'input',
  valReverb: 'element',
  sliderDistortion: 'input',
  valDistortion: 'element',
  sliderGain: 'input',
  valGain: 'element',
  sliderEcho: 'input',
  valEcho: 'element',
  sliderEqLow: 'input',
  valEqLow: 'element',
  sliderEqMid: 'input',
  valEqMid: 'element',
  sliderEqHigh: 'input',
  valEqHigh: 'element',
  eqBands: 'element',
  btnResetEqBands: 'button',
  // Appearance settings
  customColorInput: 'input',
  sliderHue: 'input',
  sliderIntensity: 'input',
  sliderBrightness: 'input',
  // Playlist dialogs
  createPlaylistModal: 'element',
  // Audio and loading
  nativeAudio: 'audio',
  trackLoadingOverlay: 'element',
  // Own lyrics and tap-to-sync
  syncModeOverlay: 'element',
  // Renaming the song
  btnEditCurrentTrack: 'button',
  renameTrackModal: 'element',
  inputRenameTitle: 'input',
  inputRenameArtist: 'input',
  btnCancelRenameTrack: 'button',
  btnConfirmRenameTrack: 'button',
} as const satisfies Record<string, keyof Tags>;

/** Ids that their entries' names don't tell. */
const OTHER_IDS: { [Name in keyof typeof ELEMENTS]?: string } = {
  tvKaraokeClose: 'btn-close-tv-karaoke',
  btnToggleHqAudio: 'toggle-hq-audio',
  customColorInput: 'settings-custom-color-input',
  sliderHue: 'slider-theme-hue',
  sliderIntensity: 'slider-theme-intensity',
  sliderBrightness: 'slider-theme-brightness',
  inputRenameTitle: 'rename-track-title',
  inputRenameArtist: 'rename-track-artist',
};

type Named = { [Name in keyof typeof ELEMENTS]: Tags[(typeof ELEMENTS)[Name]] | null };

export interface Elements extends Omit<Named, 'nativeAudio'> {
  /** The one element that plays every song; the page is nothing without it. */
  nativeAudio: HTMLAudioElement;
  themeSwatches: HTMLElement[];
}

/** Filled by `findElements`, once the start knows the server's port. Until then it is empty. */
export const el = {} as Elements;

export function findElements(): void {
  const found = Object.keys(ELEMENTS).map((name) => [name, document.getElementById(idOf(name))]);
  Object.assign(el, Object.fromEntries(found), {
    themeSwatches: [...document.querySelectorAll('.theme-swatch')],
  });
}

/** For elements that only one file needs. */
export function byId(id: string): HTMLElement | null;
export function byId<Tag extends keyof Tags>(id: string, tag: Tag): Tags[Tag] | null;
export function byId(id: string): Element | null {
  return document.getElementById(id);
}

/** Every entry with its element's id and tag ("element" for any). */
export function tableOfElements(): { name: string; id: string; tag: string }[] {
  return Object.entries(ELEMENTS).map(([name, tag]) => ({ name, id: idOf(name), tag }));
}

function idOf(name: string): string {
  const other = OTHER_IDS[name as keyof typeof ELEMENTS];
  return other ?? name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}
