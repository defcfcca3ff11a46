import { executeYtDlp, type YtDlpOptions } from '../stream/ytdlp';
import { type FlatEntry, readFlatEntries } from './flat-entry';

interface Search extends Pick<YtDlpOptions, 'priority' | 'reason'> {
  timeoutMs: number;
  /** Further arguments. */
  more?: string[];
}

/** What yt-dlp's own search finds, at the price of a process; `what` looks like "ytsearch20:words". */
export async function searchThroughYtDlp(
  what: string,
  { timeoutMs, more = [], ...run }: Search,
): Promise<FlatEntry[]> {
  const args = ['--dump-single-json', '--flat-playlist', '--skip-download', '--no-warnings', ...more];
  const searched = what.slice(what.indexOf(':') + 1);
  return readFlatEntries(await executeYtDlp([what, ...args], timeoutMs, { ...run, searched }));
}
