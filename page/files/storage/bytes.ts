import { formatNumber, Tf } from '../../shell/words';

const UNITS = ['{0} B', '{0} KB', '{0} MB', '{0} GB'] as const;

/** 1536 as "1.5 KB". */
export function formatBytes(bytes: number): string {
  if (!(bytes >= 1)) return Tf(UNITS[0], [0]);
  const unit = Math.min(UNITS.length - 1, Math.floor(Math.log2(bytes) / 10));
  const size = formatNumber(bytes / 1024 ** unit, { maximumFractionDigits: 1, useGrouping: false });
  return Tf(UNITS[unit] ?? '', [size]);
}
