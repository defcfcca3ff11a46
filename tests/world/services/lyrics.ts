import { catalogue, credit, type Song } from '../catalogue';
import { lyricsOf, plainLyrics, type SungLine, syncedLyrics } from '../catalogue/lyrics';
import { Finder, shareAsked, wordsOf } from '../catalogue/search';
import { json, page, type Service } from '../web';

let finder: Finder<Song> | undefined;

function findSung(query: string): Song[] {
  finder ??= new Finder(
    catalogue().songs.filter((song) => lyricsOf(song).length > 0),
    (song) => `${song.title} ${credit(song)}`,
    (song, asked) => shareAsked(song.title, asked),
  );
  return finder.find(query);
}

const isSame = (a: string, b: string): boolean => wordsOf(a).join(' ') === wordsOf(b).join(' ');

export const lrclib: Service = {
  hosts: ['lrclib.net'],
  answer({ path, query }) {
    const [title, artist] = [query.get('track_name') ?? '', query.get('artist_name') ?? ''];
    if (path === '/api/search')
      return json(findSung(query.get('q') ?? `${title} ${artist}`).map(lrclibRecord));
    if (path !== '/api/get') return undefined;
    const length = Number(query.get('duration') ?? 0);
    const song = findSung(`${title} ${artist}`).find(
      (song) =>
        isSame(song.title, title) &&
        (isSame(credit(song), artist) || song.artists.some(({ name }) => isSame(name, artist))) &&
        (!length || Math.abs(song.seconds - length) <= 2),
    );
    return song ? json(lrclibRecord(song)) : { status: 404, json: { code: 404, name: 'TrackNotFound' } };
  },
};

const lrclibRecord = (song: Song) => ({
  id: song.id,
  trackName: song.title,
  artistName: credit(song),
  albumName: song.album.title,
  duration: song.seconds,
  instrumental: false,
  plainLyrics: plainLyrics(song),
  // Nobody has timed the lyrics of every fifth song.
  syncedLyrics: song.id % 5 ? syncedLyrics(song) : null,
});

export const genius: Service = {
  hosts: ['genius.com'],
  answer({ path, query }) {
    if (path === '/api/search/song') {
      const hits = findSung(query.get('q') ?? '').map((song) => ({
        result: {
          url: `https://genius.com/${song.id}-lyrics`,
          title: song.title,
          artist_names: song.artists.map(({ name }) => name).join(' & '),
        },
      }));
      return json({ response: { sections: [{ type: 'song', hits }] } });
    }
    const song = catalogue().songs.find(({ id }) => path === `/${id}-lyrics`);
    if (!song) return undefined;
    const lines = plainLyrics(song).split('\n');
    const verses = [lines.slice(0, 8), lines.slice(8)].map((verse) =>
      verse.join('<br/>').replaceAll("'", '&#x27;'),
    );
    return page(`<!doctype html><title>${song.title} Lyrics</title>
<div data-lyrics-container="true"><div data-exclude-from-selection="true">3 Contributors</div>[Verse 1]<br/>${verses[0]}</div>
<div data-lyrics-container="true">[Chorus]<br/><a href="#note"><span>${verses[1]}</span></a></div>`);
  },
};

export const netease: Service = {
  hosts: ['music.163.com'],
  answer({ path, query }) {
    if (path === '/api/search/get') {
      const songs = findSung(query.get('s') ?? '').slice(0, Number(query.get('limit') ?? 8));
      return json({
        result: {
          songs: songs.map((song) => ({
            id: song.id,
            name: song.title,
            duration: song.seconds * 1000,
            artists: song.artists.map(({ name }) => ({ name })),
          })),
        },
      });
    }
    const song = catalogue().songs.find(({ id }) => String(id) === query.get('id'));
    if (path !== '/api/song/lyric' || !song) return undefined;
    const lines = ['{"t":0,"c":[{"tx":"Lyrics: "}]}', ...lyricsOf(song).map(wordTimedLine)];
    return json({ code: 200, lrc: { lyric: syncedLyrics(song) }, yrc: { lyric: lines.join('\n') } });
  },
};

/** NetEase's own form: every word with its start and length, in milliseconds. */
function wordTimedLine({ start, end, text }: SungLine): string {
  const words = text.split(' ');
  const from = Math.round(start * 1000);
  const length = Math.round((end - start) * 1000);
  const each = Math.floor(length / words.length);
  const sung = words.map(
    (word, index) => `(${from + each * index},${each},0)${word}${index < words.length - 1 ? ' ' : ''}`,
  );
  return `[${from},${length}]${sung.join('')}`;
}
