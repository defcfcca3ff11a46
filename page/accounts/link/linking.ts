/** Linking as the person goes through it, on the device that shows the code and on the one that is given it. */

import { reportError } from '../../shell/start/error-report';
import { seal } from '../../shell/storage/sealed';
import { showToast } from '../../shell/toasts';
import { Tm } from '../../shell/words';
import { thisDevice } from '../account/device';
import { openLine } from './broker';
import { makeCode, readCode, spellCode } from './code';
import { LinkDialog } from './dialog';
import { addMember, endLink, readGroup } from './group';
import { LinkFailure } from './protocol/failure';
import { randomAddress, secretOfCode } from './protocol/keys';
import { invite, join, type Link, type Party } from './protocol/pairing';
import { codeStep, digitsStep, entryStep, failureStep, searchStep } from './steps';

let current: LinkDialog | undefined;

export function showCode(): void {
  inviteIn(newDialog());
}

/** A code that is known already is tried at once. */
export function enterCode(known = ''): void {
  const code = readCode(known);
  if (code) joinIn(newDialog(), code);
  else askIn(newDialog(), known);
}

function newDialog(): LinkDialog {
  current?.close();
  current = new LinkDialog();
  return current;
}

function inviteIn(dialog: LinkDialog): void {
  const code = makeCode();
  const reveal = codeStep(dialog, code);
  void attempt(
    dialog,
    async (party) => invite(await secretOfCode(code), party, reveal),
    () => inviteIn(dialog),
  );
}

function askIn(dialog: LinkDialog, typed: string): void {
  entryStep(dialog, typed, (code) => joinIn(dialog, code));
}

function joinIn(dialog: LinkDialog, code: string): void {
  searchStep(dialog);
  void attempt(
    dialog,
    async (party) => join(await secretOfCode(code), party),
    () => askIn(dialog, spellCode(code)),
  );
}

async function attempt(dialog: LinkDialog, link: (party: Party) => Promise<Link>, again: () => void) {
  const address = readGroup()?.address ?? randomAddress();
  try {
    const { name } = await link({
      device: thisDevice(),
      address,
      openLine,
      signal: dialog.closed,
      confirm: (other, digits) => digitsStep(dialog, other, digits),
      keep: (made) => keep(address, made),
      drop: ({ id }) => endLink(id),
    });
    dialog.close();
    showToast(Tm('Linked with {0}', [name]), 'success');
  } catch (error) {
    if (dialog.closed.aborted) return;
    const reason = error instanceof LinkFailure ? error.reason : 'unproven';
    if (reason === 'declined') return dialog.close();
    reportError(`[link] Linking failed: ${error}`, 'WARN');
    failureStep(dialog, reason, again);
  }
}

async function keep(ownAddress: string, link: Link): Promise<boolean> {
  try {
    return addMember(ownAddress, { ...link, key: await seal(link.key), seen: Date.now() });
  } catch (error) {
    reportError(`[link] The key could not be sealed: ${error}`, 'WARN');
    return false;
  }
}
