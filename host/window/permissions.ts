import type { Session } from 'electron';

/** What the application's own pages may use. */
const APP_PERMISSIONS = [
  'fullscreen',
  'clipboard-read',
  'clipboard-sanitized-write',
  'notifications',
  'speaker-selection',
  'pointerLock',
  'keyboardLock',
  'window-management',
  'screen-wake-lock',
];

/** Rules of the storage partition that the application's own pages live in. */
export function setPermissionRules(session: Session): void {
  session.setPermissionRequestHandler((contents, permission, answer, details) => {
    const address = details.requestingUrl || contents.getURL();
    answer(isFile(address) && APP_PERMISSIONS.includes(permission));
  });
  session.setPermissionCheckHandler((contents, permission, origin) => {
    const address = origin || (contents?.getURL() ?? '');
    // As a check, "media" only lets a page list the names of the sound outputs.
    return isFile(address) && (permission === 'media' || APP_PERMISSIONS.includes(permission));
  });
  session.setDevicePermissionHandler(() => false);
}

function isFile(address: string): boolean {
  return URL.canParse(address) && new URL(address).protocol === 'file:';
}
