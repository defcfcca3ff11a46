import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** What a second copy hands to the running one. */
export interface SecondCopy {
  argv: string[];
  cwd: string;
  data: unknown;
}

/** Sends the copy's message to the socket of a running one; exit code 0 tells that somebody took it. */
const messenger = `
  const socket = require('net').connect(process.argv[1], () => socket.end(process.argv[2]));
  socket.setTimeout(3000, () => process.exit(1)).on('error', () => process.exit(1));
  socket.on('data', () => process.exit(0)).on('close', () => process.exit(1));`;

export class SingleInstance {
  private server: Server | undefined;
  private readonly lockFile: string;
  private readonly address: string;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    this.lockFile = join(folder, 'instance.lock');
    const name = `selvo-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
    this.address = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`);
  }

  /** Electron answers this call at once, so the running copy is asked through a short program. */
  take(data: unknown, onSecondCopy: (copy: SecondCopy) => void): boolean {
    if (this.server) return true;
    while (!this.claim()) {
      if (this.isHeld() && this.tell(data)) return false;
      // Its holder fell over.
      rmSync(this.lockFile, { force: true });
    }
    if (process.platform !== 'win32') rmSync(this.address, { force: true });
    this.server = createServer({ allowHalfOpen: true }, (socket) => {
      let text = '';
      socket.setEncoding('utf8');
      socket.on('data', (piece) => {
        text += piece;
      });
      socket.on('end', () => {
        socket.end('taken');
        onSecondCopy(JSON.parse(text));
      });
      socket.on('error', () => {});
    });
    this.server.listen(this.address);
    this.server.unref();
    return true;
  }

  release(): void {
    if (!this.server) return;
    this.server.close();
    this.server = undefined;
    rmSync(this.lockFile, { force: true });
  }

  /** Of two copies that start together, only one makes the file. */
  private claim(): boolean {
    try {
      writeFileSync(this.lockFile, String(process.pid), { flag: 'wx' });
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
      throw error;
    }
  }

  private isHeld(): boolean {
    try {
      process.kill(Number(readFileSync(this.lockFile, 'utf8')), 0);
      return true;
    } catch {
      return false;
    }
  }

  private tell(data: unknown): boolean {
    const copy: SecondCopy = { argv: process.argv, cwd: process.cwd(), data };
    const args = ['-e', messenger, this.address, JSON.stringify(copy)];
    return spawnSync(process.execPath, args, { stdio: 'ignore' }).status === 0;
  }
}
