/** What the site's page says of its episode, and what is remembered of it on this device. */

import { ANIME_SITE } from '../../../shared/anime/site';
import { isRecord } from '../../../shared/outside-values';
import { read, write } from './storage';

export const FINISHED_KEY = 'selvo_finished';
const MAX_FINISHED = 5000;
const PLANNING_KEY = 'selvo_planning';
const PLANNING_MS = 8 * 86_400_000;

/** Null on any page but an episode's. */
export function episodeOnPage() {
  const [, slug, season, numbered] = ANIME_SITE.episodePath.exec(location.pathname) ?? [];
  if (!slug || !season) return null;
  const ep = Number(numbered ?? /\d+/.exec(textOf(ANIME_SITE.episodeTitle))?.[0] ?? 1);
  const id = `${slug}/${season}/${ep}`;
  return {
    id,
    series: textOf(ANIME_SITE.series).slice(0, 120),
    slug,
    season: textOf(ANIME_SITE.season).slice(0, 60) || season,
    ep,
    n: document.querySelectorAll(ANIME_SITE.episodes).length,
    rewatch: finished().includes(id),
    planning: planned().has(slug),
    g: [...document.querySelectorAll(ANIME_SITE.genres)]
      .slice(0, 6)
      .map((genre) => genre.textContent?.trim().slice(0, 30)),
    st: textOf(ANIME_SITE.studio).slice(0, 60),
  };
}

export function languageOnPage(): string {
  const named = textOf(ANIME_SITE.language) || /[a-z]+(?=\W*$)/i.exec(textOf(ANIME_SITE.episodeTitle))?.[0];
  return (named ?? '').toLowerCase().slice(0, 10);
}

export function noteFinished(id: string): void {
  write(FINISHED_KEY, [...finished().filter((other) => other !== id), id].slice(-MAX_FINISHED));
}

export function notePlanning(): void {
  if (!ANIME_SITE.planningPath.test(location.pathname)) return;
  const seen = planned();
  for (const { pathname } of document.querySelectorAll<HTMLAnchorElement>(ANIME_SITE.seriesLinks)) {
    const slug = ANIME_SITE.episodePath.exec(pathname)?.[1];
    if (slug) seen.set(slug, Date.now());
  }
  write(PLANNING_KEY, Object.fromEntries(seen));
}

function finished(): unknown[] {
  const ids = read(FINISHED_KEY);
  return Array.isArray(ids) ? ids : [];
}

function planned(): Map<string, unknown> {
  const seen = read(PLANNING_KEY);
  return new Map(
    Object.entries(isRecord(seen) ? seen : {}).filter(([, at]) => Date.now() - Number(at) < PLANNING_MS),
  );
}

function textOf(selector: string): string {
  return document.querySelector(selector)?.textContent?.trim() ?? '';
}
