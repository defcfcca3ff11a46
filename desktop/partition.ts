import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import type { Cookie, CookiesSetDetails } from 'electron';
import { isFor, readCookies, writeCookies } from './cookies';
import { Engine, type EngineOptions } from './engine';

/** Electron neither asks the person for permissions nor tries https in place of http. */
const siteSwitches = ['--deny-permission-prompts', '--disable-features=HttpsUpgrades'];

/**
 * A lasting storage partition: a browser of its own, in a folder of its own. It runs while the partition has a
 * window, and unseen for a moment when its cookies have to be read from disk or written there.
 */
export class Partition {
  private userAgent = '';
  private shown: Engine | undefined;
  /** The cookies as the browser left them; nothing changes them until it runs again. */
  private jar: Cookie[] | undefined;
  /** Cookies that are set together share one start of the browser. */
  private readonly unwritten: CookiesSetDetails[] = [];
  private written = Promise.resolve();
  private lastTurn: Promise<unknown> = Promise.resolve();

  constructor(private readonly options: EngineOptions) {}

  readonly cookies = {
    get: async ({ name }: { name?: string }): Promise<Cookie[]> =>
      (await this.liveCookies()).filter((cookie) => name === undefined || cookie.name === name),
    set: (cookie: CookiesSetDetails): Promise<void> => {
      if (this.unwritten.push(cookie) === 1)
        this.written = this.inTurn(() => this.write(this.unwritten.splice(0)));
      return this.written;
    },
  };

  setUserAgent(userAgent: string): void {
    this.userAgent = userAgent;
  }

  // Everything is refused here, whatever the handlers would say.
  setPermissionRequestHandler(): void {}
  setPermissionCheckHandler(): void {}

  /** Carries the partition's name and cookies; cookies that the answer sets are not kept. */
  async fetch(address: string, init: RequestInit = {}): Promise<Response> {
    const url = new URL(address);
    const headers = new Headers(init.headers);
    const cookies = init.credentials === 'include' ? await this.liveCookies() : [];
    const sent = cookies.filter((cookie) => isFor(url, cookie)).map(({ name, value }) => `${name}=${value}`);
    if (sent.length) headers.set('Cookie', sent.join('; '));
    if (this.userAgent) headers.set('User-Agent', this.userAgent);
    return await fetch(url, { ...init, headers });
  }

  clearStorageData(): Promise<void> {
    return this.inTurn(async () => {
      this.jar = undefined;
      if (!this.shown) return await rm(this.options.folder, { recursive: true, force: true, maxRetries: 5 });
      await this.shown.devtools.send('Storage.clearCookies');
      await this.shown.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' });
    });
  }

  openWindow(): Promise<Engine> {
    return this.inTurn(async () => {
      if (this.shown) throw new Error('A partition has one window at a time.');
      this.shown = await this.start({ unseen: false });
      return this.shown;
    });
  }

  /** Takes what `openWindow` gave, so that a window that was refused closes no other. */
  closeWindow(opened: Promise<Engine>): void {
    void this.inTurn(async () => {
      const engine = await opened;
      this.shown = undefined;
      await this.leave(engine);
    });
  }

  /** Resolves once the browser of a closed window has written everything down. */
  async settled(): Promise<void> {
    await this.lastTurn;
  }

  private async liveCookies(): Promise<Cookie[]> {
    const all = await this.inTurn(async () => {
      if (this.shown) return await readCookies(this.shown);
      if (!this.jar && existsSync(this.options.folder)) await this.leave(await this.start({ unseen: true }));
      return this.jar ?? [];
    });
    return all.filter(({ expirationDate }) => !expirationDate || expirationDate * 1000 > Date.now());
  }

  private async write(cookies: CookiesSetDetails[]): Promise<void> {
    if (this.shown) return await writeCookies(this.shown, cookies);
    const engine = await this.start({ unseen: true });
    await writeCookies(engine, cookies).finally(() => this.leave(engine));
  }

  private async start({ unseen }: { unseen: boolean }): Promise<Engine> {
    const { folder, switches } = this.options;
    await mkdir(folder, { recursive: true, mode: 0o700 });
    // The application's debugging port is taken; this browser names its own in its folder.
    const inherited = switches.map((item) => item.replace(/^(--remote-debugging-port)=.*/, '$1=0'));
    const identity = this.userAgent ? [`--user-agent=${this.userAgent}`] : [];
    return await Engine.start({ folder, unseen, switches: [...inherited, ...siteSwitches, ...identity] });
  }

  private async leave(engine: Engine): Promise<void> {
    // A browser that the person closed can't be asked any more.
    this.jar = await readCookies(engine).catch(() => undefined);
    await engine.close();
  }

  /** A folder takes one browser at a time. */
  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = this.lastTurn.then(work);
    this.lastTurn = turn.catch(() => {});
    return turn;
  }
}
