/**
 * The music page's one record. Features read and write its fields directly and save their own ones
 * under their own keys. Lists are replaced now and then: never keep a reference to one.
 */

import type { Track } from '../../shared/track';
import { isRecord, readWhole, safeJson } from './base';
import type {
  ArtistData,
  AudioSettings,
  HqSettings,
  LyricLine,
  PaletteRow,
  Playlist,
  QueuedTrack,
  RepeatMode,
  SearchSource,
  SleepTimer,
  SoundPreset,
  ThemeMode,
  ViewName,
  VisualEffects,
} from './records';
import { LIST_KEYS, readPlaylists, readSongs } from './storage/stored-songs';

export interface State extends SoundState {
  // Navigation and search
  platform: SearchSource;
  /** Written by `switchView` alone. */
  currentView: ViewName;
  /** Where Back leads from an album or artist page. */
  previousView: ViewName;
  currentPlaylistId: string | null;
  currentArtistData: ArtistData | null;
  searchToken: number;
  isRightPanelOpen: boolean;
  drawerTab: 'now' | 'queue';
  paletteRows: PaletteRow[];
  paletteIndex: number;
  isHotPicks: boolean;
  hotPicksTitle: string;

  // Queue and playback
  /** Songs already played stay in it. */
  queue: QueuedTrack[];
  queueIndex: number;
  /** Queue positions heard, for Previous. */
  queueHistory: number[];
  playHistory: QueuedTrack[];
  currentTrack: QueuedTrack | null;
  /** The list the song was started from: "playlist", "favorites", "search" and so on. */
  currentTrackContext: string | null;
  currentTrackIndexInContext: number;
  isPlaying: boolean;
  pausedByUser: boolean;
  isMuted: boolean;
  volume: number;
  repeatMode: RepeatMode;
  /** Always `repeatMode === 'one'`. */
  isRepeat: boolean;
  isShuffle: boolean;
  myWaveActive: boolean;
  /** True only while the queue moves on because a song ended by itself. */
  _isNaturalEnding: boolean;
  _skipRecordedFor: string | null;
  /** Raised by every song start; whatever was begun for an older value gives up. */
  loadToken: number;
  currentAbortController: AbortController | null;
  /** Written by `setTrackLoading` alone. */
  trackLoading: boolean;
  nextTrackPrefetched: boolean;
  /** Seconds into the restored song, used once by the first Play. */
  queueRestorePosition: number | null;
  /** The saved queue was restored, so it may be saved again. */
  _queueRestored: boolean;
  sleepTimer: SleepTimer | null;
  /** Seconds, while the progress bar is dragged. */
  scrubberDragTargetTime: number | null;
  serverPort: number;
  lastBroadcastStateKey: string | null;

  // Lyrics
  lyricsMode: 'line' | 'word';
  syncedLyrics: LyricLine[];
  isCustomLyrics: boolean;
  lastActiveLyricIdx: number;
  /** The next highlight marks all lines anew, and jumps to the sung one. */
  forceSnapLyrics: boolean;
  trEnabled: boolean;
  trLang: string;
  trAuto: boolean;
  trActive: boolean;
  currentTranslations: (string | null)[] | null;
  isTvKaraokeOpen: boolean;
  screenLock: WakeLockSentinel | null;

  // Look
  /** Percent. */
  uiScale: number;
  themeMode: ThemeMode;
  themeAccent: string;
  themeIntensity: number;
  themeBrightness: number;
  paletteStyle: string;
  meshBrightness: number;
  appFont: string;
  vfx: VisualEffects;

  // Sound dialogs
  presetToRenameId: string | null;
  presetToDeleteId: string | null;

  // Library
  /** Newest first. */
  favorites: Track[];
  /** Newest first. */
  history: Track[];
  playlists: Playlist[];
  localTracks: Track[];

  // Window
  isWindowVisible: boolean;
}

/** The sound's share of the record; the sound settings load it. */
export interface SoundState {
  audioSettings: AudioSettings;
  hqEnabled: boolean;
  hqSettings: HqSettings;
  /** None once a control moved away from the preset. */
  activePresetId: string | null;
  customPresets: SoundPreset[];
}

const DEFAULT_PORT = 38472;

export function neutralSound(): SoundState {
  return {
    audioSettings: {
      speed: 1,
      speedPitch: 1,
      pitch: 0,
      reverb: 0,
      distortion: 0,
      echo: 0,
      volume: 1,
      eq: { low: 0, mid: 0, high: 0 },
      eqBands: [0, 0, 0, 0, 0, 0, 0, 0, 0, 0],
    },
    hqEnabled: false,
    hqSettings: { engine: 'hqmusic-3', preset: 'studio', vocal: 0, air: 0, bass: 0 },
    activePresetId: 'p_default',
    customPresets: [],
  };
}

