/** Writes the tables in docs/data-formats*.md, from the layouts that the readers use. */

import { readdirSync, readFileSync } from 'node:fs';
import type { Form } from '../../../src/assets/classic/layout';

/** Headings and field tables for the record and all records inside it, except those in `seen`. */
export function describeRecords(layout: Form, seen: Set<string>): string {
  if (!layout.fields) return layout.of ? describeRecords(layout.of, seen) : '';
  if (seen.has(layout.name)) return '';
  seen.add(layout.name);
  let offset: number | null = 0;
  const rows = layout.fields.map(({ name, form: field }) => {
    const row = [String(offset ?? ''), `\`${name}\``, field.name];
    offset = offset !== null && field.fixed ? offset + field.minBytes : null;
    return row;
  });
  const size = layout.fixed ? `, ${layout.minBytes} bytes` : '';
  const inner = layout.fields.map((field) => describeRecords(field.form, seen));
  return [`**${layout.name}**${size}\n\n${table([['at', 'field', 'form'], ...rows])}\n`, ...inner]
    .filter((part) => part !== '')
    .join('\n');
}

/** Pads the columns as the formatter does. */
function table(rows: readonly (readonly string[])[]): string {
  const widths = (rows[0] ?? []).map((_, column) =>
    Math.max(3, ...rows.map((row) => row[column]?.length ?? 0)),
  );
  const line = (cells: readonly string[]) =>
    `| ${cells.map((cell, column) => cell.padEnd(widths[column] ?? 0)).join(' | ')} |`;
  const [head, ...body] = rows.map(line);
  return [head, line(widths.map((width) => '-'.repeat(width))), ...body].join('\n');
}

/** The pages with such tables, by path. */
export function formatPages(): ReadonlyMap<string, string> {
  const files = readdirSync('docs').filter((name) => name.startsWith('data-formats'));
  return new Map(files.map((name) => [`docs/${name}`, readFileSync(`docs/${name}`, 'utf8')]));
}

/** Replaces everything between `<!-- layout: NAME -->` and the next `<!-- end -->` by that layout's tables. */
export function fillIn(text: string, layouts: Readonly<Record<string, Form>>): string {
  const seen = new Set<string>();
  return text.replace(
    /(<!-- layout: (\w+) -->\n)[\s\S]*?(<!-- end -->)/g,
    (_, head: string, name: string, end: string) => {
      const layout = layouts[name];
      if (!layout) throw new Error(`no layout is named ${name}`);
      return `${head}\n${describeRecords(layout, seen)}\n${end}`;
    },
  );
}
