/**
 * The game's own small models of things held in hands that the body files lack: lights, spell fire, and a bow with a
 * string that can be drawn. They are surfaces of revolution: outlines around the y axis that begin and end on it. The
 * first bone carries the thing, the second its flame or string.
 */

import { RAMP, type Ramp } from '../../core/codes/ramps';
import { GRAINS, type SkinMesh } from './body';

interface Turned {
  /** `ahead` moves the ring's middle forward, for bent shapes. */
  readonly outline: readonly (readonly [height: number, radius: number, ahead?: number])[];
  /** Lies pointing forward from the hand instead of standing upright in it. */
  readonly lies?: boolean;
  /** Index of the ring that follows the second bone, or 'all'. */
  readonly second?: number | 'all';
  readonly ramp: Ramp;
  readonly shade: number;
  readonly grain?: (typeof GRAINS)[number];
  readonly shine?: number;
  readonly glows?: boolean;
  /** Metres by which it is nearer to the eye: flames are layers, the brightest in front. */
  readonly leaf?: number;
}

/** Layers of a flame, each smaller than the one behind it. Sizes are relative to those of a torch. */
const flame = (foot: number, size: number, colours: readonly [Ramp, Ramp]): readonly Turned[] =>
  (
    [
      [0, 1, colours[0], 8.5],
      [0.008, 0.68, colours[1], 10.5],
      [0.015, 0.38, RAMP.cream, 13.5],
    ] as const
  ).map(([nearer, share, ramp, shade]) => ({
    outline: [
      [0, 0],
      [0.03, 0.034],
      [0.07, 0.041],
      [0.12, 0.026],
      [0.17, 0.01],
      [0.21, 0],
    ].map(([height, radius]) => [foot + height! * size * share, radius! * size * share] as const),
    ramp,
    shade,
    glows: true,
    leaf: nearer * size,
  }));

const FIRE = [RAMP.red, RAMP.gold] as const;

const TORCH: readonly Turned[] = [
  {
    outline: [
      [-0.13, 0],
      [-0.13, 0.013],
      [0.2, 0.015],
      [0.2, 0],
    ],
    ramp: RAMP.wood,
    shade: 7,
    grain: 'wood',
  },
  {
    outline: [
      [0.13, 0],
      [0.14, 0.024],
      [0.18, 0.033],
      [0.27, 0.035],
      [0.285, 0.02],
      [0.285, 0],
    ],
    ramp: RAMP.dark,
    shade: 5,
    grain: 'cloth',
  },
  ...flame(0.265, 0.95, FIRE),
];

/** Hangs from the hand by its ring. */
const LANTERN: readonly Turned[] = [
  {
    outline: [
      [-0.07, 0],
      [-0.07, 0.006],
      [0, 0.006],
      [0, 0],
    ],
    ramp: RAMP.dark,
    shade: 7,
    shine: 0.4,
  },
  {
    outline: [
      [-0.12, 0],
      [-0.12, 0.062],
      [-0.09, 0.045],
      [-0.07, 0.012],
      [-0.07, 0],
    ],
    ramp: RAMP.gold,
    shade: 7,
    shine: 0.7,
  },
  {
    outline: [
      [-0.23, 0],
      [-0.23, 0.05],
      [-0.12, 0.05],
      [-0.12, 0],
    ],
    ramp: RAMP.gold,
    shade: 13,
    glows: true,
  },
  {
    outline: [
      [-0.27, 0],
      [-0.27, 0.064],
      [-0.23, 0.058],
      [-0.23, 0],
    ],
    ramp: RAMP.gold,
    shade: 7,
    shine: 0.7,
  },
];

const CANDLE: readonly Turned[] = [
  {
    outline: [
      [-0.06, 0],
      [-0.06, 0.013],
      [0.03, 0.013],
      [0.03, 0],
    ],
    ramp: RAMP.gold,
    shade: 7,
    shine: 0.6,
  },
  {
    outline: [
      [0.03, 0],
      [0.03, 0.02],
      [0.04, 0.055],
      [0.045, 0.055],
      [0.045, 0],
    ],
    ramp: RAMP.gold,
    shade: 7,
    shine: 0.6,
  },
  {
    outline: [
      [0.045, 0],
      [0.045, 0.014],
      [0.13, 0.013],
      [0.13, 0],
    ],
    ramp: RAMP.cream,
    shade: 11,
  },
  ...flame(0.125, 0.42, FIRE),
];

