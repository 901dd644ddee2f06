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

function draw(sparks: readonly Spark[]): Bitmap {
  const data = new Uint8Array(SIZE * SIZE).fill(MASK_INDEX);
  for (const { x, y, radius, ramp, tone } of sparks) {
    for (let py = Math.floor(y - radius); py <= y + radius; py++) {
      for (let px = Math.floor(x - radius); px <= x + radius; px++) {
        const reach = Math.hypot(px - x, py - y) / Math.max(0.5, radius);
        if (reach > 1 || px < 0 || py < 0 || px >= SIZE || py >= SIZE) continue;
        // Lighter at the upper left of each spark.
        data[py * SIZE + px] = colour(
          ramp,
          tone + (1 - reach) * 2 - ((px - x + py - y) / Math.max(1, radius)) * 0.7,
        );
      }
    }
  }
  return { width: SIZE, height: SIZE, data, palette: null };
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

const burst =
  (core: Ramp, edge: Ramp): Burst =>
  (time, random) => [
    ...spray(34, 21, 0, 3.4, [
      [edge, 7],
      [core, 9],
    ])(time, random),
    ...(time < 0.55
      ? [
          { x: SIZE / 2, y: SIZE / 2, radius: 12 * (1 - time * 1.7), ramp: core, tone: 11 },
          { x: SIZE / 2, y: SIZE / 2, radius: 7 * (1 - time * 1.8), ramp: RAMP.cream, tone: 13.5 },
        ]
      : []),
  ];

const BURSTS: Record<(typeof EFFECTS)[number], Burst> = {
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
  burstFire: burst(RAMP.gold, RAMP.red),
  burstCold: burst(RAMP.steel, RAMP.blue),
  burstPoison: burst(RAMP.olive, RAMP.grass),
  burstShock: burst(RAMP.cream, RAMP.gold),
  burstMagic: burst(RAMP.teal, RAMP.plum),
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

const bright = (name: string): boolean => name.startsWith('burst') || name === 'spark';

export function paintEffect(name: (typeof EFFECTS)[number]): TextureRecord {
  const frames = Array.from({ length: FRAMES }, (_, frame) =>
    draw(BURSTS[name]((frame + 0.4) / FRAMES, seededRandom(name.length * 31))),
  );
  return { frames, framesPerSecond: 16, worldWidth: 1, worldHeight: 1, glows: bright(name) };
}

/** A ball with a moving surface, in a seamless loop. */
function orb(core: Ramp, edge: Ramp, time: number): Spark[] {
  const turn = time * Math.PI * 2;
  const licks = Array.from({ length: 14 }, (_, n): Spark => {
    const way = (n / 14) * Math.PI * 2 + Math.sin(turn + n) * 0.2;
    const out = 9 + Math.sin(turn * 2 + n * 2.1) * 2.4;
    return {
      x: SIZE / 2 + Math.cos(way) * out,
      y: SIZE / 2 + Math.sin(way) * out,
      radius: 4.4,
      ramp: edge,
      tone: 7,
    };
  });
  return [
    ...licks,
    { x: SIZE / 2, y: SIZE / 2, radius: 10, ramp: core, tone: 9 },
    { x: SIZE / 2 - 1, y: SIZE / 2 - 1, radius: 5.6, ramp: RAMP.cream, tone: 13 },
  ];
}

/** A cannonball. */
const IRON_BALL: readonly Spark[] = [
  { x: SIZE / 2, y: SIZE / 2, radius: SIZE / 2 - 2, ramp: RAMP.steel, tone: 2 },
  { x: SIZE / 2 - 4, y: SIZE / 2 - 5, radius: 5, ramp: RAMP.steel, tone: 7 },
];

const ORBS: Record<
  Exclude<(typeof MISSILES)[number], 'arrow' | 'ball'>,
  readonly [core: Ramp, edge: Ramp]
> = {
  fire: [RAMP.gold, RAMP.red],
  cold: [RAMP.steel, RAMP.blue],
  poison: [RAMP.olive, RAMP.grass],
  shock: [RAMP.straw, RAMP.gold],
  magic: [RAMP.teal, RAMP.plum],
};

export function paintMissile(name: (typeof MISSILES)[number]): TextureRecord {
  if (name === 'arrow') return arrowInFlight();
  if (name === 'ball')
    return { frames: [draw(IRON_BALL)], framesPerSecond: 1, worldWidth: 0.3, worldHeight: 0.3, glows: false };
  const [core, edge] = ORBS[name];
  const frames = Array.from({ length: FRAMES }, (_, frame) => draw(orb(core, edge, frame / FRAMES)));
  return { frames, framesPerSecond: 14, worldWidth: 0.6, worldHeight: 0.6, glows: true };
}
