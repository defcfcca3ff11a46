import { albums as releases } from './albums';
import { codeFor, numberFor } from './codes';
import type { Album, Artist, Catalogue, Song } from './types';
import { addUploads } from './uploads';

export * from './types';

let made: Catalogue | undefined;

/** The one catalogue behind all services. It is the same in every run and every process. */
export function catalogue(): Catalogue {
  made ??= makeCatalogue();
  return made;
}

/** A song by its title, for tests. */
export function songCalled(title: string): Song {
  const song = catalogue().songs.find((song) => song.title === title);
  if (!song) throw new Error(`the world has no song called "${title}"`);
  return song;
}

/** Songs that go well with one, other artists first: what every service recommends. */
export function songsLike(song: Song, limit = 25): Song[] {
  const distance = (other: Song): number =>
    (other.album.genre === song.album.genre ? 0 : 4) +
    (other.album.artist === song.album.artist ? 2 : 0) +
    Math.min(other.no, 4) / 2 +
    (numberFor(`${song.id} ${other.id}`) % 100) / 100;
  return catalogue()
    .songs.filter((other) => other !== song && other.title !== song.title)
    .map((other) => ({ other, distance: distance(other) }))
    .sort((a, b) => a.distance - b.distance)
    .slice(0, limit)
    .map(({ other }) => other);
}

function makeCatalogue(): Catalogue {
  const artists = new Map<string, Artist>();
  const albums: Album[] = [];
  const songs: Song[] = [];
  const artistOf = (key: string, genre: string, cover: string): Artist => {
    const known = artists.get(key);
    if (known) return known;
    const artist = {
      id: numberFor(`artist ${key}`),
      name: key.replace('²', ''),
      channel: `UC${codeFor(`channel ${key}`, 22)}`,
      topic: `UC${codeFor(`topic ${key}`, 22)}`,
      genre,
      fans: Math.round(900 * 1.09 ** (numberFor(`fans ${key}`) % 100)),
      picture: portraits[key] ? `artist-${portraits[key]}` : cover,
    };
    artists.set(key, artist);
    return artist;
  };

  for (const [by, title, cover, day, genre, list] of releases) {
    const artist = artistOf(by, genre, cover);
    const album: Album = {
      id: numberFor(`album ${by} ${title}`),
      title,
      artist,
      cover,
      day,
      genre,
      songs: [],
    };
    for (const [index, text] of list.split(' / ').entries()) {
      const [, name = text, guests = '', minutes, rest, explicit] =
        /^(.+?)(?: \+ (.+?))?(?: (\d+):(\d\d))?( E)?$/.exec(text) ?? [];
      const credited = [by, ...guests.split(', ')].filter((key) => key && key !== 'Various Artists');
      album.songs.push({
        id: numberFor(`song ${by} ${title} ${name}`),
        title: name,
        artists: credited.map((key) => artistOf(key, genre, cover)),
        album,
        no: index + 1,
        seconds: minutes ? Number(minutes) * 60 + Number(rest) : 90 + (numberFor(`length ${name}`) % 240),
        isExplicit: Boolean(explicit),
        pitch: 180 + 3 * (songs.length + index),
      });
    }
    albums.push(album);
    songs.push(...album.songs);
  }
  return { artists: [...artists.values()], albums, songs, ...addUploads(songs) };
}

const portraits: Record<string, string> = {
  'Maren Oriel': 'maren',
  'Osei Lindqvist': 'osei',
  'Juno Marsh': 'juno',
  'Kite Republic': 'kite',
  'Tomasz Wren': 'tomas',
  'Ines Valdour': 'ines',
  'Dorothea Vane': 'dorothea',
  'Mirelle Oduya': 'mirelle',
  'Noor Halvorsen': 'noor',
  'Ottilie Marsh': 'ottilie',
  'Tomo Virta': 'tomo',
  'Kestrel Yard': 'kestrel',
  'Cassia Lund': 'cassia',
  'Ines Caldera': 'caldera',
};
