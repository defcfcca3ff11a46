/** The Discord client of this computer, as far as its local socket goes. It shares none of the protocol's code with the host. */

import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, rmSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { ipcPaths } from '../../../host/discord/endpoints';

/** The applications that Discord knows: the product's, and one that a listener made. */
export const DISCORD_ID = '100000000000000001';
export const OWN_DISCORD_ID = '200000000000000002';

export interface Status {
  details: string;
  state?: string;
  timestamps?: { start: number; end?: number };
  buttons?: { label: string; url: string }[];
  [field: string]: unknown;
}

export class DiscordClient {
  /** What the profile shows; it goes with the connection that set it. */
  status: Status | null = null;
  /** The application of each handshake, and each activity that was sent, oldest first. */
  readonly handshakes: string[] = [];
  readonly activities: object[] = [];
  private readonly sockets = new Set<Socket>();
  private shownBy: Socket | undefined;
  private readonly server = createServer((socket) => this.serve(socket));

  constructor(
    readonly path = join(process.env.XDG_RUNTIME_DIR ?? '/tmp', 'discord-ipc-0'),
    private readonly onChange?: (status: Status | null) => void,
  ) {}

  async start(): Promise<this> {
    await once(this.server.listen(this.path), 'listening');
    return this;
  }

  async quit(): Promise<void> {
    for (const socket of this.sockets) socket.destroy();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private serve(socket: Socket): void {
    let bytes = Buffer.alloc(0);
    this.sockets.add(socket);
    socket.on('error', () => {});
    socket.on('close', () => {
      this.sockets.delete(socket);
      if (socket === this.shownBy) this.show(null, undefined);
    });
    socket.on('data', (more: Buffer) => {
      bytes = Buffer.concat([bytes, more]);
      while (bytes.length >= 8 && bytes.length >= 8 + bytes.readUInt32LE(4)) {
        const end = 8 + bytes.readUInt32LE(4);
        const message = JSON.parse(bytes.subarray(8, end).toString());
        if (bytes.readUInt32LE(0) === 0) this.greet(socket, message);
        else if (message.cmd === 'SET_ACTIVITY')
          this.setActivity(socket, message.args.activity, message.nonce);
        bytes = bytes.subarray(end);
      }
    });
  }

  private greet(socket: Socket, { v, client_id: id }: { v: number; client_id: string }): void {
    this.handshakes.push(id);
    if (v !== 1 || ![DISCORD_ID, OWN_DISCORD_ID].includes(id)) {
      socket.end(frame(2, '{"code":4000,"message":"Invalid Client ID"}'));
      return;
    }
    // A ping and a broken frame come first, and the answer in two parts.
    const ready = frame(1, '{"cmd":"DISPATCH","data":{"v":1,"user":{"username":"zoé"}},"evt":"READY"}');
    socket.write(Buffer.concat([frame(3, '{}'), frame(1, '{"evt":'), ready.subarray(0, 12)]));
    setTimeout(() => socket.write(ready.subarray(12)), 5);
  }

  private setActivity(socket: Socket, activity: Partial<Status>, nonce: string): void {
    this.activities.push(activity);
    const { details, state, buttons = [] } = activity;
    const isRefused =
      [details, state].some((line) => line !== undefined && (line.length < 2 || line.length > 128)) ||
      buttons.length > 2;
    if (!isRefused) this.show(details ? { ...activity, details } : null, socket);
    socket.write(frame(1, JSON.stringify({ cmd: 'SET_ACTIVITY', evt: isRefused ? 'ERROR' : null, nonce })));
  }

  private show(status: Status | null, by: Socket | undefined): void {
    const hasChanged = JSON.stringify(status) !== JSON.stringify(this.status);
    this.status = status;
    this.shownBy = by;
    if (hasChanged) this.onChange?.(status);
  }
}

/** For somebody who tries things by hand: prints the status in the terminal. A real Discord keeps its place. */
export async function startDiscordInTerminal(): Promise<void> {
  const client = new DiscordClient(undefined, (status) => console.log('Discord:', status ?? 'no status'));
  const probe = connect(client.path);
  const isTaken = await once(probe, 'connect').then(Boolean, () => false);
  probe.destroy();
  if (isTaken) return;
  const remove = () => rmSync(client.path, { force: true });
  remove();
  await client.start();
  process.on('exit', remove);
}

/** Sockets are files, which a network of its own doesn't keep away: a test would talk to this machine's Discord. */
export function hideOtherDiscords(): void {
  for (const path of ipcPaths().filter(existsSync)) execFileSync('mount', ['--bind', '/dev/null', path]);
}

function frame(opcode: number, text: string): Buffer {
  const bytes = Buffer.concat([Buffer.alloc(8), Buffer.from(text)]);
  bytes.writeUInt32LE(opcode, 0);
  bytes.writeUInt32LE(bytes.length - 8, 4);
  return bytes;
}
