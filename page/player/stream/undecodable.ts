/** Files that are there and whole, in a format that the engine has no decoder for. */

import { Tm, type TranslatableMessage } from '../../shell/words';

/** A missing file has the same error code; only the engine's own words tell the two apart. */
export function isUndecodable(error: MediaError | null): boolean {
  return /DEMUXER_ERROR|DECODE/.test(error?.message ?? '');
}

export function cannotDecode(title: string): TranslatableMessage {
  return Tm('"{0}" can\'t be played: its audio format is not supported', [title]);
}
