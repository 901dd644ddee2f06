/** What stands along the roads, and the numbers of its models in the data folder. */

export const WAYSIDE_MODEL = {
  /** As long as a tile, their decks level with their middle. */
  stoneBridge: 90_001,
  woodenBridge: 90_002,
  milestone: 90_003,
  signpost: 90_004,
  shrine: 90_005,
  /** As long as a tile. */
  fence: 90_006,
  scarecrow: 90_007,
  haystack: 90_008,
  /** Where a breach has burned the land. */
  burntTree: 90_009,
  emberCrack: 90_010,
  windmill: 90_011,
  /** Four of them, around the shaft's end. */
  millSails: 90_012,
} as const;
export type WaysideKind = keyof typeof WAYSIDE_MODEL;

/** Where the sails turn, in the mill's own frame: metres above its foot and before its middle. */
export const MILL_SHAFT = { high: 9.2, before: 3.5 } as const;

/** Stones, ruins and tents that wilderness layouts use, too. */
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
