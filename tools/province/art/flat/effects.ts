/** Explosions, splashes and projectiles: moving sparks, drawn as small discs. */

import { type Bitmap, MASK_INDEX, type TextureRecord } from '../../../../src/assets/records';
import { type RandomSource, seededRandom } from '../../../../src/core/random';
import type { EFFECTS, MISSILES } from '../../catalogue';
import { arrowInFlight } from '../items/weapons';
import { colour, RAMP, type Ramp } from '../palette';

interface Spark {
  readonly x: number;
  readonly y: number;
  readonly radius: number;
  readonly ramp: Ramp;
  readonly tone: number;
}

/** All sparks at one moment; `time` runs from 0 to 1. */
type Burst = (time: number, random: RandomSource) => Spark[];

const SIZE = 48;
const FRAMES = 8;

/** `finer` multiplies the resolution, for what is seen from close by. */
function draw(sparks: readonly Spark[], finer = 1, width = SIZE * finer, height = width): Bitmap {
  const data = new Uint8Array(width * height).fill(MASK_INDEX);
  for (const spark of sparks) {
    const [x, y, radius] = [spark.x * finer, spark.y * finer, spark.radius * finer];
    for (let py = Math.floor(y - radius); py <= y + radius; py++) {
      for (let px = Math.floor(x - radius); px <= x + radius; px++) {
        const reach = Math.hypot(px - x, py - y) / Math.max(0.5, radius);
        if (reach > 1 || px < 0 || py < 0 || px >= width || py >= height) continue;
        // Lighter at the upper left of each spark.
        data[py * width + px] = colour(
          spark.ramp,
          spark.tone + (1 - reach) * 2 - ((px - x + py - y) / Math.max(1, radius)) * 0.7,
        );
      }
    }
  }
  return { width, height, data, palette: null };
}

/** Sparks that fly outwards, fall according to `weight`, and shrink. */
const spray =
  (
    count: number,
    reach: number,
    weight: number,
    size: number,
    hues: readonly (readonly [Ramp, number])[],
  ): Burst =>
  (time, random) =>
    Array.from({ length: count }, () => {
      const way = random() * Math.PI * 2;
      const speed = reach * (0.25 + random() * 0.75);
      const own = size * (0.5 + random() * 0.8);
      const [ramp, tone] = hues[Math.floor(random() * hues.length)]!;
      const gone = Math.sqrt(time);
      return {
        x: SIZE / 2 + Math.cos(way) * speed * gone,
        y: SIZE / 2 + Math.sin(way) * speed * gone * 0.8 + weight * time * time,
        radius: own * (1 - time * 0.85),
        ramp,
        tone: tone + (1 - time) * 2,
      };
    });

/** Clouds that rise, grow and become thinner. */
const cloud =
  (hue: Ramp, tone: number, rise: number): Burst =>
  (time, random) =>
    Array.from({ length: 16 }, () => {
      const way = random() * Math.PI * 2;
      const out = 4 + time * 12 * random();
      return {
        x: SIZE / 2 + Math.cos(way) * out,
        y: SIZE / 2 + 6 + Math.sin(way) * out * 0.7 - time * rise,
        radius: (3 + random() * 3) * Math.sin(Math.min(1, time * 1.1 + 0.15) * Math.PI),
        ramp: hue,
        tone: tone + random() * 2.4 - time,
      };
    });

/** Discs along a line from the middle, which gets thinner towards its end. */
function ray(way: number, from: number, to: number, width: number, ramp: Ramp, tone: number): Spark[] {
  const steps = Math.max(2, Math.ceil((to - from) * 2));
  return Array.from({ length: steps }, (_, step) => {
    const share = step / (steps - 1);
    const out = from + (to - from) * share;
    return {
      x: SIZE / 2 + Math.cos(way) * out,
      y: SIZE / 2 + Math.sin(way) * out,
      radius: Math.max(0.3, width * Math.sin(Math.PI * (0.15 + 0.85 * share))),
      ramp,
      tone: tone + share,
    };
  });
}

