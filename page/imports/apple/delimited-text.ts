/** Tables as text, cut at tabs, semicolons or commas. A line is always a row: a stray quote spoils only its own. */

export function parseAppleCSV(text: string): { headers: string[]; rows: Map<string, string>[] } {
  // The lines stay untrimmed: a leading tab is an empty field.
  const [first = '', ...lines] = text.split(/\r?\n/).filter((line) => line.trim());
  const delimiter = delimiterOf(first);
  const headers = fieldsOf(first, delimiter).map((header) => header.toLowerCase().replace(/['"]/g, ''));
  const rows = lines.map((line) => {
    const fields = fieldsOf(line, delimiter);
    return new Map(headers.map((header, place) => [header, fields[place] ?? '']));
  });
  return { headers, rows };
}

function delimiterOf(line: string): string {
  if (line.includes('\t')) return '\t';
  return line.includes(';') && !line.includes(',') ? ';' : ',';
}

function fieldsOf(line: string, delimiter: string): string[] {
  const fields: string[] = [];
  let field = '';
  let isQuoted = false;
  for (let at = 0; at < line.length; at++) {
    const char = line[at];
    if (char === '"' && isQuoted && line[at + 1] === '"') {
      field += char;
      at++;
    } else if (char === '"') {
      isQuoted = !isQuoted;
    } else if (char === delimiter && !isQuoted) {
      fields.push(field.trim());
      field = '';
    } else {
      field += char;
    }
  }
  return [...fields, field.trim()];
}
