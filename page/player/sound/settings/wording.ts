/** Values as the sound dialog shows them. */

/** +3, 0 or −4. */
export function signed(value: number): string {
  const whole = Math.round(value);
  return whole > 0 ? `+${whole}` : String(whole).replace('-', '−');
}

export function percent(value: number): string {
  return `${Math.round(value)}%`;
}

export function decibels(value: number): string {
  return `${signed(value)} dB`;
}