/** A flash with ragged points in the first frames. */
function flash(time: number, ramp: Ramp): Spark[] {
  if (time > 0.4) return [];
  const layer = (size: number, ramp: Ramp, tone: number): Spark[] => [
    { x: SIZE / 2, y: SIZE / 2, radius: size * 0.42, ramp, tone },
    ...Array.from({ length: 11 }, (_, point) => {
      const way = ((point + (point % 2) * 0.4) / 11) * Math.PI * 2;
      return ray(way, 0, size * (0.62 + ((point * 7) % 5) * 0.13), size * 0.2, ramp, tone);
    }).flat(),
  ];
  return [...layer(17 * (1 - time * 1.6), ramp, 12), ...layer(11 * (1 - time * 2), RAMP.cream, 15)];
}

/** One shape in layers: each is smaller and lighter than the one behind it. */
const layered = (
  shapes: readonly { x: number; y: number; size: number; tail: number }[],
  layers: readonly (readonly [share: number, ramp: Ramp, tone: number])[],
): Spark[] =>
  layers.flatMap(([share, ramp, tone]) =>
    shapes.flatMap(({ x, y, size, tail }) =>
      Array.from({ length: 7 }, (_, step) => ({
        x: x + Math.sin(step + size * 9) * 0.3 * step * tail * 0.2,
        y: y - (step / 6) * tail * share,
        radius: size * share * (1 - step / 7),
        ramp,
        tone,
      })),
    ),
  );

/** Flames that roll outwards and up, and cool down from white to red. */
const flames: Burst = (time, random) => {
  const out = Math.sqrt(time);
  const tongues = Array.from({ length: 24 }, () => {
    const way = random() * Math.PI * 2;
    const reach = (3 + random() * 13) * out;
    return {
      x: SIZE / 2 + Math.cos(way) * reach,
      y: SIZE / 2 + 3 + Math.sin(way) * reach * 0.8 - time * 5,
      size: (3 + random() * 3) * (1 - time) ** 0.6,
      tail: 5 + random() * 7,
    };
  });
  const heat = 1 - time;
  return [
    ...flash(time, RAMP.gold),
    ...layered(tongues, [
      [1.15, RAMP.red, 6],
      [0.95, RAMP.red, 10],
      [0.85 * heat ** 0.5, RAMP.gold, 10],
      [0.6 * heat, RAMP.gold, 14],
      [0.5 * heat ** 2, RAMP.cream, 15],
    ]),
    ...spray(16, 23, 5, 0.8, [[RAMP.gold, 12]])(time, random),
  ];
};

/** Splinters of ice in a cold mist. */
const splinters: Burst = (time, random) => {
  const out = Math.sqrt(time);
  const mist = Array.from({ length: 9 }, () => {
    const way = random() * Math.PI * 2;
    return {
      x: SIZE / 2 + Math.cos(way) * 10 * out,
      y: SIZE / 2 + Math.sin(way) * 9 * out,
      radius: 5 * (1 - time),
      ramp: RAMP.blue,
      tone: 9 + random() * 2,
    };
  });
  const ice = Array.from({ length: 17 }, (_, n) => {
    const way = ((n + random() * 0.7) / 17) * Math.PI * 2;
    const far = (10 + random() * 12) * out;
    const near = Math.max(0, far - 11 * (1 - time * 0.7));
    return [
      ray(way, near, far, 2.1 * (1 - time * 0.6), RAMP.blue, 10),
      ray(way, near + 1, far - 1, 1.1 * (1 - time * 0.6), RAMP.steel, 14),
    ].flat();
  });
  return [...mist, ...flash(time, RAMP.steel), ...ice.flat()];
};

/** A boiling cloud with bubbles that rise from it. */
const fumes: Burst = (time, random) => {
  const puffs = Array.from({ length: 20 }, () => {
    const way = random() * Math.PI * 2;
    const reach = (4 + random() * 13) * Math.sqrt(time);
    return {
      x: SIZE / 2 + Math.cos(way) * reach,
      y: SIZE / 2 + Math.sin(way) * reach * 0.75 - time * 4,
      size: (3 + random() * 4) * (1 - time * time),
      tail: 0,
    };
  });
  return [
    ...flash(time, RAMP.olive),
    ...layered(puffs, [
      [1.1, RAMP.grass, 3],
      [0.95, RAMP.grass, 7],
      [0.6 * (1 - time), RAMP.olive, 12],
    ]),
    ...spray(14, 20, -9, 1.3, [[RAMP.olive, 13]])(time, random),
  ];
};

