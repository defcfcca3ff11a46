const LATIN = new Map(
  (
    'а:a б:b в:v г:g д:d е:e ё:e ж:zh з:z и:i й:y к:k л:l м:m н:n о:o п:p р:r с:s т:t у:u ф:f х:h ц:ts ' +
    'ч:ch ш:sh щ:sch ъ: ы:y ь: э:e ю:yu я:ya і:i ї:yi є:ye ґ:g'
  )
    .split(' ')
    .map((pair) => pair.split(':') as [string, string]),
);

/** Words of a normalised title that say nothing about the recording. */
const NOISE =
  /(?<!\S)(?:\d{4} remaster(?:ed)?|remaster(?:ed)?(?: \d{4})?|official|video|music|audio|lyrics?|visuali[sz]er|hd|hq|4k|m ?v|explicit|clean|color coded|full song|from .*)(?!\S)/g;

const FEATURED_IN_BRACKETS = /[([]\s*(?:featuring|feat|ft|with)\.?\s[^)\]]*[)\]]/gi;
/** To the end of its piece of the title: "A ft. B - Song". */
const FEATURED_TAIL = /\s(?:featuring|feat|ft)\.?\s.*?(?=\s[-–—|]\s|$)/gis;
const BRACKETED = /[([]([^)\]]*)[)\]]/g;
const TITLE_PIECES = /\s[-–—|]\s/;
const BETWEEN_ARTISTS = /[,;/&]|(?<![\p{L}\p{N}_])(?:featuring|feat|ft|with|x|vs)(?![\p{L}\p{N}_])\.?/iu;

const tidyBlanks = (text: string) => text.replace(/\s+/g, ' ').trim();

/** For lower-case text, and before any decomposition, which would turn й into и. */
export function transliterate(text: string): string {
  return text.replace(/[а-яёіїєґ]/g, (letter) => LATIN.get(letter) ?? letter);
}

/** The common form in which titles and names of all catalogues and scripts are compared. */
export function matchNorm(text: string | null | undefined): string {
  return tidyBlanks(
    transliterate((text ?? '').toLowerCase())
      .normalize('NFKD')
      .replace(/[\u0300-\u036F]/g, '')
      .toLowerCase()
      .replaceAll('&', ' and ')
      .replace(/[^\p{L}\p{N}\s]+/gu, ' '),
  );
}

export function withoutFeatured(title: string): string {
  return title.replace(FEATURED_IN_BRACKETS, ' ').replace(FEATURED_TAIL, ' ');
}

/** "Artist - Song | Label" in its pieces. */
export function titlePieces(title: string): string[] {
  return title.split(TITLE_PIECES);
}

/** The normalised names in a credit or a channel's name. */
export function splitArtists(credit: string | null | undefined): string[] {
  return (credit ?? '')
    .replace(/\s+-\s+topic\s*$/i, '')
    .split(BETWEEN_ARTISTS)
    .map((name) => matchNorm(name.replace(/vevo\s*$/i, '').replace(/\bofficial\b/i, '')))
    .filter(Boolean);
}

/** Some songs are called "Clean", "Music" or "From Eden": where only noise is left, it is the title. */
function withoutNoise(title: string): string {
  const bare = matchNorm(
    title.replace(BRACKETED, (_, inner: string) =>
      matchNorm(inner).replace(NOISE, ' ').trim() ? ` ${inner} ` : ' ',
    ),
  );
  return tidyBlanks(bare.replace(NOISE, ' ')) || bare || matchNorm(title);
}

/** The song's own name: without featured artists, upload remarks and an "Artist - " in front. */
export function cleanTitle(title: string | null | undefined, artists: readonly string[] = []): string {
  const own = withoutFeatured(title ?? '');
  const [first = '', ...rest] = titlePieces(own);
  const prefix = matchNorm(first);
  const isArtist = (name: string) => name !== '' && (prefix.includes(name) || name.includes(prefix));
  if (rest.length > 0 && prefix !== '' && artists.some(isArtist)) {
    const song = withoutNoise(rest.join(' '));
    if (song) return song;
  }
  return withoutNoise(own);
}
