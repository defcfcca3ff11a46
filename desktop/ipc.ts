import { EventEmitter } from 'node:events';
import type { Contents } from './contents';

/** What a listener learns about the page that sent a message. */
export interface IpcEvent {
  sender: Contents;
  senderFrame: { url: string };
  returnValue?: unknown;
}

type Handler = (event: IpcEvent, ...args: unknown[]) => unknown;

class IpcMain extends EventEmitter {
  private readonly handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    if (this.handlers.has(channel)) throw new Error(`A handler for '${channel}' exists already.`);
    this.handlers.set(channel, handler);
  }

  async answer(event: IpcEvent, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return await handler(event, ...args);
  }
}

export const ipcMain = new IpcMain();
