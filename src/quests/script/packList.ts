/** The lists of quest packs: which quests somebody may be offered, and by whom. */

import { readListRows } from './tables';

export interface PackRow {
  readonly name: string;
  /** The guild or the people of society that offer it, or `None`. */
  readonly group: string;
  /** `N` for strangers, `M` for members, `P` for a letter to join, a temple's letter, or `M` and `F` for the player's sex. */
  readonly membership: string;
  /** Below 10 a rank or level, from 10 on a reputation. */
  readonly minReq: number;
  /** `1` once only, `X` for adults. */
  readonly flag: string;
  /** The player's level from which it is offered: what would kill a beginner waits. Lists may do without. */
  readonly level: number;
  /** The last level at which one counts as new here: such errands come first and are always to be had; 0 for anybody. */
  readonly until: number;
}

const COLUMNS = ['name', 'group', 'membership', 'minReq', 'flag'] as const;

export function readPackList(source: string): readonly PackRow[] {
  const { columns, rows } = readListRows(source);
  const at = COLUMNS.map((column) => {
    const found = columns.indexOf(column);
    if (found < 0) throw new Error(`[quest] a list of quests lacks the column ${column}`);
    return found;
  });
  const [from, until] = ['level', 'until'].map((column) => columns.indexOf(column));
  return rows.map((cells) => {
    const [name = '', group = '', membership = '', minReq = '', flag = ''] = at.map((place) => cells[place]);
    if (!/^\d+$/.test(minReq)) throw new Error(`[quest] the row of ${name} asks for "${minReq}"`);
    const level = (at = -1) => Number(cells[at] ?? 0);
    return { name, group, membership, minReq: Number(minReq), flag, level: level(from), until: level(until) };
  });
}
