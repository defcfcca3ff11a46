import type { Service } from '../web';

export const services: Service[] = [
  { hosts: ['www.youtube.com', '*.googlevideo.com'], answer: () => ({ body: 'hello' }) },
];