/** Metres from the grip to the tips, and from the line between the tips back to the string. */
const [BOW, STRING] = [0.62, 0.16];
/** Height of the arrow above the grip, as it rests on the fist. */
const ABOVE = 0.058;
const BENT: readonly Turned[] = [
  {
    outline: [-1, -1, -0.85, -0.6, -0.3, -0.09, 0.09, 0.3, 0.6, 0.85, 1, 1].map((share, ring, { length }) => [
      share * BOW,
      ring === 0 || ring === length - 1 ? 0 : 0.014 - 0.008 * Math.abs(share),
      -STRING * share ** 2,
    ]),
    ramp: RAMP.wood,
    shade: 7,
    grain: 'wood',
  },
  {
    outline: [
      [-0.07, 0],
      [-0.07, 0.0165],
      [0.07, 0.0165],
      [0.07, 0],
    ],
    ramp: RAMP.dark,
    shade: 6,
    grain: 'hide',
  },
  {
    outline: [
      [-BOW, 0.0022, -STRING],
      [ABOVE, 0.0022, -STRING],
      [BOW, 0.0022, -STRING],
    ],
    ramp: RAMP.cream,
    shade: 9,
    second: 1,
  },
];
const SHAFT: readonly Turned[] = [
  {
    outline: [
      [-STRING, 0],
      [-STRING, 0.0065],
      [0.56, 0.0065],
      [0.56, 0],
    ],
    ramp: RAMP.tan,
    shade: 10.5,
  },
  {
    outline: [
      [-0.13, 0.0065],
      [-0.12, 0.017],
      [-0.02, 0.013],
      [0, 0.0065],
    ],
    ramp: RAMP.red,
    shade: 7,
  },
  {
    outline: [
      [0.55, 0.0065],
      [0.56, 0.011],
      [0.62, 0],
    ],
    ramp: RAMP.steel,
    shade: 10,
    shine: 0.8,
  },
];
const ARROW = SHAFT.map(
  (part): Turned => ({
    ...part,
    outline: part.outline.map(([height, radius]) => [height, radius, -ABOVE]),
    lies: true,
    second: 'all',
  }),
);

/** In the order of the elements. */
const SPELLS: readonly (readonly [Ramp, Ramp])[] = [
  FIRE,
  [RAMP.blue, RAMP.steel],
  [RAMP.grass, RAMP.olive],
  [RAMP.gold, RAMP.straw],
  [RAMP.plum, RAMP.teal],
];

const MODELS: Readonly<Record<string, readonly Turned[]>> = {
  Torch: TORCH,
  Lantern: LANTERN,
  Candle: CANDLE,
  Bow: BENT,
  DrawnBow: [...BENT, ...ARROW],
  ...Object.fromEntries(SPELLS.map((colours, element) => [`spell${element}`, flame(-0.08, 1.1, colours)])),
};
export const OWN_BONES = 2;
const SIDES = 12;
/** Depth of a flame layer relative to its width. */
const FLAT = 0.1;

export const hasOwnModel = (name: string): boolean => name in MODELS;

/** Relative change of a flame's height at a time. */
export const flicker = (seconds: number): number =>
  0.1 * Math.sin(seconds * 19) + 0.07 * Math.sin(seconds * 31);

/** Height above the grip at which the flame begins to move, in metres. */
export function flameFoot(name: string): number {
  const flame = MODELS[name]?.find(({ leaf }) => leaf !== undefined);
  return flame ? flame.outline[0]![0] : 0;
}

export function ownModel(name: string): SkinMesh {
  const positions: number[] = [];
  const normals: number[] = [];
  const looks: number[] = [];
  const bones: number[] = [];
  const triangles: number[] = [];
  for (const { outline, ramp, shade, grain = 'smooth', shine = 0, glows, leaf, lies, second } of MODELS[
    name
  ] ?? []) {
    const deep = leaf === undefined ? 1 : FLAT;
    for (const [ring, [height, radius, ahead = 0]] of outline.entries()) {
      const [below, above] = [outline[ring - 1] ?? outline[ring]!, outline[ring + 1] ?? outline[ring]!];
      // Perpendicular to the outline.
      const [out, up] = [above[0] - below[0], below[1] - above[1]];
      const long = Math.hypot(out, up) || 1;
      for (let side = 0; side <= SIDES; side++) {
        const turn = (side / SIDES) * Math.PI * 2;
        const [x, z] = [Math.cos(turn), Math.sin(turn)];
        const place = [x * radius, height, z * radius * deep - (leaf ?? 0) + ahead] as const;
        const normal = [(x * out) / long, up / long, (z * out) / long] as const;
        // Rotates from upright to lying, without mirroring.
        positions.push(...(lies ? ([place[0], -place[2], place[1]] as const) : place));
        normals.push(...(lies ? ([normal[0], -normal[2], normal[1]] as const) : normal));
        looks.push(ramp + 16 * GRAINS.indexOf(grain), shade * 16, glows ? 0 : 255, shine * 255);
        bones.push(leaf !== undefined || second === 'all' || second === ring ? 1 : 0, 0, 0, 0);
        if (ring === 0 || side === SIDES) continue;
        const here = positions.length / 3 - 1;
        const under = here - SIDES - 1;
        triangles.push(here, here + 1, under, under, here + 1, under + 1);
      }
    }
  }
  return {
    positions: Float32Array.from(positions),
    normals: Float32Array.from(normals),
    looks: Uint8Array.from(looks),
    bones: Uint8Array.from(bones),
    shares: Uint8Array.from(bones, (_, at) => (at % 4 === 0 ? 255 : 0)),
    triangles: Uint16Array.from(triangles),
  };
}
