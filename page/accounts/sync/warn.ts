import { reportError } from '../../shell/start/error-report';

/** A line for the log. */
export function warn(what: string, error?: unknown): void {
  reportError(`[sync] ${what}${error ? `: ${error}` : ''}`, 'WARN');
}
