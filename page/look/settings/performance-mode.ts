/**
 * Performance mode: a lighter page with the same sound. The style sheet and everything that draws follow the page's
 * class `perf`. Beside it stand the frame rate and the saver for computers that run on their battery.
 */

import { wakeRenderLoop } from '../../player/sound/render-loop';
import { SelvoPerf } from '../../shell/device/perf';
import { byId } from '../../shell/elements';
import { on } from '../../shell/events';
import { syncBgVideoPlayback } from '../backgrounds/custom-background';
import { applyM3Cover } from '../cover/cover-ring';
import { markChosen } from './choice';

const MODE_KEY = 'plovik_perf_mode';
const SAVER_KEY = 'plovik_battery_saver';

/** Only some engines tell, and only of computers that have one. */
interface Battery extends EventTarget {
  charging: boolean;
}

let battery: Battery | null = null;
/** The computer runs on its battery, and the listener wants that to matter. */
let isSaving = false;

function storedPerfMode(): boolean {
  return ['1', 'true'].includes(localStorage.getItem(MODE_KEY) ?? '');
}

function applyPerfMode(isOn: boolean): void {
  document.body.classList.toggle('perf', isOn || isSaving || SelvoPerf.perf());
  applyM3Cover();
  syncBgVideoPlayback();
  wakeRenderLoop();
}

/** Without a choice of the listener, the computer's tier decides. */
function followDevice(): void {
  const isOn = storedPerfMode() || SelvoPerf.perf();
  byId('btn-perf-mode')?.classList.toggle('active', isOn);
  applyPerfMode(isOn);
  showFrameRate();
}

function showFrameRate(): void {
  const cap = String(SelvoPerf.fpsCap());
  for (const button of frameRateButtons()) markChosen(button, button.dataset.fps === cap);
}

function frameRateButtons(): NodeListOf<HTMLElement> {
  return document.querySelectorAll('.fps-btn');
}

function followBattery(): void {
  const saves = battery?.charging === false && localStorage.getItem(SAVER_KEY) !== '0';
  if (saves === isSaving) return;
  isSaving = saves;
  applyPerfMode(storedPerfMode());
}

async function setUpBatterySaver(): Promise<void> {
  const button = byId('btn-battery-saver');
  button?.classList.toggle('active', localStorage.getItem(SAVER_KEY) !== '0');
  button?.addEventListener('click', () => {
    localStorage.setItem(SAVER_KEY, button.classList.toggle('active') ? '1' : '0');
    followBattery();
  });
  const { getBattery } = navigator as Navigator & { getBattery?: () => Promise<Battery> };
  battery = (await getBattery?.call(navigator).catch(() => null)) ?? null;
  byId('setting-battery-saver')?.classList.toggle('hidden', !battery);
  battery?.addEventListener('chargingchange', followBattery);
  followBattery();
}

export function setUpPerformanceMode(): void {
  for (const button of frameRateButtons()) {
    button.addEventListener('click', () => {
      localStorage.setItem('plovik_fps_cap', button.dataset.fps ?? '0');
      showFrameRate();
    });
  }
  on('selvo:perf', followDevice);
  followDevice();
  void setUpBatterySaver();
  const button = byId('btn-perf-mode');
  button?.addEventListener('click', () => {
    const isOn = button.classList.toggle('active');
    localStorage.setItem(MODE_KEY, isOn ? '1' : '0');
    applyPerfMode(isOn);
  });
}
