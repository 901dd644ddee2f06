/** Parses the lists of quest packs: who offers which quest to whom. */

import { readListRows } from './tables';

export interface PackRow {
  readonly name: string;
  /** The guild or social group that offers it, or `None`. */
  readonly group: string;
  /**
   * `N` for non-members, `M` for members, `L` for non-members and members of a low rank, `P` for a letter of invitation,
   * a temple's letter, or `M` and `F` for the player's sex.
   */
  readonly membership: string;
  /** Below 10 a rank or level, from 10 on a reputation. */
  readonly minReq: number;
  /** `1` only once, `X` adult content. */
  readonly flag: string;
  /** Minimum level of the player, so that beginners get no deadly quests. Optional column. */
  readonly level: number;
  /** Maximum level for quests for beginners, which are offered first and are always available; 0 for no limit. */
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
