/** Dialogs that ask for a name. */

import { closeModal, openModal } from '../dialogs';

export function openWithName(dialog: HTMLElement | null, field: HTMLInputElement | null, name: string): void {
  if (field) field.value = name;
  openModal(dialog);
  field?.focus();
}

/** Enter confirms too; a blank name leaves the dialog open. */
export function whenNamed(
  dialog: HTMLElement | null,
  field: HTMLInputElement | null,
  button: HTMLElement | null,
  use: (name: string) => void,
): void {
  const confirm = () => {
    const name = field?.value;
    if (!field || !name?.trim()) return;
    // The dialog takes a second click while it fades.
    field.value = '';
    // The focus goes back to its opener before that is drawn anew.
    closeModal(dialog);
    use(name);
  };
  button?.addEventListener('click', confirm);
  field?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    // Else the key would also press the button that gets the focus back.
    event.preventDefault();
    confirm();
  });
}
