import type { Events } from './events';
export function installYtDlp(_path: string, _control: string): void {}
export function runYtDlp(_args: string[], _events: Events): unknown {
  return {};
}
