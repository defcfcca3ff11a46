/** A question before something that can't be taken back. */

import { closeModal, onBackdropClick, onModalClosed, openModal } from '../dialogs';
import { Tm, type TranslatableMessage } from '../words';
import { make } from './make';
import { worded } from './worded';

export interface Question {
  title: TranslatableMessage;
  /** Its paragraphs. Plain text is shown as it is. */
  text: (TranslatableMessage | string)[];
  /** The button that goes ahead. */
  yes: TranslatableMessage;
}

/** Outlasts the dialog's fade. */
const GONE_MS = 300;

/** Every way out but the one button is a no. The focus begins on "Cancel". */
export function askToConfirm({ title, text, yes }: Question): Promise<boolean> {
  const cancel = worded(make('button', 'btn-outline-pill'), Tm('Cancel'));
  const confirm = worded(make('button', 'btn-pill-primary'), yes);
  const card = make(
    'div',
    'modal-card narrow',
    make('header', 'modal-head', worded(make('h2'), title)),
    ...text.map((paragraph) => worded(make('p'), paragraph)),
    make('footer', 'modal-foot', cancel, confirm),
  );
  const dialog = make('div', 'modal-backdrop hidden', card);
  document.body.append(dialog);
  openModal(dialog);

  return new Promise((answer) => {
    const close = () => closeModal(dialog);
    cancel.addEventListener('click', close);
    onBackdropClick(dialog, close);
    confirm.addEventListener('click', () => {
      answer(true);
      close();
    });
    onModalClosed(dialog, () => {
      answer(false);
      setTimeout(() => dialog.remove(), GONE_MS);
    });
  });
}
