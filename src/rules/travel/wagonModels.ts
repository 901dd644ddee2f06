/**
 * Measures of the player's wagon, for its model, its drawing and the harness. In metres; the origin is the
 * centre on the ground, and north is ahead.
 */

/**
 * Model ids in the data folder. The origin of a wheel is its axle; a trace is one metre long, to the north.
 */
export const WAGON_MODELS = { wagon: 95_101, wheel: 95_102, trace: 95_103 } as const;

export const WHEELS: readonly { readonly x: number; readonly z: number; readonly radius: number }[] = [
  { x: -0.88, z: -0.95, radius: 0.56 },
  { x: 0.88, z: -0.95, radius: 0.56 },
  { x: -0.82, z: 0.95, radius: 0.44 },
  { x: 0.82, z: 0.95, radius: 0.44 },
];

/** Swingletrees: the bars that the horse pulls, each with a trace on either side. */
interface VehicleModel {
  readonly hitch: number;
  readonly trees: readonly number[];
}

const VEHICLES: Readonly<Record<string, VehicleModel>> = {
  wagon: { hitch: 1.62, trees: [0] },
};
const TREE = { half: 0.36, y: 0.66, back: 0.06 } as const;
const SAG = 0.02;

export interface TracePoint {
  readonly tree: number;
  readonly side: 1 | -1;
  readonly at: readonly [x: number, y: number, z: number];
}

/** Where the traces are attached, one swingletree after the other, left side first. */
export function harnessTracePoints(kind: string): readonly TracePoint[] {
  const { hitch, trees } = VEHICLES[kind] ?? { hitch: 0, trees: [] };
  return trees.flatMap((x, tree) =>
    ([-1, 1] as const).map((side) => ({
      tree,
      side,
      at: [x + side * TREE.half, TREE.y - SAG, hitch - TREE.back - 0.04] as const,
    })),
  );
}
