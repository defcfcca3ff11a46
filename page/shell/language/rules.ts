/** What is worth translating, what counts as a translation, and how values get in and out of a text. */

const CODE = /^[a-z]{2,3}(-[A-Za-z0-9]{2,8})?$/;
const RTL = new Set(['ar', 'he', 'iw', 'fa', 'ur', 'ps', 'sd', 'ug', 'yi', 'dv', 'ckb']);
const MAX_LEN = 500;
const SLOT = /\{(\d)\}/g;
const SLOTS = 10;
const NUMBER = /\d+(?:[.,:]\d+)*/g;

/** Names that are the same in every language. */
const KEEP = new Set(
  `selvo|plovik|encore|plovik encore|youtube|youtube music|soundcloud|spotify|apple music|deezer|itunes|last.fm|
  lrclib|musixmatch|genius|netease|google sans|sf pro|yt-dlp|ffmpeg|github|android|ios|iphone|windows|macos|linux|
  material 3|material you|peerjs|electron|ctrl|shift|alt|esc|cmd|tab|enter`.split(/\|\s*/),
);

const UNIT =
  /^[\d .,:;/+\-–—×x%°]*(?:ms|s|sec|min|h|db|hz|khz|px|kb|mb|gb|kbps|bpm|fps|lufs)?[\d .,:;/+\-–—×x%°]*$/i;
const MEASURE = /(\d)[.,](\d+\s?(?:x|%|s|ms|px|dB)(?![\p{L}\d]))/gu;
const ADDRESS = /:\/\/|^www\.|^mailto:|^[\w.+-]+@[\w-]+(?:\.[\w-]+)+$/i;
const VERSION = /^v?\d+(?:\.\d+)+\S*$/i;
const CAPITALS = /^[A-Z\d]{2,5}$/;
const SHORTCUT = /^(?:ctrl|cmd|alt|shift|meta|[⌘⌥⇧]) ?[+-]/i;
const FILE_NAME = /^[\w-]+\.(?:json|css|html|lrc|mp3|m4a|txt|js)$/i;
const NO_WORDS = [UNIT, ADDRESS, VERSION, CAPITALS, SHORTCUT, FILE_NAME];

export function normLang(code: string): string {
  return CODE.test(code) ? code : 'en';
}

export function isRtl(code: string): boolean {
  return RTL.has(code.split('-')[0] ?? '');
}

export function norm(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

export function translatable(text: string): boolean {
  const plain = norm(text).replace(SLOT, '0');
  if (plain.length > MAX_LEN || !/\p{L}.*\p{L}/u.test(plain)) return false;
  return !KEEP.has(plain.toLowerCase()) && !NO_WORDS.some((pattern) => pattern.test(plain));
}

/** Measures, "1.5x" for example, with another decimal sign. Versions have no unit, and keep theirs. */
export function withDecimals(text: string, sign: '.' | ','): string {
  return text.replace(MEASURE, `$1${sign}$2`);
}

/** "12 tracks" and "13 tracks" share one template. Null for a text without numbers, or with slots of its own. */
export function numbered(text: string): { template: string; numbers: string[] } | null {
  if (!/\d/.test(text) || slotsOf(text)) return null;
  const numbers: string[] = [];
  const template = text.replace(NUMBER, (number) =>
    numbers.length < SLOTS ? `{${numbers.push(number) - 1}}` : number,
  );
  return { template, numbers };
}

/** The slots of a text in a form that can be compared. */
export function slotsOf(text: string): string {
  return (text.match(SLOT) ?? []).sort().join('');
}

/** A machine's answer, cleaned; null where it is empty, rambles, or has other slots than its source. */
export function pick(source: string, translation: unknown): string | null {
  if (typeof translation !== 'string') return null;
  const cleaned = norm(translation.replace(/\{\s*(\d)\s*\}/g, '{$1}'));
  const fits = cleaned !== '' && cleaned.length <= 4 * source.length + 60;
  return fits && slotsOf(cleaned) === slotsOf(source) ? cleaned : null;
}

export function fill(template: string, values: readonly unknown[] = []): string {
  return template.replace(SLOT, (_, slot) => String(values[Number(slot)] ?? ''));
}

/** The translation, between the blanks that stood around the text. */
export function keepSpace(text: string, translation: string): string {
  const rest = text.trimStart();
  return text.slice(0, text.length - rest.length) + translation + rest.slice(rest.trimEnd().length);
}
