import type { ApiPath } from '../shared/api';
import type { Platform } from '../shared/track';
import { sendJson } from './answers';
import type { Call } from './api-server';
import { handleAlbumSearch } from './catalogue/artists/album-search';
import { handleAlbumTracks } from './catalogue/artists/album-tracks';
import { handleArtist } from './catalogue/artists/artist-page';
import { handleArtistAlbums } from './catalogue/artists/discography';
import { handleArtistMatches } from './catalogue/artists/namesakes';
import { handleHotPicks, handleTrending } from './catalogue/recommend/charts';
import { handleDiscover } from './catalogue/recommend/discover';
import { handleSongRadio } from './catalogue/recommend/radio';
import { handleVibeRecommendations } from './catalogue/recommend/vibe/vibe';
import { handleSearch } from './catalogue/search';
import { handleDownload } from './downloads/download';
import { handleDownloadedTrack } from './downloads/download-folder';
import { handleEncode } from './downloads/encode';
import { handleTmpFile } from './downloads/raw-files';
import { handleDownloadedStatus } from './downloads/status';
import { handleLocalCover } from './local/own-covers';
import {
  handleLibrary,
  handleLibraryAdd,
  handleLibraryFile,
  handleLibraryRemove,
  handleLibraryUpdate,
} from './local/own-files';
import { handleLyricsStream, handleState } from './now-playing';
import {
  handleCheckCache,
  handleClearOfflineLibrary,
  handleLocalThumbnail,
  handleOfflineDelete,
  handleOfflineLibrary,
} from './offline-library';
import { handleImageProxy } from './pictures/image-proxy';
import { handleAppleImport } from './services/imports/apple-link';
import { handlePlaylistImport } from './services/imports/playable-link';
import { handleSpotifyImport } from './services/imports/spotify-link';
import { handleYandexImport } from './services/imports/yandex-link';
import { handleLastFmRoute } from './services/lastfm/route';
import { handleLyrics, handleLyricsWords, handleSaveCustomLyrics } from './services/lyrics/lookup';
import { handleSpotifyLibrary } from './services/spotify/library';
import {
  handleSpotifyAuthStart,
  handleSpotifyCallback,
  handleSpotifyLogout,
  handleSpotifyStatus,
} from './services/spotify/sign-in';
import { handleI18nBatch } from './services/translation/interface-texts';
import { handleTranslate } from './services/translation/lyrics-lines';
import { handleLocalTrack } from './songs/local-track';
import { prefetchTrack } from './songs/prefetch';
import { handleTrackAnalysis } from './songs/song-analysis';
import { handleAudioOutputInfo } from './sound-output';
import { handleAudioProxy } from './stream/audio-proxy';
import { handleStreamInfo } from './stream/stream-lookup';
import { ensureTools, toolsStatus } from './tools/tools';

interface Route {
  /** One that ends in a slash takes every path below it. */
  path: ApiPath | '/api/lastfm/';
  /** Any method, where none is given. */
  method?: 'GET' | 'POST';
  serve: (call: Call) => void | Promise<void>;
}

