import type { Engine } from '../engine';

const NAME = 'selvoPresses';

const LISTEN = `if (window === top) {
  for (const [event, type] of [['pointerdown', 'mouseDown'], ['keydown', 'rawKeyDown']])
    addEventListener(event, ({ isTrusted }) => isTrusted && ${NAME}(type), true);
  for (const type of ['focus', 'blur']) addEventListener(type, () => ${NAME}(type));
  document.addEventListener('fullscreenchange', () => ${NAME}(document.fullscreenElement ? 'filled' : 'left'));
}`;

/**
 * Tells of a person's presses on a site's page, of its window's focus, and of full screen. It listens in a script
 * world that the site can't reach.
 */
export async function followPresses(engine: Engine, hear: (type: string) => void): Promise<void> {
  engine.devtools.on('Runtime.bindingCalled', ({ name, payload }) => name === NAME && hear(String(payload)));
  await Promise.all([
    engine.send('Runtime.addBinding', { name: NAME, executionContextName: NAME }),
    engine.send('Page.addScriptToEvaluateOnNewDocument', { source: LISTEN, worldName: NAME }),
  ]);
}
