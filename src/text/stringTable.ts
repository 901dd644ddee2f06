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
