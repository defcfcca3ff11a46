/** The title bar's gear, bell and community button. The anime site has the same bar above it. */

import { communityLink } from '../../page/accounts/vip/invitation';
import { byId } from '../../page/shell/elements';
import { on } from '../../page/shell/events';
import { icon } from '../../page/shell/icons';
import { switchView } from '../../page/shell/layout/views';
import { make } from '../../page/shell/widgets/make';
import { T } from '../../page/shell/words';
import { SELVO_CONFIG } from '../../shared/config';
import { hasUnseen, readNews } from './news';

export function setUpTitleBarTools(): void {
  const gear = make('button');
  gear.addEventListener('click', () => switchView('settings'));
  addTool(gear, 'btn-gear', 'settings', () => T('Settings'));
  if (SELVO_CONFIG.SERVER) mountBell();
  if (SELVO_CONFIG.DISCORD)
    addTool(communityLink('', ''), 'btn-community', 'community', () => T('Community'));
}

function mountBell(): void {
  const bell = make('button');
  bell.ariaHasPopup = 'dialog';
  bell.ariaExpanded = 'false';
  bell.addEventListener('click', async () => (await import('./news-panel')).toggleNewsPanel(bell));
  addTool(bell, 'btn-news', 'news', () => T('News'));
  const markUnseen = async () => bell.classList.toggle('has-news', hasUnseen((await readNews()) ?? []));
  on('plovik:ready', () => requestIdleCallback(markUnseen, { timeout: 3000 }));
}

function addTool(tool: HTMLElement, id: string, picture: string, name: () => string): void {
  const giveName = () => Object.assign(tool, { title: name(), ariaLabel: name() });
  tool.id = id;
  tool.className = 'titlebar-btn';
  tool.dataset.noI18n = '';
  tool.append(icon(picture));
  giveName();
  on('plovik:i18n', giveName);
  byId('btn-profile')?.before(tool);
}
