import type { Engine, ScriptContext } from '../engine';

/** A frame of a site's page, with the document that it shows now. */
export class SiteFrame {
  origin = 'null';
  private context: ScriptContext | undefined;

  constructor(private readonly all: SiteFrames) {}

  get framesInSubtree(): SiteFrame[] {
    return this === this.all.main ? this.all.list() : [this];
  }

  async executeJavaScript(code: string, userGesture = false): Promise<unknown> {
    if (!this.context || !this.all.engine) throw new Error('Render frame was disposed');
    return await this.all.engine.evaluate(code, { ...this.context, userGesture });
  }

  runIn(context: ScriptContext, origin: string): void {
    this.context = context;
    this.origin = origin;
  }
}

interface Context {
  id: number;
  origin: string;
  auxData?: { isDefault: boolean; frameId: string };
}

/** Knows every frame of a site's page, also those of other sites, and hears what they write to the console. */
export class SiteFrames {
  readonly main = new SiteFrame(this);
  engine: Engine | undefined;
  /** By session and script context. */
  private readonly frames = new Map<string, SiteFrame>();

  list = (): SiteFrame[] => [...new Set(this.frames.values())];

  async follow(engine: Engine, hear: (frame: SiteFrame, message: string) => void): Promise<void> {
    this.engine = engine;
    const { devtools, page } = engine;
    devtools.on('Runtime.executionContextCreated', ({ context }, sessionId) => {
      const { id, origin, auxData } = context as Context;
      if (!auxData?.isDefault) return;
      const frame = auxData.frameId === page.targetId ? this.main : new SiteFrame(this);
      frame.runIn({ contextId: id, sessionId }, origin);
      this.frames.set(`${sessionId} ${id}`, frame);
    });
    devtools.on('Runtime.executionContextDestroyed', ({ executionContextId }, sessionId) => {
      this.frames.delete(`${sessionId} ${executionContextId}`);
    });
    devtools.on('Runtime.executionContextsCleared', (_, sessionId) => this.forget(sessionId));
    devtools.on('Target.detachedFromTarget', ({ sessionId }) => this.forget(sessionId));
    devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if ((targetInfo as { type: string }).type === 'iframe')
        listen(engine, String(sessionId)).catch(() => {});
    });
    devtools.on('Runtime.consoleAPICalled', ({ executionContextId, args }, sessionId) => {
      const frame = this.frames.get(`${sessionId} ${executionContextId}`);
      const parts = (args as { value?: unknown; description?: string }[]).map(
        (arg) => arg.value ?? arg.description,
      );
      if (frame) hear(frame, parts.join(' '));
    });
    await listen(engine, page.sessionId);
  }

  private forget(sessionId: unknown): void {
    for (const key of this.frames.keys()) if (key.startsWith(`${sessionId} `)) this.frames.delete(key);
  }
}

async function listen({ devtools }: Engine, sessionId: string): Promise<void> {
  const inner = {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'iframe' }],
  };
  await Promise.all([
    devtools.send('Runtime.enable', {}, sessionId),
    devtools.send('Target.setAutoAttach', inner, sessionId),
  ]);
}
