/** The row that chooses how much the computer spends on what isn't the music itself. */

import { SelvoPerf } from '../../page/shell/device/perf';
import { byId } from '../../page/shell/elements';
import { on } from '../../page/shell/events';
import { settingRow } from '../../page/shell/settings/rows';
import { reset } from '../../page/shell/storage/settings';
import { radioGroup } from './radio-group';

const TIERS = { eco: 'Économe', balanced: 'Équilibré', max: 'Maximum' };
const USUAL_REFRESH = 60;

export function showDeviceProfile(): void {
  if (byId('setting-device-profile')) return;
  const name = 'Profil de l’appareil';
  const { element, mark } = radioGroup(name, [['auto', ''], ...Object.entries(TIERS)], choose);
  const row = settingRow(name, describe());
  row.id = 'setting-device-profile';
  row.lang = 'fr';
  row.dataset.noI18n = '';
  row.classList.add('stacked');
  row.append(element);
  byId('btn-perf-mode')?.closest('.setting-item')?.before(row);

  const paint = () => {
    element.firstElementChild?.replaceChildren(`Automatique (${TIERS[SelvoPerf.auto]})`);
    row.querySelector('.setting-hint')?.replaceChildren(describe());
    mark(SelvoPerf.chosen);
  };
  paint();
  on('selvo:perf', paint);
}

function choose(tier: string): void {
  // Chosen by hand, these two would win over the profile.
  reset('frameRate', 'performance');
  SelvoPerf.set(tier);
}

function describe(): string {
  const { cores, ramGB, gpu, gpuCompositing, refresh = 0 } = SelvoPerf.machine;
  const facts = [
    cores && `${cores} ${cores > 1 ? 'cœurs' : 'cœur'}`,
    ramGB && `${Math.round(ramGB)} Go de mémoire`,
    gpu,
    gpuCompositing === false && 'sans accélération graphique',
    refresh > USUAL_REFRESH && `écran à ${Math.round(refresh)} Hz`,
    `profil en vigueur : ${TIERS[SelvoPerf.tier]}`,
  ];
  return facts.filter(Boolean).join(' · ');
}