/** Lightning that forks out of the middle, another way in each frame. */
function lightning(time: number, random: RandomSource, far: number): Spark[] {
  // `random` begins the same way in each frame.
  for (let skip = Math.round(time * 40); skip > 0; skip--) random();
  const sparks: Spark[] = [];
  const fork = (x: number, y: number, way: number, left: number, width: number): void => {
    let [atX, atY, heading] = [x, y, way];
    let rest = left;
    while (rest > 0) {
      // Straight pieces with sharp bends.
      const long = 2 + random() * 3.5;
      const bend = heading + (random() - 0.5) * 1.5;
      const thin = width * (0.35 + (0.65 * rest) / left);
      for (let step = 0; step < long; step += 0.4) {
        atX += Math.cos(bend) * 0.4;
        atY += Math.sin(bend) * 0.4;
        sparks.push(
          { x: atX, y: atY, radius: thin * 2.1, ramp: RAMP.blue, tone: 10 },
          { x: atX, y: atY, radius: thin, ramp: RAMP.steel, tone: 14.5 },
        );
      }
      rest -= long;
      if (width > 0.5 && random() < 0.45)
        fork(atX, atY, bend + (random() < 0.5 ? -0.9 : 0.9), rest * 0.6, width * 0.6);
      heading += (random() - 0.5) * 0.5;
    }
  };
  for (let bolt = 0; bolt < 6; bolt++) {
    const way = ((bolt + random() * 0.8) / 6) * Math.PI * 2;
    fork(SIZE / 2, SIZE / 2, way, far * (0.7 + random() * 0.7), 0.95 * (1 - time * 0.6));
  }
  return [RAMP.blue, RAMP.steel].flatMap((ramp) => sparks.filter((spark) => spark.ramp === ramp));
}

const bolts: Burst = (time, random) => [
  ...flash(time, RAMP.blue),
  ...(time < 0.85 ? lightning(time, random, 19) : []),
];

/** A star with four points. */
const star = (x: number, y: number, size: number): Spark[] =>
  [0, 1, 2, 3].flatMap((arm) =>
    ray((arm * Math.PI) / 2, 0, size, 0.9, RAMP.teal, 13).map((spark) => ({
      ...spark,
      x: spark.x + x,
      y: spark.y + y,
    })),
  );

const ring = (wide: number, width: number): Spark[] =>
  Array.from({ length: 90 }, (_, n) => ({
    x: SIZE / 2 + Math.cos((n / 90) * Math.PI * 2) * wide,
    y: SIZE / 2 + Math.sin((n / 90) * Math.PI * 2) * wide,
    radius: width,
    ramp: RAMP.plum,
    tone: 11,
  }));

/** A ring that opens, with stars that circle outwards. */
const stars: Burst = (time, random) => {
  const out = Math.sqrt(time);
  const circling = Array.from({ length: 12 }, (_, n) => {
    const way = (n / 12) * Math.PI * 2 + time * 2.4;
    const far = (7 + random() * 12) * out;
    return star(Math.cos(way) * far, Math.sin(way) * far, 4 * (1 - time));
  });
  return [...ring(21 * out, 2 * (1 - time)), ...flash(time, RAMP.plum), ...circling.flat()];
};

/**
 * Pixels of a column of smoke, its frames, and the puffs in it. Finer ones would not fit into the renderer's atlas. The
 * renderer makes it transparent: holes in it would be coarse from nearby, and close in mipmaps.
 */
const PLUME = { width: 40, height: 150, finer: 1.6, frames: 16, puffs: 19 } as const;

