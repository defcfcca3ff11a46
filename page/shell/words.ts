/**
 * The interface's words: English literals in, the open language out. Values (names, titles, numbers) go
 * only into the slots {0} to {9}, so that they never reach a translator.
 *
 * Until a translation is put in place the page speaks English.
 */

/** A text that follows the language as long as it is on show. */
export interface TranslatableMessage {
  i18n: string;
  args: unknown[];
  toString(): string;
}

export interface Translation {
  /** The open language's code, read at every use. */
  readonly lang: string;
  T(text: string): string;
  Tf(template: string, values?: readonly unknown[]): string;
  Tm(template: string, values?: readonly unknown[]): TranslatableMessage;
  /** Fills the element and keeps its text translated from then on. */
  text(
    element: Element | null | undefined,
    template: string | TranslatableMessage,
    values?: readonly unknown[],
  ): void;
  /** Resolves once the words of this text are there, or after the wait. */
  ready(template: string, waitMs?: number): Promise<void>;
  setLang(code: string): Promise<boolean>;
  connect(serverBase: string): void;
  refresh(): void;
  /** Texts that code shows often and the markup lacks. */
  known(texts: readonly string[]): void;
}

export function fillSlots(template: string, values: readonly unknown[] = []): string {
  return template.replace(/\{(\d)\}/g, (_, slot) => String(values[Number(slot)] ?? ''));
}

const english: Translation = {
  lang: 'en',
  T: (text) => text,
  Tf: fillSlots,
  Tm: message,
  text(element, template, values) {
    if (element)
      element.textContent = typeof template === 'string' ? fillSlots(template, values) : `${template}`;
  },
  ready: () => Promise.resolve(),
  setLang: () => Promise.resolve(true),
  connect() {},
  refresh() {},
  known() {},
};

/** The translation in force; always reach it by this name, it is replaced at the start. */
export let I18N: Translation = english;

export function useTranslation(translation: Translation): void {
  I18N = translation;
}

export function T(text: string): string {
  return I18N.T(text);
}

export function Tf(template: string, values?: readonly unknown[]): string {
  return I18N.Tf(template, values);
}

export function Tm(template: string, values?: readonly unknown[]): TranslatableMessage {
  return I18N.Tm(template, values);
}

function message(template: string, values: readonly unknown[] = []): TranslatableMessage {
  return { i18n: template, args: [...values], toString: () => Tf(template, values) };
}
