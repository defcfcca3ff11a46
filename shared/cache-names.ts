/**
 * Whether a cache can have given a file its name: an id and one of its endings. The listener may keep other music
 * and pictures in the same folders, and those are not ours to count or to delete.
 */
export function isCacheName(name: string, endings: readonly string[]): boolean {
  const ending = /^[\w-]+(\.\w+)$/.exec(name)?.[1] ?? '';
  return endings.includes(ending.toLowerCase());
}

export const PICTURE_ENDINGS = ['.jpg', '.img'];
