/** The settings of the application as a program on this computer; the host does what they say. */

import { byId } from '../shell/elements';
import { showToast } from '../shell/toasts';
import { Tm } from '../shell/words';
import { addAppIconRow } from './app-icon';

const TRAY_KEY = 'plovik_tray_on_close';

export function setUpDesktop(): void {
  setUpTraySwitch();
  void setUpHardwareSwitch();
  addAppIconRow();
}

/** Closing the window may leave the music on: usual on Windows and macOS, surprising elsewhere. */
function setUpTraySwitch(): void {
  const button = byId('btn-tray-on-close');
  const show = (isOn: boolean) => {
    button?.classList.toggle('active', isOn);
    window.hostAPI?.setTrayOnClose(isOn);
  };
  const stored = localStorage.getItem(TRAY_KEY);
  show(stored ? stored === 'true' : /Windows|Mac/.test(navigator.userAgent));
  button?.addEventListener('click', () => {
    const isOn = !button.classList.contains('active');
    localStorage.setItem(TRAY_KEY, String(isOn));
    show(isOn);
  });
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
