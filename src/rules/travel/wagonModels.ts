/** The player's wagon as whoever builds, draws and harnesses it knows it: metres, its middle on the ground, north ahead. */

/** Numbers of its models in the data folder; a wheel stands on its axle, a trace reaches one metre northwards. */
export const WAGON_MODELS = { wagon: 95_101, wheel: 95_102, trace: 95_103 } as const;

export const WHEELS: readonly { readonly x: number; readonly z: number; readonly radius: number }[] = [
  { x: -0.88, z: -0.95, radius: 0.56 },
  { x: 0.88, z: -0.95, radius: 0.56 },
  { x: -0.82, z: 0.95, radius: 0.44 },
  { x: 0.82, z: 0.95, radius: 0.44 },
];

/** What a horse pulls by: bars across the pole, each with a trace on either side. */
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

/** Where the traces of a vehicle are made fast, tree by tree, the left side first. */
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