/** Smoke that rises without end: each puff takes the place of the next one above. */
function plume(): TextureRecord {
  const { width, height, finer, frames, puffs } = PLUME;
  const pictures = Array.from({ length: frames }, (_, frame) => {
    const sparks = Array.from({ length: puffs }, (_, puff): Spark => {
      const up = (puff + frame / frames) / puffs;
      const bend = Math.sin(up * 7 + 1) * 4 * up + up * up * 7;
      return {
        x: width * 0.5 + bend + (puff % 2 === 0 ? -1 : 1) * up * 3.5 * Math.sin(up * Math.PI),
        y: height - 3 - up * (height - 14),
        radius: (3.4 + up * 8) * Math.min(1, up * 14) * Math.min(1, (1 - up) * 8),
        ramp: RAMP.stone,
        tone: 6.5 + up * 4.5,
      };
    });
    return draw(sparks.reverse(), finer, width * finer, height * finer);
  });
  return { frames: pictures, framesPerSecond: 10, worldWidth: 7.5, worldHeight: 28, glows: false };
}

const BURSTS: Record<Exclude<(typeof EFFECTS)[number], 'plume'>, Burst> = {
  blood: spray(22, 17, 16, 2.6, [
    [RAMP.red, 5],
    [RAMP.red, 3.5],
    [RAMP.red, 6.5],
  ]),
  spark: spray(18, 20, 8, 1.4, [
    [RAMP.gold, 11],
    [RAMP.cream, 13],
  ]),
  dust: cloud(RAMP.tan, 8, 8),
  splash: spray(26, 18, 14, 2, [
    [RAMP.teal, 9],
    [RAMP.steel, 12],
  ]),
  burstFire: flames,
  burstCold: splinters,
  burstPoison: fumes,
  burstShock: bolts,
  burstMagic: stars,
  smoke: cloud(RAMP.stone, 6.5, 18),
  /** Mud above a pit in the sea bed. It drifts in a loop and never thins out. */
  murk: (time, random) =>
    Array.from({ length: 15 }, (_, puff) => {
      const way = random() * Math.PI * 2;
      const out = 13 * Math.sqrt(random());
      const sways = Math.sin(time * Math.PI * 2 + puff) * 1.2;
      return {
        x: SIZE / 2 + Math.cos(way) * out + sways,
        y: SIZE / 2 + Math.sin(way) * out * 0.8,
        radius: 3 + random() * 4,
        ramp: RAMP.dark,
        tone: 0.6 + random() * 1.4,
      };
    }),
  /** A black pit with a ragged edge. */
  pit: (_, random) => [
    { x: SIZE / 2, y: SIZE / 2, radius: SIZE / 2 - 5, ramp: RAMP.dark, tone: -2 },
    ...Array.from({ length: 26 }, (_, stone) => {
      const way = (stone / 26) * Math.PI * 2;
      const out = SIZE / 2 - 6 + random() * 2;
      return {
        x: SIZE / 2 + Math.cos(way) * out,
        y: SIZE / 2 + Math.sin(way) * out,
        radius: 2 + random() * 2,
        ramp: RAMP.dark,
        tone: -1 + random(),
      };
    }),
  ],
  /** A ring on the ground that marks a target position. */
  mark: () =>
    Array.from({ length: 48 }, (_, dot) => {
      const way = (dot / 48) * Math.PI * 2;
      const out = SIZE / 2 - 3;
      return {
        x: SIZE / 2 + Math.cos(way) * out,
        y: SIZE / 2 + Math.sin(way) * out,
        radius: 1.8,
        ramp: RAMP.cream,
        tone: 11,
      };
    }),
};

const isSpell = (name: string): boolean => name.startsWith('burst');
const bright = (name: string): boolean => isSpell(name) || name === 'spark';

export function paintEffect(name: (typeof EFFECTS)[number]): TextureRecord {
  if (name === 'plume') return plume();
  const frames = Array.from({ length: FRAMES }, (_, frame) =>
    draw(BURSTS[name]((frame + 0.4) / FRAMES, seededRandom(name.length * 31)), isSpell(name) ? 2 : 1),
  );
  return { frames, framesPerSecond: 16, worldWidth: 1, worldHeight: 1, glows: bright(name) };
}

