import type { Application } from './application';

/** The applications of this process, for the evidence that a failing test leaves. */
export const launched = new Set<Application>();
