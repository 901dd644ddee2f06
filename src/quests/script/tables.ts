/** Tables with the names in scripts and their numbers in the game. */

import diseases from '../../../data/quests/tables/Quests-Diseases.txt?raw';
import factions from '../../../data/quests/tables/Quests-Factions.txt?raw';
import foes from '../../../data/quests/tables/Quests-Foes.txt?raw';
import globalVars from '../../../data/quests/tables/Quests-GlobalVars.txt?raw';
import items from '../../../data/quests/tables/Quests-Items.txt?raw';
import places from '../../../data/quests/tables/Quests-Places.txt?raw';
import sounds from '../../../data/quests/tables/Quests-Sounds.txt?raw';
import spells from '../../../data/quests/tables/Quests-Spells.txt?raw';
import staticMessages from '../../../data/quests/tables/Quests-StaticMessages.txt?raw';

const SHARED = { diseases, factions, foes, globalVars, items, places, sounds, spells, staticMessages };
export type TableName = keyof typeof SHARED;

export interface ListRows {
  /** Column names from the schema line; the key without its star. */
  readonly columns: readonly string[];
  readonly rows: readonly (readonly string[])[];
}

/** Parses text with one `schema:` line and comma-separated rows. A dash in the first column disables a line. */
export function readListRows(source: string): ListRows {
  let columns: string[] = [];
  const rows: string[][] = [];
  for (const line of source.split(/\r?\n/)) {
    if (line.trim() === '' || line.startsWith('-')) continue;
    if (line.startsWith('schema:')) {
      columns = line
        .slice(7)
        .split(',')
        .map((name) => name.trim().replace('*', ''));
      continue;
    }
    const cells = line.split(',').map((cell) => cell.trim());
    // The last column is free text and may contain commas.
    if (cells.length > columns.length) cells.push(cells.splice(columns.length - 1).join(', '));
    rows.push(cells);
  }
  return { columns, rows };
}

type Names = ReadonlyMap<string, readonly number[]>;

function readNames(source: string): Names {
  const { columns, rows } = readListRows(source);
  const key = columns.indexOf('name');
  const names = new Map<string, readonly number[]>();
  for (const row of rows) names.set(row[key] ?? '', row.filter((_, at) => at !== key).map(Number));
  return names;
}

const shared = new Map<TableName, Names>();

function sharedNames(table: TableName): Names {
  let names = shared.get(table);
  if (!names) {
    names = readNames(SHARED[table]);
    shared.set(table, names);
  }
  return names;
}

/** The shared tables, with a pack's own rows first. */
export class QuestTables {
  private readonly own = new Map<TableName, Names>();

  constructor(own: Partial<Record<TableName, string>> = {}) {
    for (const [table, source] of Object.entries(own)) this.own.set(table as TableName, readNames(source));
  }

  /** Numbers of a row in the order of its columns; undefined for an unknown name. */
  row(table: TableName, name: string): readonly number[] | undefined {
    return this.own.get(table)?.get(name) ?? sharedNames(table).get(name);
  }

  /** Number of a spell, disease, sound, foe, flag or message. */
  id(table: TableName, name: string): number | undefined {
    return this.row(table, name)?.[0];
  }
}

/** Number of a message from its number or static name; 0 if unknown. */
export function messageId(text: string): number {
  return /^\d+$/.test(text) ? Number(text) : (sharedNames('staticMessages').get(text)?.[0] ?? 0);
}

export function isFlagName(name: string): boolean {
  return sharedNames('globalVars').has(name);
}

/** All numbers in the first column of a shared table. */
export const numbersOf = (table: TableName): ReadonlySet<number> =>
  new Set([...sharedNames(table).values()].map(([number = 0]) => number));
