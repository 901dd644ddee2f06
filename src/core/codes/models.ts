/** Models that the game itself speaks of; the rest are named by blocks, quests and layouts. */

/** One of the two leaves of a city gate; a town shuts them at night. */
export const CITY_GATE_LEAF = 446;
