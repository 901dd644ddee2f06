/**
 * Ground tiles. A tile code is one byte: the tile's index in the low six bits, two orientation flags above.
 * The four bases come first, then the transitions between neighbours in this order, then the solid tiles.
 */
export const GROUND = {
  Water: 0,
  Earth: 1,
  Grass: 2,
  Stone: 3,
  Cobbles: 40,
  Track: 41,
  Planks: 42,
  Field: 43,
} as const;
export type GroundTile = (typeof GROUND)[keyof typeof GROUND];

export const isRoad = (surface: number): boolean => surface === GROUND.Cobbles || surface === GROUND.Track;

/** Surfaces painted for each climate and season, in the order of their texture records. */
export const GROUND_SURFACES: readonly GroundTile[] = [
  GROUND.Water,
  GROUND.Earth,
  GROUND.Grass,
  GROUND.Stone,
  GROUND.Cobbles,
  GROUND.Track,
  GROUND.Planks,
  GROUND.Field,
];
