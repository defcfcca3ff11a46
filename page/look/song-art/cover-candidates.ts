/** Covers that a song could have: its own, its video's frames, and what the catalogues find under its name. */

import type { Track } from '../../../shared/track';
import { api } from '../../shell/api';
import { frameOf, WHOLE_FRAME } from '../../shell/covers/cover-sizes';
import { trackArtCandidates, trackYoutubeId } from '../../shell/covers/covers';
import { originalAddress } from '../../shell/covers/proxied-picture';
import { T } from '../../shell/words';

export interface CoverCandidate {
  address: string;
  source: string;
}

const ALBUMS = 8;
const VIDEOS = 6;
const SMALL_FRAME = /\/(?:mq)?default\.jpg/;

export async function coverCandidatesFor(track: Track): Promise<CoverCandidate[]> {
  const query = `${track.artist ?? ''} ${track.title ?? ''}`.trim();
  // A catalogue that fails adds nothing; the other one still does.
  const searches = query ? [albumCovers(query), videoFrames(query)] : [];
  const found = await Promise.all(searches.map((search) => search.catch(() => [])));

  const byPicture = new Map<string, CoverCandidate>();
  for (const candidate of [...ownCovers(track), ...found.flat()]) {
    if (!candidate.address?.startsWith('https://')) continue;
    const key = pictureKey(candidate.address);
    if (!byPicture.has(key)) byPicture.set(key, candidate);
  }
  return [...byPicture.values()];
}

function ownCovers(track: Track): CoverCandidate[] {
  const videoId = trackYoutubeId(track);
  const large = videoId ? ['maxresdefault', 'sddefault'].map((size) => frameOf(videoId, size)) : [];
  return [...trackArtCandidates(track).map(originalAddress), ...large].flatMap((address) => {
    if (!WHOLE_FRAME.test(address)) return { address, source: T('Current') };
    return SMALL_FRAME.test(address) ? [] : { address, source: 'YouTube' };
  });
}

async function albumCovers(q: string): Promise<CoverCandidate[]> {
  const answer = await api('GET /api/albums/search', { query: { q } });
  const albums = answer.success ? answer.albums.slice(0, ALBUMS) : [];
  return albums.map(({ cover, title }) => ({ address: cover, source: label('Apple Music', title) }));
}

async function videoFrames(q: string): Promise<CoverCandidate[]> {
  const { tracks = [] } = await api('GET /api/search', { query: { q, platform: 'youtube', limit: VIDEOS } });
  return tracks.slice(0, VIDEOS).map(({ id, thumbnail, title }) => ({
    address: thumbnail || (id && frameOf(id, 'hqdefault')),
    source: label('YouTube', title),
  }));
}

function label(service: string, title: string): string {
  return title ? `${service} · ${title}` : service;
}

/** YouTube serves one frame from several hosts and in two formats. */
function pictureKey(address: string): string {
  const bare = address.replace(/\?.*/, '');
  return WHOLE_FRAME.test(bare) ? bare.replace(WHOLE_FRAME, 'yt:$1/').replace(/\.\w+$/, '') : bare;
}
