/** The mountain giants' opinion of a giant who lives among humans. */

export interface GiantStanding {
  /** Rises with every peaceful meeting with a giant. */
  honour: number;
  /** Enemies of the giants still to be killed, after the character has killed giants. */
  debt: number;
}

const RANKS = [
  ['kin', 0],
  ['hillkin', 4],
  ['clansman', 10],
  ['elder', 24],
] as const;
export type GiantRank = (typeof RANKS)[number][0] | 'outcast';

/** Giant hunters to be killed for each giant that the character has killed. */
const BLOOD_PRICE = 6;

export const rankAmongGiants = ({ honour, debt }: GiantStanding): GiantRank =>
  debt > 0 ? 'outcast' : (RANKS.findLast(([, least]) => honour >= least)?.[0] ?? 'kin');

/** From this rank on, giants help in fights; below it they only leave the character alone. */
export const fightBeside = (standing: GiantStanding): boolean =>
  ['clansman', 'elder'].includes(rankAmongGiants(standing));

export function slayKin(standing: GiantStanding): void {
  standing.honour = 0;
  standing.debt += BLOOD_PRICE;
}

/** Counts a killed enemy of the giants; true if it was the last one owed. */
export function payBlood(standing: GiantStanding): boolean {
  if (standing.debt === 0) return false;
  standing.debt--;
  return standing.debt === 0;
}
