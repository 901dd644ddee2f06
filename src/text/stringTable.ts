/** CSV format of the string tables: `Key,"value"` rows, sorted by key. */

const HEADER = 'Key,Value\n';

/** Throws an error with the line of the first malformed row. */
export function readStringTable(csv: string): Map<string, string> {
  if (!csv.startsWith(HEADER)) throw new Error('[text] the string table lacks its header "Key,Value"');
  const table = new Map<string, string>();
  let at = HEADER.length;
  while (at < csv.length) {
    const comma = csv.indexOf(',', at);
    let end = csv.indexOf('"', comma + 2);
    while (csv[end + 1] === '"') end = csv.indexOf('"', end + 2);
    const ends = csv[end + 1];
    if (comma < 0 || csv[comma + 1] !== '"' || end < 0 || (ends !== '\n' && ends !== undefined)) {
      const line = csv.slice(0, at).split('\n').length;
      throw new Error(`[text] line ${line} of the string table is no row`);
    }
    table.set(csv.slice(at, comma), csv.slice(comma + 2, end).replaceAll('""', '"'));
    at = end + 2;
  }
  return table;
}

const SPREADSHEET_HEADER = /^\uFEFF?"?Key"?([,;\t])"?Value"?/i;

/**
 * Reads a table as any spreadsheet writes it: either line end, values with or without quotes, and commas, semicolons or
 * tabs between them. Rows that are malformed or lack a text are left out.
 */
export function readSpreadsheet(csv: string): Map<string, string> {
  const separator = SPREADSHEET_HEADER.exec(csv)?.[1];
  if (!separator) throw new Error('[text] the table lacks its header "Key,Value"');
  const cell = new RegExp(`(?:"((?:[^"]|"")*)"|((?!")[^${separator}\\r\\n]*))(${separator}|\\r?\\n|$)`, 'y');
  const nextLine = (from: number) => csv.indexOf('\n', from) + 1 || csv.length;
  const table = new Map<string, string>();
  let row: string[] = [];
  for (let at = nextLine(0); at < csv.length; ) {
    cell.lastIndex = at;
    const found = cell.exec(csv);
    at = found ? cell.lastIndex : nextLine(at);
    if (found) row.push(found[1]?.replaceAll('""', '"') ?? found[2] ?? '');
    if (found?.[3] === separator) continue;
    const [key, text] = row;
    if (found && key && text) table.set(key, text);
    row = [];
  }
  return table;
}
