import { page, type Service } from '../../web';
import { AD_HOST, ANIME_HOST, CASINO_HOST } from './known';

const AD_SCRIPT = `
  document.body.insertAdjacentHTML('afterbegin', '<p class="banner" id="ad-script">Gagne 1000 € !</p>');
  addEventListener('click', () => open('https://${CASINO_HOST}/from-ad'));`;

export const adNetwork: Service = {
  hosts: [AD_HOST, CASINO_HOST],
  answer: ({ path }) =>
    path.endsWith('.js')
      ? { headers: { 'content-type': 'text/javascript; charset=utf-8' }, body: AD_SCRIPT }
      : page('<!doctype html><title>Casino</title><h1>Tu as gagné !</h1>'),
};

const LISTS: Record<string, string[]> = {
  '/easylist/easylist.txt': [`||${AD_HOST}^$third-party`, '##.sponsor'],
  '/easylist/easyprivacy.txt': ['/counter/visit?'],
  '/liste_fr.txt': [`${ANIME_HOST}###bandeau`, 'a line that is no rule ##'],
};

export const adLists: Service = {
  hosts: ['easylist.to', 'easylist-downloads.adblockplus.org'],
  answer: ({ path }) =>
    LISTS[path] && { body: ['[Adblock Plus 2.0]', '! Title: List', ...LISTS[path]].join('\n') },
};
