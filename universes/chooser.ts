/** The first page of every start: pick a universe. A saved choice has hidden the page and goes on by itself. */

import { musicLook } from '../page/look/colours/music-look';
import { palette } from '../page/look/colours/palette';
import { paintLook } from '../page/look/paint';
import { installProfiles } from '../page/shell/storage/profiles';
import { startUpdates } from '../page/update/set-up';
import { fillLogos } from './logo';
import { currentLook, isLookAllowed, LOOKS, lookSwatch, writeLook } from './looks';
import { wireStartChoice } from './start-choice';
import { isSetUp, NOT_SET_UP, openUniverse, UNIVERSES } from './universes';

installProfiles();
startUpdates();
document.addEventListener('DOMContentLoaded', start);

function start(): void {
  if (document.documentElement.hidden) return;
  wearLook();
  fillLogos();
  wireWindowButtons();
  wireUniverses();
  wireStartChoice();
  drawLooks();
}

/** The colours that the music page is going to open in. */
function wearLook(): void {
  const look = musicLook((key) => localStorage.getItem(key));
  paintLook(palette(look), look.accent);
}

function wireWindowButtons(): void {
  document.getElementById('btn-minimize')?.addEventListener('click', () => window.hostAPI?.minimizeWindow());
  document.getElementById('btn-maximize')?.addEventListener('click', () => window.hostAPI?.maximizeWindow());
  document.getElementById('btn-close')?.addEventListener('click', () => window.hostAPI?.closeWindow());
}

function wireUniverses(): void {
  for (const { id } of UNIVERSES) {
    const button = document.getElementById(`universe-${id}`);
    button?.addEventListener('click', () => {
      if (isSetUp(id)) openUniverse(id);
      else button.querySelector('.universe-line')?.replaceChildren(NOT_SET_UP);
    });
  }
}

function drawLooks(): void {
  const row = document.getElementById('looks');
  if (!row) return;
  const buttons = LOOKS.filter(isLookAllowed).map((look) => {
    const button = document.createElement('button');
    button.className = 'look';
    button.dataset.preset = look.id;
    button.setAttribute('role', 'radio');
    const swatch = document.createElement('i');
    swatch.style.background = lookSwatch(look);
    const name = document.createElement('span');
    name.textContent = look.name;
    button.title = look.name;
    button.append(swatch, name);
    button.addEventListener('click', () => {
      writeLook(look);
      wearLook();
      mark();
    });
    return button;
  });
  const mark = () => {
    const current = currentLook()?.id;
    for (const button of buttons) {
      const chosen = button.dataset.preset === current;
      button.classList.toggle('active', chosen);
      button.setAttribute('aria-checked', String(chosen));
    }
  };
  row.replaceChildren(...buttons);
  mark();
}
