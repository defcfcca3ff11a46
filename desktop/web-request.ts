/** A request that the browser holds until it is told what to do. */
export interface PausedRequest {
  requestId: string;
  frameId: string;
  resourceType: string;
  redirectedRequestId?: string;
  request: { url: string; method: string; headers: Record<string, string> };
}

type Listener = (
  details: { id: number; url: string; method: string; resourceType: string; referrer: string },
  answer: (response: { cancel?: boolean }) => void,
) => void;

/** The browser's names for what is asked for, and Electron's. */
const RESOURCE_TYPES: Record<string, string> = {
  Stylesheet: 'stylesheet',
  Script: 'script',
  Image: 'image',
  Font: 'font',
  Media: 'media',
  XHR: 'xhr',
  Fetch: 'xhr',
  Ping: 'ping',
  CSPViolationReport: 'cspReport',
};

/** A partition's request filter. It has to be set before the partition's page opens, and sees no web socket. */
export class WebRequest {
  private listener: Listener | null = null;
  private lastId = 0;

  onBeforeRequest(listener: Listener | null): void {
    this.listener = listener;
  }

  get isWatched(): boolean {
    return this.listener !== null;
  }

  async cancels({ request, resourceType }: PausedRequest, isMainFrame: boolean): Promise<boolean> {
    const { listener } = this;
    if (!listener) return false;
    const frameType = isMainFrame ? 'mainFrame' : 'subFrame';
    const details = {
      id: ++this.lastId,
      url: request.url,
      method: request.method,
      resourceType: resourceType === 'Document' ? frameType : (RESOURCE_TYPES[resourceType] ?? 'other'),
      referrer: request.headers.Referer ?? '',
    };
    return await new Promise((resolve) => listener(details, ({ cancel = false }) => resolve(cancel)));
  }
}
