import { betweenArtists } from '../names';
import { simple } from './line-text';

const BETWEEN_ARTISTS = betweenArtists(',&/+', 'x|and|feat|ft');

/** The artists of a credit, each in its simple form. */
export function creditedNames(credit: string): string[] {
  return credit.split(BETWEEN_ARTISTS).map(simple).filter(Boolean);
}
