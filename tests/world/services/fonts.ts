import type { Service } from '../web';

/** Every sheet is empty, so the page keeps the font that it brings along. */
export const fonts: Service = {
  hosts: ['fonts.googleapis.com'],
  answer: () => ({ headers: { 'content-type': 'text/css; charset=utf-8' }, body: '' }),
};
