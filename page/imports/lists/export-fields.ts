/** Export files hold whatever their service wrote, or whatever else was picked by mistake. */

/** The first of the values that is a text, trimmed. A title like 1999 may have been written as a number. */
export function firstText(...values: unknown[]): string {
  const texts = values.map((value) =>
    typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '',
  );
  return texts.find(Boolean) ?? '';
}
