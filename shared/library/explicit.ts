/** The marks of explicit content in a title or album name. */
const EXPLICIT_TEXT =
  /(?<![\p{L}\p{N}_])(?:explicit|uncensored)(?![\p{L}\p{N}_])|[([]\s*(?:e|18\+|\+18|dirty)\s*[)\]]|без\s+цензуры|нецензурн/iu;

export function isExplicitText(text: unknown): boolean {
  return typeof text === 'string' && EXPLICIT_TEXT.test(text);
}

/** A song of any source, with the flags under which the catalogues tell it. */
export interface ExplicitFlags {
  isExplicit?: unknown;
  explicit?: unknown;
  explicit_lyrics?: unknown;
  explicit_content_lyrics?: unknown;
  title?: unknown;
  album?: unknown;
}

export function isTrackExplicit(song: ExplicitFlags | null | undefined): boolean {
  if (!song) return false;
  return (
    song.isExplicit === true ||
    song.explicit === true ||
    song.explicit_lyrics === true ||
    song.explicit_content_lyrics === 1 ||
    isExplicitText(song.title) ||
    isExplicitText(song.album)
  );
}
