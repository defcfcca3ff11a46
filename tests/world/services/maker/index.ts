import type { Service } from '../../web';
import { accountRoutes } from './accounts';
import { animeRoutes } from './anime';
import { audienceRoutes } from './audience';
import { filmRoutes } from './film-site';
import { MAKER } from './known';
import { newsRoutes } from './news';
import { type Routes, refuse } from './routes';
import { syncRoutes } from './sync';

const routes: Routes = {
  ...accountRoutes,
  ...audienceRoutes,
  ...newsRoutes,
  ...syncRoutes,
  ...filmRoutes,
  ...animeRoutes,
};

/** The maker's own server. */
export const maker: Service = {
  hosts: [MAKER],
  openToPages: true,
  answer(ask) {
    const asked = `${ask.method} ${ask.path}`;
    const below = Object.keys(routes).find((key) => key.endsWith('*') && asked.startsWith(key.slice(0, -1)));
    const route = routes[asked] ?? (below ? routes[below] : undefined);
    let body: Record<string, unknown> = {};
    try {
      if (ask.headers['content-type']?.includes('json')) body = { ...JSON.parse(ask.body) };
    } catch {
      return refuse(400, 'This is no JSON.');
    }
    return route?.(ask, body);
  },
};
