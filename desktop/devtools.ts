import type { Readable, Writable } from 'node:stream';

type Params = Record<string, unknown>;

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: Params;
  result?: Params;
  error?: { message: string };
}

/** The session is the one that the event came from; the browser's own has none. */
type Listener = (params: Params, sessionId: string | undefined) => void;

/** Speaks the DevTools protocol with a browser over its debugging pipe. */
export class DevTools {
  private lastId = 0;
  private readonly waiting = new Map<
    number,
    { resolve: (result: Params) => void; reject: (e: Error) => void }
  >();
  private readonly listeners = new Map<string, Set<Listener>>();
  private rest: Buffer = Buffer.alloc(0);

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (piece: Buffer) => this.read(piece));
    input.on('close', () => this.end());
    // A browser that has gone answers a write with an error; the requests in flight are ended by `end`.
    output.on('error', () => {});
  }

  send(method: string, params: Params = {}, sessionId?: string): Promise<Params> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject: (e) => reject(new Error(`${method}: ${e.message}`)) });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  on(method: string, listener: Listener): void {
    const all = this.listeners.get(method) ?? new Set();
    this.listeners.set(method, all.add(listener));
  }

  private read(piece: Buffer): void {
    this.rest = this.rest.length ? Buffer.concat([this.rest, piece]) : piece;
    let end = this.rest.indexOf(0);
    while (end >= 0) {
      this.take(JSON.parse(this.rest.toString('utf8', 0, end)));
      this.rest = this.rest.subarray(end + 1);
      end = this.rest.indexOf(0);
    }
  }

  private take(message: Message): void {
    if (message.id === undefined) {
      for (const listener of this.listeners.get(message.method ?? '') ?? [])
        listener(message.params ?? {}, message.sessionId);
      return;
    }
    const request = this.waiting.get(message.id);
    this.waiting.delete(message.id);
    if (message.error) request?.reject(new Error(message.error.message));
    else request?.resolve(message.result ?? {});
  }

  private end(): void {
    for (const request of this.waiting.values()) request.reject(new Error('the browser has gone'));
    this.waiting.clear();
  }
}
