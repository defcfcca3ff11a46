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
  // Search and palette
  searchInput: 'input',
  searchResultsContainer: 'element',
  commandPalette: 'element',
  commandPaletteInput: 'input',
  // Lists and their pages
  favoritesTracksList: 'element',
  favoritesSearchInput: 'input',
  playlistsList: 'element',
  btnNewPlaylist: 'button',
  playlistTracksList: 'element',
  playlistSearchInput: 'input',
  playlistDetailTitle: 'element',
  btnDedupePlaylist: 'button',
  artistProfileName: 'element',
  // Player
  nativeAudio: 'audio',
  playbarTitle: 'element',
  playbarArtist: 'element',
  btnVolumeMute: 'button',
  btnPlaybarMore: 'button',
  scrubberTrack: 'element',
  timeCurrent: 'element',
  timeDuration: 'element',
  queueCount: 'element',
  btnToggleHqAudio: 'button',
  btnSavePresetDialog: 'button',
  // Side drawer, lyrics and karaoke
  rightPanel: 'element',
  rightPanelArtist: 'element',
  btnToggleLyricsPanel: 'button',
  coverContainer: 'element',
  lyricsContainer: 'element',
  syncModeOverlay: 'element',
  tvKaraoke: 'element',
  tvBg: 'element',
  tvKaraokeClose: 'button',
  // Settings
  viewSettings: 'element',
  customColorInput: 'input',
  sliderHue: 'input',
  // Dialogs
  createPlaylistModal: 'element',
  downloadModal: 'element',
  downloadPreviewTitle: 'element',
  downloadPreviewArtist: 'element',
} as const satisfies Record<string, keyof Tags>;

/** Ids that their entries' names don't tell. */
const OTHER_IDS: { [Name in keyof typeof ELEMENTS]?: string } = {
  tvKaraokeClose: 'btn-close-tv-karaoke',
  btnToggleHqAudio: 'toggle-hq-audio',
  customColorInput: 'settings-custom-color-input',
  sliderHue: 'slider-theme-hue',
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
