import { catalogue, credit, type Song } from '../catalogue';
import { playlists, privatePlaylist } from '../catalogue/playlists';
import { json, type Reply, type Service } from '../web';
import { nameOf } from './pictures';

/** Playlists name only some songs; between them stand references, to be asked for by their numbers. */
const WHOLE_EVERY = 5;

export const yandex: Service = {
  hosts: ['api.music.yandex.net'],
  answer({ path, body }) {
    const number = Number(/^\/users\/[\w.-]+\/playlists\/(\d+)$/.exec(path)?.[1]);
    if (number) return playlist(number);
    if (path === '/tracks') {
      const ids = new URLSearchParams(body).get('track-ids')?.split(',') ?? [];
      const songs = ids.flatMap(
        (id) => catalogue().songs.find((song) => song.id === Number(id.split(':')[0])) ?? [],
      );
      return json({ result: [...songs.map(songRecord).reverse(), { id: 1, error: 'not-found' }] });
    }
    const id = Number(/^\/albums\/(\d+)\/with-tracks$/.exec(path)?.[1]);
    const album = catalogue().albums.find((album) => album.id === id);
    return album && json({ result: { id, title: album.title, volumes: [album.songs.map(songRecord)] } });
  },
};

function playlist(number: number): Reply | undefined {
  if (number === privatePlaylist().yandex) return { status: 403, json: { error: { name: 'not-allowed' } } };
  const list = playlists().find(({ yandex }) => yandex === number);
  if (!list) return undefined;
  const tracks = list.songs.map((song, index) => {
    const reference = { id: song.id, albumId: song.album.id };
    return index % WHOLE_EVERY === 0 ? { ...reference, track: songRecord(song) } : reference;
  });
  const ogImage = `avatars.yandex.net/get-music-content/${nameOf(list.songs[0]?.album.cover ?? '')}/%%`;
  return json({
    result: { kind: number, title: list.title, trackCount: tracks.length, cover: null, ogImage, tracks },
  });
}

const songRecord = (song: Song) => ({
  id: song.id,
  title: song.title,
  version: null,
  durationMs: song.seconds * 1000,
  artists: credit(song)
    .split(', ')
    .map((name) => ({ name })),
});
