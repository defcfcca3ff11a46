/** Where searches look: YouTube, YouTube Music or SoundCloud. */

import { byId, el } from '../../shell/elements';
import type { SearchSource } from '../../shell/records';
import { state } from '../../shell/state';
import { markOption, setUpDropdown } from '../../shell/widgets/dropdown';
import { performSearch } from './search';

const SOURCES: Record<SearchSource, string> = {
  youtube: 'YouTube',
  ytmusic: 'YouTube Music',
  soundcloud: 'SoundCloud',
};

/** Settings for the buttons in the top bar: a switch, and the page class that it sets. */
const BUTTON_SWITCHES = [
  { id: 'btn-compact-engine', key: 'plovik_compact_engine_btns', mark: 'compact-engine-btns' },
  { id: 'btn-hide-engine', key: 'plovik_hide_engine_btns', mark: 'hide-engine-btns' },
];

export function setPlatform(platform: string, triggerSearch = true): void {
  const source = isSource(platform) ? platform : 'youtube';
  state.platform = source;
  localStorage.setItem('plovik_platform', source);
  for (const button of sourceButtons()) {
    const isChosen = button.dataset.platform === source;
    button.classList.toggle('active', isChosen);
    button.setAttribute('aria-pressed', String(isChosen));
  }
  markOption('search-engine', source);
  byId('search-engine-label')?.replaceChildren(SOURCES[source]);
  if (triggerSearch) performSearch(el.searchInput?.value ?? '');
}

function isSource(platform: string): platform is SearchSource {
  return Object.hasOwn(SOURCES, platform);
}

function sourceButtons(): NodeListOf<HTMLElement> {
  return document.querySelectorAll('.platform-btn[data-platform]');
}

/** The search box leaves the buttons the room that they take. */
function updateEngineWidthVar(): void {
  const buttons = byId('engine-switch');
  // On the root, each new width would have the whole page styled again.
  const style = byId('top-nav')?.style;
  if (!buttons || !style) return;
  const isHidden = document.body.classList.contains('hide-engine-btns');
  if (isHidden || buttons.offsetWidth)
    style.setProperty('--engine-w', `${isHidden ? 0 : buttons.offsetWidth}px`);
  style.setProperty('--engine-gap', isHidden ? '0px' : '16px');
}

export function setUpSearchSource(): void {
  setPlatform(state.platform, false);
  for (const button of sourceButtons()) {
    button.addEventListener('click', () => setPlatform(button.dataset.platform ?? ''));
  }
  const close = setUpDropdown('search-engine');
  byId('search-engine-menu')?.addEventListener('click', ({ target }) => {
    const option = target instanceof Element && target.closest<HTMLElement>('[data-value]');
    if (!option) return;
    setPlatform(option.dataset.value ?? '');
    close();
  });

  for (const { id, key, mark } of BUTTON_SWITCHES) {
    const button = byId(id);
    const show = (isOn: boolean) => {
      button?.classList.toggle('active', isOn);
      document.body.classList.toggle(mark, isOn);
      updateEngineWidthVar();
    };
    show(localStorage.getItem(key) === '1');
    button?.addEventListener('click', () => {
      const isOn = !button.classList.contains('active');
      localStorage.setItem(key, isOn ? '1' : '0');
      show(isOn);
    });
  }
  // They also change with the window, the font and the text size.
  const buttons = byId('engine-switch');
  if (buttons) new ResizeObserver(updateEngineWidthVar).observe(buttons);
}
