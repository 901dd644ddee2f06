/** Eternal snow on high land: the ground, its plants and the far land use the same heights. */

/**
 * Metres above the sea. Snow begins at `from`, and up to `patches` higher where the noise is strongest. It is complete
 * `full` metres above its beginning.
 */
export const SNOW_LINE = { from: 520, patches: 170, full: 45 } as const;

/** Height above which most of the land is white. */
export const MOSTLY_WHITE_M = SNOW_LINE.from + SNOW_LINE.patches / 2 + SNOW_LINE.full / 2;
