import type { Engine } from './engine';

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

export const session = { defaultSession: new Session() };