/** The look as it is stored, for the start and for every later reload. */
export function readLook() {
  return {
    themeMode: readText('plovik_theme_mode', 'dark') as ThemeMode,
    themeAccent: readText('plovik_theme_accent', '#8B5CF6'),
    themeIntensity: readWhole('plovik_theme_intensity', 100),
    themeBrightness: readWhole('plovik_theme_brightness', 50),
    paletteStyle: readText('plovik_palette_style', 'classic'),
    meshBrightness: readWhole('plovik_mesh_brightness', 100),
  };
}

export function readFont(): string {
  return readText('plovik_font', 'google');
}

/** Fills the record from the page's storage. Called once, by the page's start. */
export function createState(sound: SoundState = neutralSound()): State {
  return Object.assign(state, freshState(), sound);
}

export const state: State = { ...blankState(), ...neutralSound() };

type OwnState = Omit<State, keyof SoundState>;

function freshState(): OwnState {
  const repeat = localStorage.getItem('plovik_repeat');
  const repeatMode: RepeatMode = repeat === '1' ? 'one' : repeat === 'all' ? 'all' : 'off';
  return {
    ...blankState(),
    ...readLook(),
    platform: readText('plovik_platform', 'youtube') as SearchSource,
    isMuted: isStored('plovik_muted', '1'),
    volume: readVolume(),
    repeatMode,
    isRepeat: repeatMode === 'one',
    isShuffle: isStored('plovik_shuffle', '1'),
    trEnabled: isStored('plovik_tr_enabled', 'true'),
    trLang: readText('plovik_tr_lang', 'en'),
    trAuto: isStored('plovik_tr_auto', 'true'),
    uiScale: readScale(),
    appFont: readFont(),
    vfx: readEffects(),
    favorites: readSongs(LIST_KEYS.favorites),
    history: readSongs(LIST_KEYS.history),
    playlists: readPlaylists(),
  };
}

function blankState(): OwnState {
  return {
    platform: 'youtube',
    currentView: 'discover',
    previousView: 'discover',
    currentPlaylistId: null,
    currentArtistData: null,
    searchToken: 0,
    isRightPanelOpen: false,
    drawerTab: 'now',
    paletteRows: [],
    paletteIndex: 0,
    isHotPicks: false,
    hotPicksTitle: '',

    queue: [],
    queueIndex: -1,
    queueHistory: [],
    playHistory: [],
    currentTrack: null,
    currentTrackContext: null,
    currentTrackIndexInContext: -1,
    isPlaying: false,
    pausedByUser: false,
    isMuted: false,
    volume: 0.85,
    repeatMode: 'off',
    isRepeat: false,
    isShuffle: false,
    myWaveActive: false,
    _isNaturalEnding: false,
    _skipRecordedFor: null,
    loadToken: 0,
    currentAbortController: null,
    trackLoading: false,
    nextTrackPrefetched: false,
    queueRestorePosition: null,
    _queueRestored: false,
    sleepTimer: null,
    scrubberDragTargetTime: null,
    serverPort: DEFAULT_PORT,
    lastBroadcastStateKey: null,

    lyricsMode: 'line',
    syncedLyrics: [],
    isCustomLyrics: false,
    lastActiveLyricIdx: -1,
    forceSnapLyrics: false,
    trEnabled: false,
    trLang: 'en',
    trAuto: false,
    trActive: false,
    currentTranslations: null,
    isTvKaraokeOpen: false,
    screenLock: null,

    uiScale: 100,
    themeMode: 'dark',
    themeAccent: '#8B5CF6',
    themeIntensity: 100,
    themeBrightness: 50,
    paletteStyle: 'classic',
    meshBrightness: 100,
    appFont: 'google',
    vfx: defaultEffects(),

    presetToRenameId: null,
    presetToDeleteId: null,

    favorites: [],
    history: [],
    playlists: [],
    localTracks: [],

    isWindowVisible: true,
  };
}

function defaultEffects(): VisualEffects {
  return {
    ambientGlow: true,
    bassPulse: false,
    vinylSpin: false,
    soundwaveRings: false,
    borderGlow: false,
    particles: false,
    backdropBlur: false,
    crt: false,
    grain: false,
    lyricsSpotlight: false,
  };
}

/** Only the glow and the spinning record survive a restart; the others start off. */
function readEffects(): VisualEffects {
  const effects = defaultEffects();
  const stored = safeJson('varnoli_vfx', null);
  if (!isRecord(stored)) return effects;
  if (typeof stored.ambientGlow === 'boolean') effects.ambientGlow = stored.ambientGlow;
  if (typeof stored.vinylSpin === 'boolean') effects.vinylSpin = stored.vinylSpin;
  return effects;
}

export function readScale(): number {
  const percent = Number.parseFloat(localStorage.getItem('varnoli_ui_scale') ?? '');
  return Number.isFinite(percent) ? percent : 100;
}

function readVolume(): number {
  const volume = Number.parseFloat(localStorage.getItem('plovik_volume') ?? '');
  return Number.isFinite(volume) ? Math.min(1, Math.max(0, volume)) : 0.85;
}

function readText(key: string, fallback: string): string {
  return localStorage.getItem(key) ?? fallback;
}

function isStored(key: string, text: string): boolean {
  return localStorage.getItem(key) === text;
}
