/** A moment as people type it ("75", "1:15", "1:02:03.5"), in seconds; undefined when it doesn't read. */
export function parseTimeInputToSeconds(text: string): number | undefined {
  const parts = text.trim().split(':');
  const [only = ''] = parts;
  if (parts.length === 1) return /^\d+(\.\d+)?$/.test(only) ? Number(only) : undefined;
  if (parts.length > 3) return undefined;
  const seconds = Number.parseFloat(parts.pop() ?? '');
  const numbers = [...parts.map((part) => Number.parseInt(part, 10)), seconds];
  return numbers.every((number) => number >= 0)
    ? numbers.reduce((sum, number) => sum * 60 + number, 0)
    : undefined;
}
