/** Models that the game itself speaks of; the rest are named by blocks, quests and layouts. */

import { CLIMATE, FIRST_CLIMATE } from './places';

/** One of the two leaves of a city gate; a town shuts them at night. */
export const CITY_GATE_LEAF = 446;

/** What stands in the middle of a market, by the land's climate. */
export const marketMonument = (climate: number): number => 90_020 + climate - FIRST_CLIMATE;
/** The one that blocks name; a town shows its own land's. */
export const BUILT_MONUMENT = marketMonument(CLIMATE.Woodlands);