export const routes: Route[] = [
  { path: '/api/search', serve: handleSearch },
  { path: '/api/artist', serve: handleArtist },
  { path: '/api/artist-matches', serve: handleArtistMatches },
  { path: '/api/artist-albums', serve: handleArtistAlbums },
  { path: '/api/albums/search', serve: handleAlbumSearch },
  { path: '/api/album-tracks', serve: handleAlbumTracks },
  { path: '/api/albums/tracks', serve: handleAlbumTracks },
  { path: '/api/album', serve: handleAlbumTracks },

  { path: '/api/trending', serve: handleTrending },
  { path: '/api/hot', serve: handleHotPicks },
  { path: '/api/discover', method: 'POST', serve: handleDiscover },
  { path: '/api/vibe', method: 'POST', serve: handleVibeRecommendations },
  { path: '/api/radio', method: 'POST', serve: handleSongRadio },

  { path: '/api/stream-info', serve: handleStreamInfo },
  { path: '/api/prefetch', serve: handlePrefetch },
  { path: '/api/local-track', serve: handleLocalTrack },
  { path: '/api/audio-proxy', serve: handleAudioProxy },
  { path: '/api/image-proxy', serve: handleImageProxy },

  { path: '/api/state', method: 'POST', serve: handleState },
  { path: '/api/lyrics-stream', serve: handleLyricsStream },

  { path: '/api/lyrics', serve: handleLyrics },
  { path: '/api/lyrics-words', serve: handleLyricsWords },
  { path: '/api/save-custom-lyrics', method: 'POST', serve: handleSaveCustomLyrics },
  { path: '/api/translate', method: 'POST', serve: handleTranslate },
  { path: '/api/i18n-batch', serve: handleI18nBatch },

  { path: '/api/spotify-import', serve: handleSpotifyImport },
  { path: '/api/apple-import', serve: handleAppleImport },
  { path: '/api/playlist-import', serve: handlePlaylistImport },
  { path: '/api/yandex-import', serve: handleYandexImport },

  { path: '/api/spotify-auth-start', serve: handleSpotifyAuthStart },
  { path: '/api/spotify-callback', serve: handleSpotifyCallback },
  { path: '/api/spotify-status', serve: handleSpotifyStatus },
  { path: '/api/spotify-logout', serve: handleSpotifyLogout },
  { path: '/api/spotify-library', serve: handleSpotifyLibrary },

  { path: '/api/lastfm/', serve: handleLastFmRoute },

  { path: '/api/check-cache', serve: handleCheckCache },
  { path: '/api/offline-library', serve: handleOfflineLibrary },
  { path: '/api/offline-delete', method: 'POST', serve: handleOfflineDelete },
  { path: '/api/clear-offline-library', method: 'POST', serve: handleClearOfflineLibrary },
  { path: '/api/local-thumbnail', serve: handleLocalThumbnail },

  { path: '/api/audio-output-info', method: 'GET', serve: handleAudioOutputInfo },
  { path: '/api/download', serve: handleDownload },
  { path: '/api/encode', method: 'POST', serve: handleEncode },
  { path: '/api/tmp-file', serve: handleTmpFile },
  { path: '/api/downloaded-track', serve: handleDownloadedTrack },
  { path: '/api/downloaded-status', method: 'POST', serve: handleDownloadedStatus },

  { path: '/api/library', serve: handleLibrary },
  { path: '/api/library-add', method: 'POST', serve: handleLibraryAdd },
  { path: '/api/library-update', method: 'POST', serve: handleLibraryUpdate },
  { path: '/api/library-remove', method: 'POST', serve: handleLibraryRemove },
  { path: '/api/library-file', serve: handleLibraryFile },
  { path: '/api/local-cover', serve: handleLocalCover },
  { path: '/api/track-analysis', serve: handleTrackAnalysis },

  { path: '/api/tools-status', serve: async ({ response }) => sendJson(response, 200, await toolsStatus()) },
  { path: '/api/tools-install', serve: handleToolsInstall },
];

/** Hands a request to the route that takes it; false when none does. */
export async function route(call: Call): Promise<boolean> {
  const { method } = call.request;
  const takes = (path: string) => (path.endsWith('/') ? call.path.startsWith(path) : call.path === path);
  const found = routes.find((row) => takes(row.path) && (!row.method || row.method === method));
  await found?.serve(call);
  return Boolean(found);
}

/** Answers at once: nobody waits for a song that may never be played. */
function handlePrefetch({ response, query }: Call): void {
  const { url = '', id = '', platform, next } = query;
  const song = { url, id, platform: (platform || 'youtube') as Platform };
  void prefetchTrack(song, next === '1' ? 'normal' : 'background');
  sendJson(response, 200, { success: true });
}

/** Answers at once; the page follows the install through its status. */
function handleToolsInstall({ response }: Call): void {
  void ensureTools();
  sendJson(response, 200, { started: true });
}
