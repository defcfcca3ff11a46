import { simple } from './line-text';

/** The artists of a credit, each in its simple form. */
export function creditedNames(credit: string): string[] {
  return credit
    .split(/[,&/+]|\b(?:x|and|feat|ft)\b/i)
    .map(simple)
    .filter(Boolean);
}
