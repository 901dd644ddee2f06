/** Models that the code itself uses. Blocks, quests and layouts name the others. */

import { CLIMATE, FIRST_CLIMATE } from './places';

/** One of the two leaves of a city gate, which a town closes at night. */
export const CITY_GATE_LEAF = 446;

/** The monument in the middle of a market, by climate. */
export const marketMonument = (climate: number): number => 90_020 + climate - FIRST_CLIMATE;
/** Blocks name this monument; a town replaces it with that of its climate. */
export const BUILT_MONUMENT = marketMonument(CLIMATE.Woodlands);
