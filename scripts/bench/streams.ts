import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync, writeFileSync } from 'node:fs';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import type { StreamInfo } from '../../shared/api';
import { rerankTracks } from '../../shared/songs/search-rank';
import { pickStreamSrc } from '../../shared/stream-source';
import { catalogue, type Upload } from '../../tests/world/catalogue';
import { world } from '../../tests/world/control';
import { clients } from '../../tests/world/services/youtube-media';
import { type Measure, median, middleOf, type Pair, times } from './figure';
import { withServer } from './opened';
import { makeSounds } from './songs';

const agents = {
  'http:': new http.Agent({ keepAlive: true }),
  'https:': new https.Agent({ keepAlive: true }),
};
const SERVICE_MS = 200;
const LARGE_FILE = 256 * 2 ** 20;

/** How quickly songs get from the services to a player, and how quickly a search is put in order. */
export const streams: Measure[] = [
  {
    figures: [
      {
        label: 'A remembered stream until its first byte',
        against: 'one plain request to the media host',
        aim: { atMost: 3 },
      },
      {
        label: 'A first lookup until the first byte',
        against: "the services' own answer times",
        aim: { atMost: 1.1 },
      },
    ],
    take: () =>
      withServer(async (server) => {
        const play = (song: Upload) => firstByteOf(server('/api/stream-info', songQuery(song)));
        const songs = catalogue().videos.filter(({ kind, access }) => kind === 'song' && access === 'open');
        await makeSounds(songs.slice(0, 15));
        return [await rememberedStream(songs.slice(0, 5), play), await firstLookup(songs.slice(5, 15), play)];
      }),
  },
  {
    figures: [
      {
        label: 'Throughput of the audio proxy',
        against: 'a plain pipe',
        aim: { atLeast: 0.8 },
        unit: 'MB/s',
      },
    ],
    take: () =>
      withServer(async (server) => [await throughput((url) => server('/api/audio-proxy', { url }))]),
  },
  {
    figures: [
      {
        label: 'Putting 200 search results in order',
        against: 'writing and reading them as JSON',
        aim: { atMost: 10 },
      },
    ],
    take: async () => [ranking()],
  },
];

function songQuery({ id, title, by, seconds }: Upload): Record<string, string> {
  const url = `https://www.youtube.com/watch?v=${id}`;
  return { id, url, platform: 'youtube', title, artist: by.name, duration: String(seconds) };
}

type Play = (song: Upload) => Promise<{ stream: StreamInfo; milliseconds: number }>;

async function rememberedStream(songs: Upload[], play: Play): Promise<Pair> {
  const ours: number[] = [];
  const plain: number[] = [];
  for (const song of songs) {
    const { stream } = await play(song);
    for (let run = 0; run < 10; run++) {
      const begin = performance.now();
      await readBeginning(stream.streamUrl);
      plain.push(performance.now() - begin);
      ours.push((await play(song)).milliseconds);
    }
  }
  return { ours: median(ours), plain: median(plain) };
}

/** With services that take a while, what remains over their own time is ours. */
async function firstLookup(songs: Upload[], play: Play): Promise<Pair> {
  await world.trouble('*', { delay: SERVICE_MS });
  const pairs: Pair[] = [];
  for (const song of songs) {
    const before = (await world.asked('*')).length;
    const { milliseconds } = await play(song);
    const asked = (await world.asked('*')).length - before;
    pairs.push({ ours: milliseconds, plain: asked * SERVICE_MS });
  }
  return middleOf(pairs);
}

async function firstByteOf(lookup: string): Promise<{ stream: StreamInfo; milliseconds: number }> {
  const begin = performance.now();
  const stream = (await json(await open(lookup))) as StreamInfo;
  await readBeginning(pickStreamSrc(stream));
  return { stream, milliseconds: performance.now() - begin };
}

/** The short range leaves the connection as it is, ready for the next request. */
async function readBeginning(address: string): Promise<void> {
  const answer = await open(address, { range: 'bytes=0-1023', 'user-agent': clients.VISIONOS });
  if (answer.statusCode !== 206) throw new Error(`${address} answered ${answer.statusCode}`);
  await once(answer, 'data');
  answer.resume();
}

async function open(address: string, headers: http.OutgoingHttpHeaders = {}): Promise<IncomingMessage> {
  const isSecure = address.startsWith('https:');
  const agent = agents[isSecure ? 'https:' : 'http:'];
  const request = (isSecure ? https : http).get(address, { headers, agent });
  const [answer] = (await once(request, 'response')) as [IncomingMessage];
  return answer;
}

const plainPipe = `
  const [http, https] = [require('http'), require('https')];
  const server = http.createServer((_, answer) => {
    https.get(process.argv[1], (media) => media.pipe(answer.writeHead(media.statusCode, media.headers)));
  });
  server.listen(0, '127.0.0.1', () => console.log(server.address().port));`;

async function throughput(proxied: (url: string) => string): Promise<Pair> {
  const file = join(tmpdir(), 'large-file');
  writeFileSync(file, Buffer.alloc(LARGE_FILE, 'sound'));
  await world.trouble('media.world.test', { file });
  const address = 'https://media.world.test/large';
  const pipe = spawn(process.execPath, ['-e', plainPipe, address], { stdio: ['ignore', 'pipe', 'inherit'] });
  try {
    const [port] = await once(pipe.stdout, 'data');
    const download = async (from: string) => {
      const begin = performance.now();
      let length = 0;
      for await (const piece of await open(from)) length += piece.length;
      if (length !== LARGE_FILE) throw new Error(`${from} sent ${length} bytes`);
      return performance.now() - begin;
    };
    const runs = await times(7, async () => ({
      plain: await download(`http://127.0.0.1:${Number(port)}`),
      ours: await download(proxied(address)),
    }));
    const speedOf = (milliseconds: number[]) => LARGE_FILE / 2 ** 20 / (median(milliseconds) / 1000);
    return { ours: speedOf(runs.map(({ ours }) => ours)), plain: speedOf(runs.map(({ plain }) => plain)) };
  } finally {
    pipe.kill();
    rmSync(file);
  }
}

function ranking(): Pair {
  const songs = catalogue()
    .videos.slice(0, 200)
    .map((song) => ({ ...songQuery(song), artist: song.by.name, title: song.title }));
  const query = `${songs[80]?.title} ${songs[80]?.artist}`;
  const timeOf = (work: () => unknown) => {
    const runs = Array.from({ length: 60 }, () => {
      const begin = performance.now();
      work();
      return performance.now() - begin;
    });
    return median(runs);
  };
  return {
    ours: timeOf(() => rerankTracks(query, songs)),
    plain: timeOf(() => JSON.parse(JSON.stringify(songs))),
  };
}
