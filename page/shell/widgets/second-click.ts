/** Of a double click. The first one may have put something else under the pointer, as where it removed a song. */
export function isSecondClick({ detail }: MouseEvent): boolean {
  return detail === 2;
}
