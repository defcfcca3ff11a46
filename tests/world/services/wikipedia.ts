import { catalogue } from '../catalogue';
import { json, type Service } from '../web';
import { nameOf } from './pictures';
import { biographyOf } from './youtube-music';

const PICTURES = 'https://upload.wikimedia.org/wikipedia/commons';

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
    const picture = `${nameOf(artist.picture)}.jpg`;
    return json({
      type: 'standard',
      title: artist.name,
      extract: biographyOf(artist).split('\n')[0],
      thumbnail: { source: `${PICTURES}/thumb/a/ab/${picture}/330px-${picture}`, width: 330, height: 330 },
      originalimage: { source: `${PICTURES}/a/ab/${picture}`, width: 6000, height: 6000 },
    });
  },
};
