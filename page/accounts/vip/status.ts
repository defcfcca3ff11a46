/** The account's VIP status in words. */

import { signedInAccount } from '../account/client';
import { rights } from '../account/rights';
import { isVip } from './allowance';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

export function vipStatus(): { name: string; hint: string } {
  if (!signedInAccount()) {
    const hint = 'Connecte-toi à ton compte SELVO pour voir ton statut : le VIP est lié au compte.';
    return { name: 'Tu n’es pas VIP', hint };
  }
  // Also of rights that are no longer usable: an ended VIP still shows its date.
  const { state, expiresAt: end = 0 } = rights()?.vip ?? {};
  if (isVip()) {
    const untilEnd = end ? `${remainingTime(end)} · jusqu’au ${endDate(end)}` : 'VIP actif';
    return { name: 'VIP actif', hint: state === 'permanent' ? 'VIP à vie' : untilEnd };
  }
  return {
    name: state === 'expired' ? 'Tu n’es plus VIP' : 'Tu n’es pas VIP',
    hint:
      state === 'expired' && end
        ? `Ton VIP a pris fin le ${endDate(end)}. Tes données sont toutes là ; seules les nouvelles créations au-delà des limites gratuites attendent le VIP.`
        : 'Le compte gratuit donne accès à tout Selvo, avec quelques limites. Le VIP les lève.',
  };
}

function remainingTime(end: number): string {
  const left = end - Date.now();
  if (left <= 0) return 'Se termine maintenant';
  const days = Math.round(left / DAY_MS);
  const [count, unit] = days >= 1 ? [days, 'jour'] : [Math.max(1, Math.trunc(left / HOUR_MS)), 'heure'];
  return `Encore ${count} ${unit}${count > 1 ? 's' : ''}`;
}

function endDate(end: number): string {
  return new Date(end).toLocaleDateString('fr-FR', { day: 'numeric', month: 'long', year: 'numeric' });
}
