import { type IpcMainEvent, type IpcMainInvokeEvent, ipcMain, type WebContents } from 'electron';
import {
  type ChannelAnswer,
  type ChannelArgs,
  type ChannelName,
  type ChannelOf,
  channels,
  coerceArgs,
  type Sender,
} from '../../shared/bridge/channels';
import { logError } from '../system/logger';
import { mainWindow } from '../window/main-window';
import { isOwnPage } from '../window/pages';

type Handler<Name extends ChannelName> =
  Name extends ChannelOf<'message'>
    ? (...args: ChannelArgs<Name>) => void
    : (...args: ChannelArgs<Name>) => ChannelAnswer<Name> | Promise<ChannelAnswer<Name>>;

const filmBars = new WeakSet<WebContents>();

export function hearAsFilmBar(page: WebContents): void {
  filmBars.add(page);
}

/**
 * Takes a channel's messages. Those of a page that may not send there are dropped, its requests answered
 * with null.
 */
export function handle<Name extends ChannelName>(name: Name, handler: Handler<Name>): void {
  const { kind, from } = channels[name];
  const act = handler as (...args: unknown[]) => unknown;
  const run = (given: unknown[]) => act(...coerceArgs(name, given));
  if (kind === 'request') {
    ipcMain.handle(name, (event, ...given) => (isHeard(event, from) ? run(given) : null));
    return;
  }
  ipcMain.on(name, (event, ...given) => {
    const answer = isHeard(event, from) ? attempt(name, () => run(given)) : null;
    if (kind !== 'value') return;
    // The page waits until a value is set, whatever happened here.
    const reply = (value: unknown) => {
      event.returnValue = value;
    };
    if (answer instanceof Promise) void answer.catch((error) => failed(name, error)).then(reply);
    else reply(answer);
  });
}

function isHeard(event: IpcMainEvent | IpcMainInvokeEvent, from: Sender): boolean {
  if (!isOwnPage(event.senderFrame?.url ?? '')) return false;
  if (from === 'shell' && filmBars.has(event.sender)) return true;
  return from === 'page' || event.sender === mainWindow()?.webContents;
}

function attempt(name: string, act: () => unknown): unknown {
  try {
    return act();
  } catch (error) {
    return failed(name, error);
  }
}

function failed(name: string, error: unknown): null {
  logError(`Message ${name} failed`, error);
  return null;
}
