import { join } from 'node:path';
import type { Engine, EngineOptions } from './engine';
import { Partition } from './partition';

type PermissionCheck = (
  contents: unknown,
  permission: string,
  origin: string,
  details: { requestingUrl: string },
) => boolean;

/** Electron's names for what a page may use, and the browser's. */
const permissions: Record<string, string> = {
  'clipboard-read': 'clipboardReadWrite',
  'clipboard-sanitized-write': 'clipboardSanitizedWrite',
  notifications: 'notifications',
  'screen-wake-lock': 'wakeLockScreen',
  'speaker-selection': 'speakerSelection',
  'window-management': 'windowManagement',
};

class Session {
  engine: Engine | undefined;

  /** The browser asks nobody: what the check allows the application's own pages is granted at once. */
  setPermissionCheckHandler(check: PermissionCheck | null): void {
    const allowed = Object.entries(permissions)
      .filter(([name]) => check?.(null, name, 'file:///', { requestingUrl: 'file:///' }))
      .map(([, name]) => name);
    this.engine?.devtools.send('Browser.grantPermissions', { permissions: allowed }).catch(() => {});
  }

  setPermissionRequestHandler(): void {}
  setDevicePermissionHandler(): void {}
  getCacheSize = async (): Promise<number> => 0;
  clearCache = async (): Promise<void> => {};
  clearStorageData = async (): Promise<void> => {};
}

const partitions = new Map<string, Partition>();
let partitionOptions: EngineOptions | undefined;

/** Called once, before the application is told that it is ready: the folder is that of all partitions. */
export function usePartitions(options: EngineOptions): void {
  partitionOptions = options;
}

export async function partitionsSettled(): Promise<void> {
  await Promise.all([...partitions.values()].map((partition) => partition.settled()));
}

function fromPartition(name: string): Partition {
  if (!partitionOptions) throw new Error('Session can only be received when app is ready');
  const lasting = /^persist:([\w-]+)$/.exec(name)?.[1];
  if (!lasting) throw new Error(`Only lasting partitions with plain names exist here, not '${name}'.`);
  const folder = join(partitionOptions.folder, lasting);
  const partition = partitions.get(name) ?? new Partition({ ...partitionOptions, folder });
  partitions.set(name, partition);
  return partition;
}

export const session = { defaultSession: new Session(), fromPartition };
