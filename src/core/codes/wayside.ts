/** Objects along roads, and the numbers of their models in the data folder. */

export const WAYSIDE_MODEL = {
  /** Bridges are one tile long; their origin is at the height of the deck. */
  stoneBridge: 90_001,
  woodenBridge: 90_002,
  milestone: 90_003,
  signpost: 90_004,
  shrine: 90_005,
  /** One tile long. */
  fence: 90_006,
  scarecrow: 90_007,
  haystack: 90_008,
  /** For land that a breach has burnt. */
  burntTree: 90_009,
  emberCrack: 90_010,
  windmill: 90_011,
  /** A mill has four sails around the end of its shaft. */
  millSails: 90_012,
} as const;
export type WaysideKind = keyof typeof WAYSIDE_MODEL;

/** End of the shaft in metres: height above the mill's base, and distance in front of its middle. */
export const MILL_SHAFT = { high: 9.2, before: 3.5 } as const;

/** Stones, ruins and tents, which wilderness layouts use as well. */
export const LANDMARK_MODEL = {
  tallStone: 43_005,
  leaningStone: 21_103,
  brokenStone: 21_107,
  column: 43_503,
  oldWall: 41_726,
  fallenDrum: 62_315,
  tent: 41_734,
} as const;
export type LandmarkKind = keyof typeof LANDMARK_MODEL;
