/** What the look asks of rooms that are still to be built; each function then becomes a re-export from there. */

import { showToast } from '../shell/toasts';
import { analyzeCover } from './cover/cover-analysis';

// page/accounts

/** Explains a right that the account lacks. */
export function showVipWindow(_reason: 'theme.custom'): void {
  showToast('Couleurs réservées aux VIP');
}

// page/library

/** A cover's two most frequent colours. */
export async function getCoverDominantColors(address: string): Promise<[string, string]> {
  const { accent, accent2 } = await analyzeCover(address);
  return [accent, accent2];
}
