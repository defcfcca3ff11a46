/** Whether the account may use a feature; says so itself where it may not. Without accounts everybody may. */
export function vipAllows(_feature: 'music.import' | 'music.download'): boolean {
  return true;
}
