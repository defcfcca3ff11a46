/** The key that most shortcuts go with, as this computer's keyboard has it. */
export const commandKey = (): string => (/Mac/.test(navigator.userAgent) ? '⌘' : 'Ctrl');
