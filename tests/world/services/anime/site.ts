import { pictureFile, videoReply } from '../../media';
import { page, redirect, type Service } from '../../web';
import { ANIME_HOST, CASINO_HOST, PLAYER_HOST, SERIES } from './known';
import { episodePage, homePage, planningPage, trailerPage } from './pages';

export const animeSite: Service = {
  hosts: [ANIME_HOST],
  async answer({ path }) {
    const [, section, slug, , episode] = path.split('/');
    const series = SERIES.find((one) => one.slug === slug);
    if (path === '/') return page(homePage());
    if (path === '/planning') return page(planningPage());
    if (path === '/partenaire') return redirect(`https://${CASINO_HOST}/redirect`);
    if (path === '/episode.zip') return { headers: { 'content-disposition': 'attachment' }, body: 'PK' };
    if (path === '/episode.webm') return await videoReply();
    if (series && section === 'catalogue') return page(episodePage(series, Number(episode) || 1));
    if (series && section === 'covers') {
      return { headers: { 'content-type': 'image/jpeg' }, file: await pictureFile(series.slug, 600) };
    }
    return undefined;
  },
};

export const animePlayer: Service = {
  hosts: [PLAYER_HOST],
  answer({ path }) {
    if (path === '/episode.webm') return videoReply();
    return path === '/trailer' ? page(trailerPage()) : undefined;
  },
};
