/** The settings of the application as a program on this computer; the host does what they say. */

import { byId } from '../shell/elements';
import { follow } from '../shell/storage/settings';
import { showToast } from '../shell/toasts';
import { Tm } from '../shell/words';
import { addAppIconRow } from './app-icon';

export function setUpDesktop(): void {
  follow('trayOnClose', (isOn) => window.hostAPI?.setTrayOnClose(isOn));
  void setUpHardwareSwitch();
  addAppIconRow();
}

async function setUpHardwareSwitch(): Promise<void> {
  const button = byId('btn-hw-accel');
  button?.addEventListener('click', () => {
    window.hostAPI?.setHwAccel(button.classList.toggle('active'));
    showToast(Tm('Restart SELVO to apply'), 'info');
  });
  const isOn = await window.hostAPI?.getHwAccel().catch(() => true);
  button?.classList.toggle('active', isOn !== false);
}
