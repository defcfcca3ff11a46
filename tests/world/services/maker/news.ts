/** The bell's news, and the downloads that Settings link to. */

import { page } from '../../web';
import type { Routes } from './routes';

const items = [
  null,
  {
    id: 31,
    title: 'Forêts de varech',
    text: 'Un nouveau documentaire t’attend dans Culture.',
    page: '/culture',
  },
  {
    id: 'n30',
    title: 'Dix astuces pour ta musique',
    text: 'Karaoké, égaliseur, radio : <b>tout</b> y est.',
    page: '/aide/musique',
  },
  { id: 'n29', text: 'Un brouillon sans titre.' },
  { id: 'n28', title: 'Maintenance dimanche de 4 h à 5 h', text: null, page: null },
];

export const newsRoutes: Routes = {
  'GET /api/news': () => ({ json: { items } }),
  'GET /telecharger/*': () => page('<!doctype html><meta charset="utf-8"><title>Télécharger · Selvo</title>'),
};
