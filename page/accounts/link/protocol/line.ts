/** A place at the broker, as the protocol needs it. */

import type { Wire } from './wire';

export interface Call {
  /** As the broker tells it, so it proves nothing. */
  from: string;
  wire: Wire;
}

export interface Line {
  dial(address: string): Promise<Wire>;
  /** For one reader at a time. Fails once the line is left or lost. */
  nextCall(): Promise<Call>;
  /** Gives up the address. The wires that were handed out stay. */
  leave(): void;
}

/** The signal ends the line and all its wires. */
export type OpenLine = (address: string, signal: AbortSignal) => Promise<Line>;
