import { Contents } from './contents';
import { type IpcEvent, ipcMain } from './ipc';
import type { PageMessage } from './page-side';

/** Key of the function in a page that receives the host's messages. */
export const inbox = '__selvo_receive';

/** One of the application's own pages, and the messages between it and the host. */
export abstract class BridgedContents extends Contents {
  abstract executeJavaScript(code: string): Promise<unknown>;
  abstract loadURL(url: string): Promise<void>;

  isFrame = (id: unknown): boolean => id === this.shown.frame;
  isContext = (id: unknown): boolean => id === this.shown.context;

  useContext(id: number): void {
    this.shown.context = id;
  }

  send(channel: string, ...args: unknown[]): void {
    this.deliver({ channel, args });
  }

  take(message: PageMessage): void {
    if (message.kind === 'send') {
      ipcMain.emit(message.channel, this.event(), ...unpack(message.args));
    } else if (message.kind === 'invoke') {
      const { id, channel, args } = message;
      ipcMain.answer(this.event(), channel, unpack(args)).then(
        (value) => this.deliver({ id, value }),
        (error) => this.deliver({ id, error: `Error invoking remote method '${channel}': ${error}` }),
      );
    } else if (message.kind === 'navigate') {
      if (this.mayGo('will-navigate', message.url)) this.loadURL(message.url).catch(() => {});
    } else if (message.kind === 'open') {
      this.openHandler({ url: message.url });
    }
  }

  /** A message whose answer the page waits for. */
  takeWaiting({ channel, args }: { channel: string; args: unknown[] }): Promise<unknown> {
    return new Promise((resolve) => {
      const event = Object.defineProperty(this.event(), 'returnValue', { set: resolve });
      if (!ipcMain.emit(channel, event, ...unpack(args))) resolve(undefined);
    });
  }

  private deliver(message: unknown): void {
    // A page that is just leaving has nobody to take the message.
    this.executeJavaScript(`globalThis.${inbox}?.(${JSON.stringify(message)}), 0`).catch(() => {});
  }

  private event(): IpcEvent {
    return { sender: this, senderFrame: { url: this.shown.url } };
  }
}

function unpack(args: unknown[]): unknown[] {
  return args.map((value) => (isMissing(value) ? undefined : value));
}

function isMissing(value: unknown): boolean {
  return typeof value === 'object' && value !== null && '$missing' in value;
}
