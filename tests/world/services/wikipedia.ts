import { catalogue } from '../catalogue';
import { json, type Service } from '../web';
import { nameOf } from './pictures';
import { biographyOf } from './youtube-music';

export const wikipedia: Service = {
  hosts: ['en.wikipedia.org'],
  answer({ path }) {
    const asked = decodeURIComponent(/^\/api\/rest_v1\/page\/summary\/([^/]+)$/.exec(path)?.[1] ?? '');
    if (asked.includes(' ')) {
      return { status: 303, headers: { location: encodeURIComponent(asked.replaceAll(' ', '_')) } };
    }
    const title = asked.replaceAll('_', ' ');
    const [artist, namesake] = catalogue().artists.filter(
      ({ name }) => name.toLowerCase() === title.toLowerCase(),
    );
    if (!artist) return { status: 404, json: { type: 'Internal error', title: 'Not found.' } };
    if (namesake) return json({ type: 'disambiguation', title, extract: `${title} may refer to:` });
    return json({
      type: 'standard',
      title: artist.name,
      extract: biographyOf(artist).split('\n')[0],
      originalimage: { source: `https://upload.wikimedia.org/${nameOf(artist.picture)}.jpg` },
    });
  },
};
