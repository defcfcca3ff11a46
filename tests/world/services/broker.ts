import type { Server } from 'node:http';
import { createRequire } from 'node:module';
import { resolve } from 'node:path';
import type { Service } from '../web';

let running: Promise<Server> | undefined;

/** The broker at which linked devices find each other. It is the real one, started by its first caller. */
export const broker: Service = {
  hosts: ['0.peerjs.com'],
  answer: () => undefined,
  async upgrade(request, socket, head) {
    running ??= start();
    (await running).emit('upgrade', request, socket, head);
  },
};

function start(): Promise<Server> {
  // The world runs from a copy outside the project, where no package is found by name.
  const { PeerServer }: typeof import('peer') = createRequire(resolve('package.json'))('peer');
  return new Promise((started) => PeerServer({ host: '127.0.0.1', port: 0 }, started));
}
