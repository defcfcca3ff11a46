import { isRecord } from '../../../shared/outside-values';
import type { SiteView } from '../site-view';
import type { AdFilter } from './ad-filter';

const MAX_NAMES = 5000;

/** The lists have tens of thousands of rules for any site; a page gets those that name something it has. */
const NAMES_ON_PAGE = `({
  classes: [...new Set([...document.querySelectorAll('[class]')].flatMap((one) => [...one.classList]))],
  ids: [...document.querySelectorAll('[id]')].map((one) => one.id),
})`;

/** Hides the banners that are part of the site's own pages. */
export async function hideAds(site: SiteView, filter: AdFilter): Promise<void> {
  const names = await site.run(NAMES_ON_PAGE);
  if (!isRecord(names)) return;
  site.setStyle('ads', await filter.hidingSheet(site.state.url, texts(names.classes), texts(names.ids)));
}

function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.slice(0, MAX_NAMES).filter((one) => typeof one === 'string') : [];
}