const around = (count: number, make: (way: number, n: number) => Spark[]): Spark[] =>
  Array.from({ length: count }, (_, n) => make((n / count) * Math.PI * 2, n)).flat();
const core = (radius: number, ramp: Ramp, tone: number): Spark => ({
  x: SIZE / 2,
  y: SIZE / 2,
  radius,
  ramp,
  tone,
});

/** Spells in flight. Each is a seamless loop; `turn` runs from 0 to a full circle. */
const FLYING: Record<
  Exclude<(typeof MISSILES)[number], 'arrow' | 'ball'>,
  (turn: number, random: RandomSource) => readonly Spark[]
> = {
  fire: (turn) => [
    ...layered(
      Array.from({ length: 13 }, (_, n) => {
        const way = (n / 13) * Math.PI * 2;
        return {
          x: SIZE / 2 + Math.cos(way) * 7,
          y: SIZE / 2 + 5 + Math.sin(way) * 7,
          size: 6 + Math.sin(turn + n * 2.1),
          tail: 11 + Math.sin(turn + n * 3.7) * 5,
        };
      }),
      [
        [1.1, RAMP.red, 6],
        [0.95, RAMP.red, 10],
        [0.75, RAMP.gold, 10],
        [0.55, RAMP.gold, 14],
        [0.35, RAMP.cream, 15],
      ],
    ),
    { ...core(6, RAMP.cream, 14), y: SIZE / 2 + 4 },
  ],
  cold: (turn) => [
    ...around(12, (way, n) => ray(way + turn / 6, 4, n % 2 ? 14 : 21, 2.6, RAMP.blue, 9)),
    ...around(12, (way, n) => ray(way + turn / 6, 4, n % 2 ? 13 : 19, 1.4, RAMP.steel, 14)),
    core(6.5, RAMP.steel, 12),
    core(4, RAMP.cream, 15),
  ],
  poison: (turn) =>
    layered(
      Array.from({ length: 12 }, (_, n) => {
        const way = (n / 12) * Math.PI * 2;
        const out = n % 3 === 0 ? 4 : 10 + Math.sin(turn + n * 1.9) * 2;
        return {
          x: SIZE / 2 + Math.cos(way) * out,
          y: SIZE / 2 + Math.sin(way) * out,
          size: 6 + Math.sin(turn + n * 2.3) * 1.4,
          tail: 0,
        };
      }),
      [
        [1.1, RAMP.grass, 3],
        [0.95, RAMP.grass, 7],
        [0.5, RAMP.olive, 12],
      ],
    ),
  shock: (turn, random) => [
    ...lightning(turn / Math.PI / 2, random, 17),
    core(5, RAMP.blue, 11),
    core(3.4, RAMP.cream, 15),
  ],
  magic: (turn) => [
    ...ring(16 + Math.sin(turn) * 1.5, 1.5),
    ...around(6, (way) => star(Math.cos(way + turn / 6) * 15, Math.sin(way + turn / 6) * 15, 5)),
    core(8, RAMP.plum, 9),
    core(5, RAMP.teal, 13),
    core(3, RAMP.cream, 15),
  ],
};

/** A cannonball. */
const IRON_BALL: readonly Spark[] = [
  { x: SIZE / 2, y: SIZE / 2, radius: SIZE / 2 - 2, ramp: RAMP.steel, tone: 2 },
  { x: SIZE / 2 - 4, y: SIZE / 2 - 5, radius: 5, ramp: RAMP.steel, tone: 7 },
];

export function paintMissile(name: (typeof MISSILES)[number]): TextureRecord {
  if (name === 'arrow') return arrowInFlight();
  if (name === 'ball')
    return { frames: [draw(IRON_BALL)], framesPerSecond: 1, worldWidth: 0.3, worldHeight: 0.3, glows: false };
  const frames = Array.from({ length: FRAMES }, (_, frame) =>
    draw(FLYING[name]((frame / FRAMES) * Math.PI * 2, seededRandom(7)), 2),
  );
  return { frames, framesPerSecond: 14, worldWidth: 0.6, worldHeight: 0.6, glows: true };
}
