/** Directions in which a road leaves a map pixel: a bit for each neighbour, and the offset to it. */
export const RoadDirectionBits = Object.freeze([
  { bit: 128, dx: 0, dy: 1 },
  { bit: 64, dx: 1, dy: 1 },
  { bit: 32, dx: 1, dy: 0 },
  { bit: 16, dx: 1, dy: -1 },
  { bit: 8, dx: 0, dy: -1 },
  { bit: 4, dx: -1, dy: -1 },
  { bit: 2, dx: -1, dy: 0 },
  { bit: 1, dx: -1, dy: 1 },
] as const);
