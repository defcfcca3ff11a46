/**
 * Named handles on the elements that the page's features wire. An entry is called after its element's id:
 * `btnNewPlaylist` is "btn-new-playlist". What comes in families (views, rail items, the player's controls) is found
 * by its room, through the pattern of its ids or `data-control`.
 */

interface Tags extends HTMLElementTagNameMap {
  element: HTMLElement;
  svg: SVGSVGElement;
}

const ELEMENTS = {
  // Search bar
  searchInput: 'input',
  searchClearBtn: 'button',
  searchIconBtn: 'button',
  // Navigation rail
  navActiveIndicator: 'element',
  favoritesCount: 'element',
  localCount: 'element',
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
  viewDiscover: 'element',
  viewPlaylistDetail: 'element',
  viewArtist: 'element',
  viewSettings: 'element',
  // Album and artist pages
  btnBackAlbum: 'button',
  artistHeroImg: 'img',
  artistFansLine: 'element',
  btnBackArtist: 'button',
  artistVerifiedBadge: 'svg',
  artistProfileName: 'element',
  artistProfileBio: 'element',
  btnPlayArtistTracks: 'button',
  artistTracksCount: 'element',
  artistTracksList: 'element',
  // Discover and search
  discoverEmpty: 'element',
  searchResultsContainer: 'element',
  searchTracksList: 'element',
  // Library views
  favoritesTracksList: 'element',
  favoritesSearchInput: 'input',
  playlistSearchInput: 'input',
  favoritesSubtitle: 'element',
  localTracksList: 'element',
  localSearchInput: 'input',
  localSubtitle: 'element',
  btnAddLocalFiles: 'button',
  btnAddLocalFilesEmpty: 'button',
  historyTracksList: 'element',
  btnClearHistory: 'button',
  queueTracksList: 'element',
  btnClearQueue: 'button',
  playlistTracksList: 'element',
  playlistDetailTitle: 'element',
  playlistDetailCount: 'element',
  btnBackPlaylists: 'button',
  btnPlayPlaylist: 'button',
  btnDeletePlaylist: 'button',
  // Side drawer and lyrics
  rightPanel: 'element',
  btnCloseRightPanel: 'button',
  btnToggleLyricsPanel: 'button',
  btnLyricsMode: 'button',
  coverContainer: 'element',
  rightPanelCover: 'img',
  rightPanelFallback: 'element',
  rightPanelTitle: 'element',
  rightPanelArtist: 'element',
  lyricsContainer: 'element',
  btnTranslateLyrics: 'button',
  // Karaoke view
  btnTvKaraoke: 'button',
  tvKaraoke: 'element',
  tvBg: 'element',
  tvCover: 'img',
  tvKaraokeContent: 'element',
  tvKaraokeClose: 'button',
  tvKaraokeTitle: 'element',
  tvKaraokeArtist: 'element',
  btnTvkFav: 'button',
  // Player bar
  playbar: 'element',
  playbarArtwork: 'img',
  artworkFallback: 'element',
  playbarTitle: 'element',
  playbarArtist: 'element',
  btnToggleFav: 'button',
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
  btnCloseDownloadModal: 'button',
  btnCancelDownload: 'button',
  btnConfirmDownload: 'button',
  downloadSpinner: 'element',
  downloadBtnText: 'element',
  downloadPreviewThumb: 'img',
  downloadPreviewFallback: 'element',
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
  commandPaletteResults: 'element',
  btnDedupePlaylist: 'button',
  btnDedupePlaylistLabel: 'element',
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
  valCornerRadius: 'element',
  customColorInput: 'input',
  sliderHue: 'input',
  valHue: 'element',
  sliderIntensity: 'input',
  valIntensity: 'element',
  sliderBrightness: 'input',
  valBrightness: 'element',
  // Playlist dialogs
  createPlaylistModal: 'element',
  newPlaylistInput: 'input',
  btnCancelNewPlaylist: 'button',
  btnConfirmNewPlaylist: 'button',
  addToPlaylistModal: 'element',
  playlistPickList: 'element',
  btnCancelAddPlaylist: 'button',
  // Audio and loading
  nativeAudio: 'audio',
  trackLoadingOverlay: 'element',
  // Own lyrics and tap-to-sync
  btnAddCustomLyrics: 'button',
  btnSyncLyrics: 'button',
  customLyricsModal: 'element',
  customLyricsTextarea: 'textarea',
  customLyricsTrackTitle: 'element',
  customLyricsTrackArtist: 'element',
  btnCloseCustomLyrics: 'button',
  btnCancelCustomLyrics: 'button',
  btnSaveCustomLyrics: 'button',
  syncModeOverlay: 'element',
  syncModeLyrics: 'element',
  syncProgressText: 'element',
  btnRestartSync: 'button',
  btnSaveSync: 'button',
  btnCancelSync: 'button',
  // Renaming the song
  btnEditCurrentTrack: 'button',
  renameTrackModal: 'element',
  inputRenameTitle: 'input',
  inputRenameArtist: 'input',
  btnCancelRenameTrack: 'button',
  btnConfirmRenameTrack: 'button',
  // Home
  btnRefreshVibe: 'button',
} as const satisfies Record<string, keyof Tags>;

/** Ids that their entries' names don't tell; the first one that the page has counts. */
const OTHER_IDS: { [Name in keyof typeof ELEMENTS]?: string[] } = {
  tvKaraokeClose: ['btn-close-tv-karaoke'],
  btnToggleHqAudio: ['toggle-hq-audio'],
  customColorInput: ['settings-custom-color-input'],
  sliderHue: ['slider-theme-hue'],
  valHue: ['val-theme-hue'],
  sliderIntensity: ['slider-theme-intensity'],
  valIntensity: ['val-theme-intensity'],
  sliderBrightness: ['slider-theme-brightness'],
  valBrightness: ['val-theme-brightness'],
  inputRenameTitle: ['rename-track-title'],
  inputRenameArtist: ['rename-track-artist'],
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
  const found = Object.keys(ELEMENTS).map((name) => [
    name,
    idsOf(name)
      .map((id) => document.getElementById(id))
      .find(Boolean) ?? null,
  ]);
  Object.assign(el, Object.fromEntries(found), {
    themeSwatches: [...document.querySelectorAll('.theme-swatch')],
  });
}

/** For elements that only one feature needs. */
export function byId(id: string): HTMLElement | null;
export function byId<Tag extends keyof Tags>(id: string, tag: Tag): Tags[Tag] | null;
export function byId(id: string): Element | null {
  return document.getElementById(id);
}

/** Every entry with its element's id and tag ("element" for any). */
export function tableOfElements(): { name: string; ids: string[]; tag: string }[] {
  return Object.entries(ELEMENTS).map(([name, tag]) => ({ name, ids: idsOf(name), tag }));
}

function idsOf(name: string): string[] {
  const others = OTHER_IDS[name as keyof typeof ELEMENTS];
  return others ?? [name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)];
}
