/**
 * The game's own small models of things held in hands that the body files lack: lights, spell fire, and a bow with a
 * string that can be drawn. They are surfaces of revolution: outlines around the y axis that begin and end on it. The
 * first bone carries the thing, the second its flame or string.
 */

import { RAMP, type Ramp } from '../../core/codes/ramps';
import { type Dye, GRAINS, type SkinMesh } from './body';
import { recolour, recolouringOf } from './tarnCharacter';

interface Turned {
  /** `ahead` and `aside` move the ring's middle, for bent shapes. */
  readonly outline: readonly (readonly [height: number, radius: number, ahead?: number, aside?: number])[];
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

/** Layers from the back to the front get brighter. */
type Tongue = readonly [root: number, lean: number, tall: number, wide: number, layer: 0 | 1 | 2 | 3];
const TONGUES: readonly Tongue[] = [
  [-0.016, -0.02, 0.13, 0.013, 0],
  [0.017, 0.016, 0.15, 0.014, 0],
  [-0.006, 0.004, 0.215, 0.021, 0],
  [0.006, -0.03, 0.17, 0.017, 0],
  [0.01, 0.024, 0.115, 0.013, 1],
  [-0.009, -0.014, 0.12, 0.014, 1],
  [0, 0.002, 0.165, 0.0175, 1],
  [-0.004, -0.006, 0.105, 0.012, 2],
  [0.006, 0.006, 0.085, 0.0105, 2],
  [0.001, 0.001, 0.06, 0.008, 3],
];
/** A candle burns quietly. */
const CANDLE_TONGUES: readonly Tongue[] = [
  [0, 0.006, 0.16, 0.03, 0],
  [0, 0.004, 0.12, 0.022, 1],
  [0, 0.002, 0.09, 0.016, 2],
  [0, 0, 0.055, 0.01, 3],
];
/** Width of a tongue at shares of its height. */
const TONGUE = [
  [0, 0],
  [0.06, 0.7],
  [0.2, 1],
  [0.42, 0.86],
  [0.62, 0.52],
  [0.82, 0.24],
  [1, 0],
] as const;

/** Ragged tongues, the brightest in front. Sizes are relative to those of a torch. */
function flame(
  foot: number,
  size: number,
  [edge, core]: readonly [Ramp, Ramp],
  tongues = TONGUES,
): readonly Turned[] {
  const colours = [
    [edge, 8],
    [core, 8.6],
    [core, 11.6],
    [RAMP.cream, 14],
  ] as const;
  return tongues.map(([root, lean, tall, wide, layer], at) => ({
    outline: TONGUE.map(([share, width]) => [
      foot + share * tall * size,
      width * wide * size,
      0,
      // It waves on its way up.
      (root + lean * share ** 1.5 + Math.sin(share * 5 + at * 2) * 0.004 * share) * size,
    ]),
    ramp: colours[layer][0],
    shade: colours[layer][1],
    glows: true,
    leaf: (layer * 0.004 + at * 0.0005) * size,
  }));
}

const FIRE = [RAMP.red, RAMP.gold] as const;

/** Strips of cloth around the head of a torch, each a little wider than the gap above it. */
const STRIPS: readonly Turned[] = [0, 1, 2, 3, 4].map((strip) => {
  const low = 0.145 + strip * 0.026;
  const wide = 0.0205 + strip * 0.0009;
  return {
    outline: [
      [low - 0.004, wide - 0.004],
      [low, wide, 0, 0.0012],
      [low + 0.021, wide + 0.0016, 0, -0.0012],
      [low + 0.027, wide - 0.003],
    ],
    ramp: RAMP.wood,
    shade: [5, 4, 4.6, 3.4, 2.4][strip]!,
    grain: 'cloth',
  };
});
/** Embers along the upper edge of the head. */
const EMBERS: readonly Turned[] = Array.from({ length: 9 }, (_, ember) => {
  const turn = (ember / 9) * Math.PI * 2;
  const size = 0.0066 + (ember % 3) * 0.0014;
  const high = 0.266 + (ember % 2) * 0.006;
  const place = [Math.sin(turn) * 0.0225, Math.cos(turn) * 0.0225] as const;
  return {
    outline: [
      [high - size, 0, ...place],
      [high, size, ...place],
      [high + size, 0, ...place],
    ],
    ramp: ember % 3 === 0 ? RAMP.gold : RAMP.red,
    shade: ember % 3 === 0 ? 9 : 7.5,
    glows: true,
  };
});

const TORCH: readonly Turned[] = [
  {
    outline: [
      [-0.13, 0],
      [-0.13, 0.012],
      [0.15, 0.0145],
      [0.15, 0],
    ],
    ramp: RAMP.wood,
    shade: 7,
    grain: 'wood',
  },
  ...STRIPS,
  {
    outline: [
      [0.272, 0.022],
      [0.276, 0.014],
      [0.276, 0],
    ],
    ramp: RAMP.dark,
    shade: 2,
  },
  ...EMBERS,
  ...flame(0.258, 1, FIRE),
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
  // Behind the glass it is brightest around the flame.
  ...[
    [-0.23, -0.212, RAMP.gold, 11],
    [-0.212, -0.176, RAMP.cream, 13.5],
    [-0.176, -0.15, RAMP.gold, 12.5],
    [-0.15, -0.12, RAMP.gold, 9.6],
  ].map(
    ([low, high, ramp, shade]): Turned => ({
      outline: [
        [low!, 0.046],
        [high!, 0.046],
      ],
      ramp: ramp as Ramp,
      shade: shade!,
      glows: true,
    }),
  ),
  ...[0, 1, 2, 3, 4, 5].map((bar): Turned => {
    const turn = ((bar + 0.5) / 6) * Math.PI * 2;
    const place = [Math.sin(turn) * 0.05, Math.cos(turn) * 0.05] as const;
    return {
      outline: [
        [-0.235, 0.0042, ...place],
        [-0.115, 0.0042, ...place],
      ],
      ramp: RAMP.gold,
      shade: 6,
      shine: 0.6,
    };
  }),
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
  ...flame(0.125, 0.42, FIRE, CANDLE_TONGUES),
];

/** Metres from the line between a bow's tips back to the string. */
const STRING = 0.16;
/** Height of the arrow above the grip, as it rests on the fist. */
const ABOVE = 0.058;

interface BowShape {
  /** Metres from the grip to the tips, and thickness of the limbs. */
  readonly half: number;
  readonly thick: number;
  /** How far the tips bend forward again. */
  readonly recurve: number;
  readonly wood: readonly [ramp: Ramp, shade: number];
  /** Places of the metal bands, as shares of a limb. */
  readonly bands: readonly number[];
}

const LIMB = [-1, -1, -0.94, -0.85, -0.7, -0.5, -0.3, -0.13, 0.13, 0.3, 0.5, 0.7, 0.85, 0.94, 1, 1];

function bow({ half, thick, recurve, wood: [ramp, shade], bands }: BowShape): readonly Turned[] {
  const backAt = (share: number) =>
    -STRING * share ** 2 - recurve * Math.sin(Math.min(1, Math.abs(share)) * Math.PI) * Math.abs(share);
  const radiusAt = (share: number) => thick * (1 - 0.55 * Math.abs(share));
  const band = (from: number, to: number, more: number): Turned => ({
    outline: [from, from, to, to].map((share, ring) => [
      share * half,
      ring % 3 === 0 ? 0 : radiusAt(share) + more,
      backAt(share),
    ]),
    ramp: RAMP.steel,
    shade: 6.8,
    grain: 'metal',
    shine: 0.5,
  });
  return [
    {
      outline: LIMB.map((share, ring) => [
        share * half,
        ring === 0 || ring === LIMB.length - 1 ? 0 : radiusAt(share),
        backAt(share),
      ]),
      ramp,
      shade,
      grain: 'wood',
    },
    {
      outline: [
        [-0.07, 0],
        [-0.07, thick + 0.003],
        [0.07, thick + 0.003],
        [0.07, 0],
      ],
      ramp: RAMP.wood,
      shade: 3.4,
      grain: 'hide',
    },
    // The metal that a bow is named after: bands around the limbs, and the ends that hold the string.
    ...[-1, 1].flatMap((side) => [
      ...bands.map((at) => band(side * at - 0.018, side * at + 0.018, 0.0028)),
      band(side * 0.965 - 0.035, side * 0.965 + 0.035, 0.002),
    ]),
    {
      outline: [
        [-half, 0.0022, -STRING],
        [ABOVE, 0.0022, -STRING],
        [half, 0.0022, -STRING],
      ],
      ramp: RAMP.cream,
      shade: 9,
      second: 1,
    },
  ];
}

const SHORT_BOW = bow({
  half: 0.56,
  thick: 0.0165,
  recurve: 0.055,
  wood: [RAMP.wood, 6],
  bands: [0.19, 0.36, 0.72],
});
const LONG_BOW = bow({ half: 0.8, thick: 0.0145, recurve: 0, wood: [RAMP.tan, 8.4], bands: [0.125, 0.5] });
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
  bow: SHORT_BOW,
  drawnBow: [...SHORT_BOW, ...ARROW],
  longBow: LONG_BOW,
  drawnLongBow: [...LONG_BOW, ...ARROW],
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

/** The dye changes what is of metal. */
export function ownModel(name: string, dye: Dye | null = null): SkinMesh {
  const positions: number[] = [];
  const normals: number[] = [];
  const looks: number[] = [];
  const bones: number[] = [];
  const triangles: number[] = [];
  for (const { outline, ramp, shade, grain = 'smooth', shine = 0, glows, leaf, lies, second } of MODELS[
    name
  ] ?? []) {
    const deep = leaf === undefined ? 1 : FLAT;
    for (const [ring, [height, radius, ahead = 0, aside = 0]] of outline.entries()) {
      const [below, above] = [outline[ring - 1] ?? outline[ring]!, outline[ring + 1] ?? outline[ring]!];
      // Perpendicular to the outline.
      const [out, up] = [above[0] - below[0], below[1] - above[1]];
      const long = Math.hypot(out, up) || 1;
      for (let side = 0; side <= SIDES; side++) {
        const turn = (side / SIDES) * Math.PI * 2;
        const [x, z] = [Math.cos(turn), Math.sin(turn)];
        const place = [x * radius + aside, height, z * radius * deep - (leaf ?? 0) + ahead] as const;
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
  const colours = Uint8Array.from(looks);
  if (dye) recolour(colours, [recolouringOf(dye)]);
  return {
    positions: Float32Array.from(positions),
    normals: Float32Array.from(normals),
    looks: colours,
    bones: Uint8Array.from(bones),
    shares: Uint8Array.from(bones, (_, at) => (at % 4 === 0 ? 255 : 0)),
    triangles: Uint16Array.from(triangles),
  };
}
