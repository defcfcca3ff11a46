import { Contents } from './contents';
import type { Engine } from './engine';

/** The page of a partition's window: an outside site. It has no bridge, and nothing of ours runs in it. */
export class SiteContents extends Contents {
  /** The host's own load isn't put before the host. */
  private isHostLoad = false;

  constructor(private readonly started: Promise<Engine>) {
    super();
  }

  async open(): Promise<void> {
    const engine = await this.started;
    const { devtools } = engine;
    this.followLoads(engine);
    devtools.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const isMainFrame = frameId === this.shown.frame;
      if (isMainFrame) this.shown.url = String(url);
      this.emit('did-navigate-in-page', {}, url, isMainFrame);
    });
    // The new page itself is closed by the engine.
    devtools.on('Page.windowOpen', ({ url }) => this.openHandler({ url: String(url) }));
    devtools.on('Fetch.requestPaused', (request) => this.decide(engine, request));
    await Promise.all([
      engine.send('Page.enable'),
      engine.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    ]);
  }

  async loadURL(url: string): Promise<void> {
    this.isHostLoad = true;
    await this.navigate(await this.started, url);
  }

  /** A document's request that is aborted leaves the page as it is. */
  private decide(engine: Engine, paused: Record<string, unknown>): void {
    const { requestId, frameId, request, redirectedRequestId } = paused;
    const { url } = request as { url: string };
    let goes = true;
    if (redirectedRequestId) {
      goes = this.mayGo('will-redirect', url);
    } else if (frameId === engine.page.targetId) {
      goes = this.isHostLoad || this.mayGo('will-navigate', url);
      if (goes && !this.isHostLoad) this.startLoading();
      this.isHostLoad = false;
    }
    const answered = goes
      ? engine.send('Fetch.continueRequest', { requestId })
      : engine.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    answered.catch(() => {});
  }
}
