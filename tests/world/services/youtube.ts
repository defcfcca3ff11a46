import { catalogue, type Upload } from '../catalogue';
import { codeFor } from '../catalogue/codes';
import { type Ask, json, page, type Reply, redirect, type Service } from '../web';
import { browseLibrary } from './google';
import { formats, mediaAddress, warmUp } from './youtube-media';
import { clock, searchVideos, stillOf } from './youtube-videos';

export const youtube: Service = {
  hosts: ['www.youtube.com', 'youtube.com', 'm.youtube.com', 'youtu.be'],
  answer(ask) {
    const isPage = ask.path === '/' || ask.path === '/results';
    if (isPage && !hasConsented(ask)) return redirect(consentPage(ask.url));
    switch (ask.path) {
      case '/':
        return page(
          `<!doctype html><title>YouTube</title><script>ytcfg.set({"VISITOR_DATA":"${visitor()}"});</script>`,
        );
      case '/results':
        return page(resultsPage(ask.query.get('search_query') ?? ''));
      case '/youtubei/v1/player':
        return player(ask);
      case '/youtubei/v1/browse':
        return browseLibrary(ask);
      case '/oembed':
        return oembed(ask.query.get('url') ?? '');
      default:
        return undefined;
    }
  },
};

/** What a visitor from Europe sees first, whatever page was asked for. */
export const youtubeConsent: Service = {
  hosts: ['consent.youtube.com'],
  answer: () => page('<!doctype html><title>Before you continue to YouTube</title><form action="/save">'),
};

const hasConsented = ({ headers: { cookie = '' } }: Ask): boolean => /\b(SOCS=CA|SAPISID=)/.test(cookie);

function consentPage(asked: URL): string {
  const query = new URLSearchParams({ continue: asked.href, gl: 'FR', m: '0', pc: 'yt', hl: 'en' });
  return `https://consent.youtube.com/m?${query}`;
}

const visitor = (): string => encodeURIComponent(`Cgt${codeFor(String(Date.now()), 16)}==`);

function resultsPage(query: string): string {
  const rows = searchVideos(query).map((video) => ({ videoRenderer: videoRow(video) }));
  const [first] = rows;
  const channel = first && { channelRenderer: { channelId: 'UC', title: { simpleText: query } } };
  const contents = [{ itemSectionRenderer: { contents: [...(channel ? [channel] : []), ...rows] } }];
  const data = {
    contents: {
      twoColumnSearchResultsRenderer: { primaryContents: { sectionListRenderer: { contents } } },
    },
  };
  const text = JSON.stringify(data).replaceAll('<', '\\u003c');
  return `<!doctype html><html><head><title>${encodeURIComponent(query)} - YouTube</title></head><body>
<script nonce="x">var ytInitialData = ${text};</script><script nonce="x">var other = {};</script>
</body></html>`;
}

function videoRow(video: Upload): unknown {
  const browseEndpoint = { browseId: video.by.channel };
  return {
    videoId: video.id,
    thumbnail: {
      thumbnails: [
        {
          url: `${stillOf(video.id, 'hq720')}?sqp=-oaymwEjCOgCEMoBSFryq4qpAxUIARUAAAAA&rs=AOn4CLA`,
          width: 360,
        },
        {
          url: `${stillOf(video.id, 'hq720')}?sqp=-oaymwEcCNAFEJQDSFXyq4qpAw4IARUAAIhC&rs=AOn4CLB`,
          width: 720,
        },
      ],
    },
    title: { runs: [{ text: video.title }] },
    ownerText: { runs: [{ text: video.by.name, navigationEndpoint: { browseEndpoint } }] },
    lengthText: { simpleText: clock(video.seconds) },
    viewCountText: { simpleText: `${video.plays.toLocaleString('en-US')} views` },
    ...(video.song.isExplicit &&
      video.kind === 'song' && { badges: [{ metadataBadgeRenderer: { label: 'Explicit' } }] }),
  };
}

function player({ headers, body }: Ask): Reply {
  const { videoId, context } = JSON.parse(body) as {
    videoId?: string;
    context?: { client?: { clientName?: string } };
  };
  const video = catalogue().videos.find(({ id }) => id === videoId);
  if (!video || video.access === 'gone') {
    return json({ playabilityStatus: { status: 'ERROR', reason: 'Video unavailable' } });
  }
  const isStranger = !headers['x-goog-visitor-id'];
  if (isStranger || video.access === 'login' || context?.client?.clientName !== 'VISIONOS') {
    return json({
      playabilityStatus: { status: 'LOGIN_REQUIRED', reason: 'Sign in to confirm you’re not a bot' },
    });
  }
  warmUp(video);
  const plain = Object.entries(formats).map(([itag, { mimeType }]) => ({
    itag: Number(itag),
    mimeType,
    approxDurationMs: String(video.seconds * 1000),
    url: mediaAddress(video, Number(itag), 'VISIONOS'),
  }));
  // An artist's own video is dubbed: every itag comes once for each language, the original not first.
  const dubbed = plain.flatMap((format) => [
    {
      ...format,
      url: `${format.url}&xtags=acont%3Ddubbed`,
      audioTrack: { id: 'de.3', audioIsDefault: false },
    },
    { ...format, audioTrack: { id: 'en.4', audioIsDefault: true } },
  ]);
  const locked = {
    itag: 141,
    mimeType: 'audio/mp4; codecs="mp4a.40.2"',
    signatureCipher: 's=x&sp=sig&url=y',
  };
  return json({
    playabilityStatus: { status: 'OK', playableInEmbed: true },
    streamingData: {
      expiresInSeconds: '21540',
      adaptiveFormats: [locked, ...(video.kind === 'video' ? dubbed : plain)],
    },
    videoDetails: {
      videoId,
      title: video.title,
      lengthSeconds: String(video.seconds),
      author: video.by.name,
    },
  });
}

function oembed(address: string): Reply {
  const id = /(?:v=|youtu\.be\/|shorts\/)([\w-]{11})/.exec(address)?.[1];
  const video = catalogue().videos.find((video) => video.id === id);
  const headers = { 'access-control-allow-origin': '*' };
  if (!video) return { status: 404, headers, body: 'Not Found' };
  const answer = {
    title: video.title,
    author_name: video.by.name,
    thumbnail_url: stillOf(video.id),
    type: 'video',
  };
  return { headers: { ...headers, 'content-type': 'application/json' }, body: JSON.stringify(answer) };
}
