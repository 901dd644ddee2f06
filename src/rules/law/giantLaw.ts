/** What the giants of the mountains think of one of their own who lives among the small. */

export interface GiantStanding {
  /** Grows with every giant that is met in peace. */
  honour: number;
  /** Enemies still to be felled for kin that one has slain. */
  debt: number;
}

const RANKS = [
  ['kin', 0],
  ['hillkin', 4],
  ['clansman', 10],
  ['elder', 24],
] as const;
export type GiantRank = (typeof RANKS)[number][0] | 'outcast';

/** People who hunt giants, felled for each of one's own that one has slain. */
const BLOOD_PRICE = 6;

export const rankAmongGiants = ({ honour, debt }: GiantStanding): GiantRank =>
  debt > 0 ? 'outcast' : (RANKS.findLast(([, least]) => honour >= least)?.[0] ?? 'kin');

/** From this rank on they do not only let one be. */
export const fightBeside = (standing: GiantStanding): boolean =>
  ['clansman', 'elder'].includes(rankAmongGiants(standing));

export function slayKin(standing: GiantStanding): void {
  standing.honour = 0;
  standing.debt += BLOOD_PRICE;
}

/** An enemy of the giants has fallen; true when that was the last that one owed. */
export function payBlood(standing: GiantStanding): boolean {
  if (standing.debt === 0) return false;
  standing.debt--;
  return standing.debt === 0;
}
