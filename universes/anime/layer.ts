/** What the music page shows of the anime universe: its two bars, and the room that the site's view fills. */

import { icon } from '../../page/shell/icons';
import { make } from '../../page/shell/widgets/make';
import { shortId } from '../../shared/anime/lines';
import type { AnimeColours, AnimeLook, AnimeWriteBack } from '../../shared/anime/types';
import type { HostApi, LooseRecord } from '../../shared/bridge/channels';
import { MusicBar, TabBar } from './bars';

type BrowserHost = NonNullable<HostApi['browser']>;

/** The site's view lies above the whole page, so it has to make room for these. */
const OVER_THE_SITE = '.modal-backdrop, [role="dialog"], [role="alertdialog"], [role="menu"]';

export class AnimeLayer {
  readonly music = new MusicBar();
  private readonly tabs: TabBar;
  private readonly still = make('img', 'anime-still hidden');
  private readonly stage = make('div', 'anime-stage');
  private readonly token = shortId() + shortId();
  private readonly watchers = [
    new MutationObserver(() => this.followDialogs()),
    new MutationObserver(() => this.sendLook()),
  ] as const;
  private writeBack: AnimeWriteBack | null = null;
  private lastLook = '';
  private isShown = false;
  private isCovered = false;

  constructor(private readonly host: BrowserHost) {
    this.tabs = new TabBar(host.nav);
    this.still.alt = '';
    const retry = make('button', 'btn-pill-primary', 'Try again');
    retry.addEventListener('click', () => host.nav('reload'));
    const failure = make(
      'div',
      'anime-failure',
      icon('offline'), make('p', '', "Can't reach the anime site. Check your internet connection."),
      retry,
    );
    failure.setAttribute('role', 'alert');
    this.stage.append(make('span', 'spinner'), failure, this.still);
    const layer = make(
      'section',
      'anime-layer',
      make('div', 'anime-bars', this.tabs.element, this.music.element),
      this.stage,
    );
    layer.setAttribute('aria-label', 'Anime');
    document.getElementById('titlebar')?.after(layer);
    new ResizeObserver(() => this.place()).observe(this.stage);
    host.onState((state) => this.showState(state));
  }

  show(): void {
    document.documentElement.classList.add('sb-on');
    this.sendLook();
    this.place();
    const [dialogs, colours] = this.watchers;
    dialogs.observe(document.body, { subtree: true, childList: true, attributeFilter: ['class', 'hidden'] });
    colours.observe(document.documentElement, { attributeFilter: ['style'] });
    void this.host.state().then((state) => state && this.showState(state));
  }

  hide(): void {
    for (const watcher of this.watchers) watcher.disconnect();
    document.documentElement.classList.remove('sb-on');
    this.place();
  }

  setWriteBack(writeBack: AnimeWriteBack | null): void {
    this.writeBack = writeBack;
    this.sendLook();
  }

  private sendLook(): void {
    const look = JSON.stringify({ colours: pageColours(), save: this.writeBack } satisfies AnimeLook);
    if (look !== this.lastLook) this.host.look(look, this.token);
    this.lastLook = look;
  }

  /** The stage has no size in another universe, nor in the mini player. */
  private place(): void {
    const { x, y, width, height } = this.stage.getBoundingClientRect();
    const hasRoom = width > 0 && height > 0;
    if (hasRoom) this.host.bounds({ x, y, width, height });
    if (hasRoom === this.isShown) return;
    this.isShown = hasRoom;
    this.isCovered = false;
    this.still.classList.add('hidden');
    this.host.shown(hasRoom);
    this.followDialogs();
  }

  private followDialogs(): void {
    if (!this.isShown) return;
    const isCovered = [...document.querySelectorAll(OVER_THE_SITE)].some((one) =>
      one.checkVisibility({ visibilityProperty: true }),
    );
    if (isCovered === this.isCovered) return;
    this.isCovered = isCovered;
    void this.host.cover(isCovered).then((picture) => {
      if (picture) this.still.src = picture;
      if (isCovered === this.isCovered) this.still.classList.toggle('hidden', !picture);
    });
  }

  private showState(state: LooseRecord): void {
    this.stage.classList.toggle('is-loading', state.loading === true);
    this.stage.classList.toggle('has-failed', state.failed === true);
    this.tabs.show(String(state.url), state.canGoBack === true);
  }
}

function pageColours(): AnimeColours {
  const style = getComputedStyle(document.body);
  const solid = (name: string) => style.getPropertyValue(`--md-sys-color-${name}-solid`);
  return {
    scheme: document.body.classList.contains('theme-light') ? 'light' : 'dark',
    background: solid('background'),
    plate: solid('surface-container-high'),
    ink: solid('on-surface'),
    faintInk: solid('on-surface-variant'),
    accent: style.getPropertyValue('--selvo-accent'),
    onAccent: style.getPropertyValue('--selvo-accent-ink'),
  };
}
