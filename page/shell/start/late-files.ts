/**
 * What `import()` becomes in a built page. Engines refuse module scripts on `file:` pages, so the build
 * (scripts/page-scripts.ts) writes what is loaded on first need as classic scripts that hand themselves in here.
 */

import { addScript } from './add-script';

type Factory = (module: { exports: unknown }, require: (name: string) => unknown) => void;

interface LateFiles {
  define(name: string, factory: Factory): void;
  /** Gives what the first of the files exports; the others are those that it needs. */
  load(names: [string, ...string[]]): Promise<unknown>;
}

declare global {
  var selvoLateFiles: LateFiles;
}

/** `started` holds the exports of the files that are in the page's own script. */
export function installLateFiles(started: Record<string, unknown>): void {
  const modules = new Map(Object.entries(started).map(([name, exports]) => [name, { exports }]));
  const factories = new Map<string, Factory>();
  const loading = new Map<string, Promise<void>>();

  async function fetchFile(name: string): Promise<void> {
    if (factories.has(name)) return;
    const script = loading.get(name) ?? addScript(`late/${name}`).finally(() => loading.delete(name));
    loading.set(name, script);
    await script;
    if (!factories.has(name)) throw new Error(`The file late/${name} could not be loaded`);
  }

  function exportsOf(path: string): unknown {
    const name = path.replace('./', '');
    let module = modules.get(name);
    if (!module) {
      module = { exports: {} };
      factories.get(name)?.(module, exportsOf);
      modules.set(name, module);
    }
    return module.exports;
  }

  globalThis.selvoLateFiles = {
    define: (name, factory) => factories.set(name, factory),
    async load(names) {
      await Promise.all(names.map(fetchFile));
      return exportsOf(names[0]);
    },
  };
}
