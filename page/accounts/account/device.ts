/** How this profile on this computer is known to the account and to linked devices. */

const KEY = 'plovik_sync_device';
const SYSTEMS = [
  ['Windows', 'Windows PC'],
  ['Mac', 'Mac'],
  ['Linux', 'Linux PC'],
] as const;

export interface Device {
  id: string;
  name: string;
}

/** The id is made at the first need, and stays. */
export function thisDevice(): Device {
  let id = localStorage.getItem(KEY);
  if (!id) {
    id = crypto.randomUUID().replaceAll('-', '').slice(0, 16);
    localStorage.setItem(KEY, id);
  }
  return { id, name: SYSTEMS.find(([word]) => navigator.userAgent.includes(word))?.[1] ?? 'PC' };
}
