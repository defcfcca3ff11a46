/** The group of the linked devices in Settings, Compte. */

import { on } from '../../shell/events';
import { sealLasts, unseal } from '../../shell/storage/sealed';
import { askToConfirm } from '../../shell/widgets/confirm';
import { make } from '../../shell/widgets/make';
import { worded } from '../../shell/widgets/worded';
import { I18N, Tm, type TranslatableMessage } from '../../shell/words';
import { comptePlace } from '../account/places';
import { endLink, linkedDevices, type Member } from './group';
import { linkStatus } from './links';

const rows = new Map<string, { row: HTMLElement; name: HTMLElement; hint: HTMLElement }>();
let group: HTMLElement | undefined;

export function drawLinkedDevices(): void {
  if (group) return;
  const actions = make(
    'div',
    'setting-controls',
    button('btn-link-enter', Tm('Enter a code'), async () => (await import('./linking')).enterCode()),
    button('btn-link-show', Tm('Show a code'), async () => (await import('./linking')).showCode()),
  );
  const hint = Tm('Library, look and history go from one device to the other while both are on. No account needed.');
  const text = rowText(worded(make('div'), Tm('Link a device')), worded(make('div'), hint));
  group = make('div', 'm3-group', make('div', 'setting-item link-actions', text, actions));
  group.id = 'linked-devices';
  comptePlace('link').append(worded(make('h3', 'settings-group-title'), Tm('Linked devices')), group);
  drawMembers();
  on('plovik:links', drawMembers);
  on('plovik:i18n', drawMembers);
}

/** Rows stay as long as their device does, so that the focus does too. */
function drawMembers(): void {
  const members = linkedDevices();
  for (const [id, { row }] of rows) {
    if (members.some((member) => member.id === id)) continue;
    if (row.contains(document.activeElement)) document.getElementById('btn-link-show')?.focus();
    row.remove();
    rows.delete(id);
  }
  for (const member of members) void drawMember(member);
}

async function drawMember(member: Member): Promise<void> {
  const { row, name, hint } = rows.get(member.id) ?? addRow(member.id);
  const isConnected = linkStatus().connected.includes(member.id);
  row.classList.toggle('connected', isConnected);
  name.textContent = member.name;
  I18N.text(hint, standingOf(member, isConnected));
  if (!isConnected && !(await unseal(member.key))) {
    I18N.text(hint, Tm('This computer has lost the key to this link. Link the device again.'));
  }
}

function standingOf({ key, seen }: Member, isConnected: boolean): TranslatableMessage {
  if (!sealLasts(key)) return Tm('Linked until SELVO quits: this computer has no keychain to keep the key in');
  if (isConnected) return Tm('Connected now');
  const when = new Date(seen).toLocaleString(I18N.lang, { dateStyle: 'medium', timeStyle: 'short' });
  return Tm('Last connected: {0}', [when]);
}

function addRow(id: string) {
  const [name, hint] = [worded(make('div'), ''), worded(make('div'), '')];
  name.id = `linked-device-${id}`;
  const remove = button('', Tm('Remove'), () => removeDevice(id, name.textContent));
  remove.setAttribute('aria-describedby', name.id);
  const parts = { row: make('div', 'setting-item linked-device', rowText(name, hint), remove), name, hint };
  group?.append(parts.row);
  rows.set(id, parts);
  return parts;
}

async function removeDevice(id: string, name: string): Promise<void> {
  const agrees = await askToConfirm({
    title: Tm('Remove {0}?', [name]),
    text: [Tm('The two devices stop exchanging changes, and its plays leave your Encore. Both keep their library.')],
    yes: Tm('Remove'),
  });
  if (agrees) endLink(id);
}

function rowText(name: HTMLElement, hint: HTMLElement): HTMLElement {
  name.className = 'setting-name';
  hint.className = 'setting-hint';
  return make('div', 'setting-text', name, hint);
}

function button(id: string, label: TranslatableMessage, press: () => Promise<void>): HTMLElement {
  const element = worded(make('button', 'btn-outline-pill'), label);
  if (id) element.id = id;
  element.addEventListener('click', () => void press());
  return element;
}
