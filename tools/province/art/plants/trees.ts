/** Trees, each kind with its own way of growing. */

import type { TreeKind } from '../../../../src/core/codes/trees';
import { mix } from '../../../../src/core/maths/scalar';
import type { RandomSource } from '../../../../src/core/random';
import type { Vec3 } from '../../../../src/core/units';
import { RAMP } from '../palette';
import { lit, type Paint, PlantCanvas } from './canvas';
import { type Crown, clump, type Growth, grow } from './crown';

/**
 * Paints a tree by looking up the painter of its kind and running it on a fresh canvas. Most
 * broadleaf trees share one painter that is configured by a set of proportions; the others build
 * their own stems and boughs and reuse the forking branches, clumps or fronds. Sizes are mostly
 * fractions of the tree's height, so one painter serves small and large trees. Painters leave
 * their result only on the canvas, which then adds snow and crops the picture. All of them draw
 * from the canvas's random source, so the order of calls is part of a tree's shape.
 */
export interface Tree {
  readonly kind: TreeKind;
  readonly metres: number;
  readonly leaf?: Paint;
  /** Without leaves: in winter, or dead. */
  readonly bare?: boolean;
}

/**
 * Pixels per metre. The spruce also uses it to space its needles, so a change here alters the
 * number of strokes as well as the size of the image.
 */
const PER_METRE = 32;

const BARK: Paint = { ramp: RAMP.wood, tone: 5.6 };
const GREY_BARK: Paint = { ramp: RAMP.stone, tone: 6 };
const UP: Vec3 = [0, 1, 0];

/**
 * The leaf is passed separately because `tree.leaf` may be missing; the caller fills in a default.
 */
type Painter = (canvas: PlantCanvas, tree: Tree, leaf: Paint) => void;

interface LeafTree {
  /** Length of the stem up to the first fork, relative to the height. */
  readonly trunk: number;
  /**
   * Radius of the stem at the ground, relative to the height.
   */
  readonly thick: number;
  readonly spread: number;
  /**
   * How many times the branches fork. Each fork multiplies the twigs by 3 or 4, so the work grows
   * quickly with it.
   */
  readonly forks: number;
  /**
   * Upward pull on the branches at each fork; handed on to `Growth`.
   */
  readonly rise: number;
  /** Radius of a clump of leaves relative to the tree's height, and the clump's height relative to its width. */
  readonly clump: number;
  readonly flat: number;
  readonly bark?: Paint;
  readonly leafSize?: number;
  readonly among?: Crown['among'];
}

/** Lengths of the stem and of the branches, which together reach the tree's height. Each level is a third shorter. */
function lengthsOf(metres: number, trunk: number, forks: number, rest: number): number[] {
  // Relative lengths 1, 0.68, 0.46 and so on, one for each level above the stem.
  const levels = Array.from({ length: forks }, (_, level) => 0.68 ** level);
  const whole = levels.reduce((sum, share) => sum + share * 0.78, 0);
  // Shares out the height left between the stem and the topmost leaves. For an oak of 10 m this
  // gives 2.4 m of stem and branches of about 3.4, 2.3 and 1.6 m. Together they exceed the
  // remaining height by a tenth, since leaning branches gain less height than their length.
  return [metres * trunk, ...levels.map((share) => (metres * (1 - trunk - rest) * share * 0.86) / whole)];
}

/** Clumps of leaves on forked branches. Most broadleaf trees differ only in these numbers. */
function leafTree(style: LeafTree): Painter {
  // Returns a painter that keeps no state between trees, so one style serves any number of them.
  return (canvas, tree, leaf) => {
    const { metres, bare } = tree;
    const bark = style.bark ?? BARK;
    const crown: Crown = {
      leaf,
      leafSize: style.leafSize ?? 4,
      density: 62,
      ...(style.among ? { among: style.among } : {}),
    };
    // A bare tree forks once more and reserves no height for leaves, so its fine twigs fill the
    // space that the clumps would take.
    const growth: Growth = {
      bark,
      spread: style.spread,
      lengths: lengthsOf(
        metres,
        style.trunk,
        style.forks + (bare ? 1 : 0),
        bare ? 0 : style.clump * style.flat,
      ),
      rise: style.rise,
      tip: (at) => {
        // Runs at forks inside the crown as well as at the ends of twigs, which closes the gaps
        // between the outer clumps.
        if (!bare)
          clump(canvas, at, metres * style.clump * (0.75 + canvas.random() * 0.5), style.flat, crown);
      },
    };
    // Very thick stems, such as the baobab's, go without roots.
    if (style.thick < 0.06) roots(canvas, metres * style.thick, bark);
    grow(canvas, [0, 0, 0], UP, metres * style.thick, growth);
  };
}

function roots(canvas: PlantCanvas, radius: number, bark: Paint): void {
  // One root to each side and a third near the middle, each leaning from the ground towards the
  // stem.
  for (const side of [-1, 1, 0.3]) {
    canvas.branch(
      [side * radius * 1.7, 0, 0.05],
      [side * radius * 0.3, radius * 2.6, 0],
      radius * 0.5,
      radius * 0.5,
      bark,
    );
  }
}

function birch(canvas: PlantCanvas, tree: Tree, leaf: Paint): void {
  // An ordinary leaf tree comes first, because the marks on the bark are drawn over its stem.
  leafTree({
    trunk: 0.3,
    thick: 0.013,
    spread: 0.4,
    forks: 3,
    rise: 0.9,
    clump: 0.08,
    flat: 1.2,
    bark: { ramp: RAMP.cream, tone: 11 },
    leafSize: 3,
  })(canvas, tree, leaf);
  // Short dark lines at irregular heights, up to 0.3 of the tree's height, where the stem ends and
  // the branches begin.
  for (let y = 0.2; y < tree.metres * 0.3; y += 0.12 + canvas.random() * 0.35) {
    const x = (canvas.random() - 0.5) * 0.1;
    // The z of 0.4 lies in front of the thin stem; at 0 the rounded bark would hide the marks.
    canvas.stroke([x, y, 0.4], [x + 0.07, y, 0.4], { ramp: RAMP.dark, tone: 5 });
  }
}

/** Layers of drooping branches, shorter towards the top. */
function spruce(canvas: PlantCanvas, { metres, kind }: Tree, leaf: Paint): void {
  const { random } = canvas;
  // Fir and spruce share this painter and differ in their width.
  const slim = kind === 'fir' ? 0.17 : 0.23;
  canvas.branch([0, 0, 0], [0, metres * 0.97, 0], metres * 0.02, 0.02, BARK);
  // Dark inner branches, so that the tree is not transparent.
  for (let y = metres * 0.12; y < metres * 0.9; y += 0.12) {
    // Half as wide as the boughs in front, so that the dark filling does not show beyond the
    // outline.
    const half = metres * slim * 0.5 * (1 - y / metres) ** 0.85;
    for (let x = -half; x < half; x += 0.09) {
      // Lies behind the stem at z = -0.2 and is about four shades darker than the needles, so it
      // shows only through gaps.
      canvas.stroke([x, y, -0.2], [x * 1.15, y - 0.25, -0.2], {
        ramp: leaf.ramp,
        tone: leaf.tone - 4.4 + random(),
      });
    }
  }
  // The number of layers follows the height, which keeps their distance about equal: 26 for a tree
  // of 10 m.
  const tiers = Math.round(metres * 2.6);
  for (let tier = 0; tier < tiers; tier++) {
    const share = tier / tiers;
    const y = mix(metres * 0.13, metres * 0.985, share ** 0.92);
    // Shrinks towards the top, but 0.12 m always remain. This also keeps `long` above 0, by which
    // the steps along a bough are divided.
    const reach = metres * slim * (1 - share) ** 0.85 + 0.12;
    const boughs = 15;
    for (let bough = 0; bough < boughs; bough++) {
      // Each bough has its own slot of the circle and a random place within it, so they are
      // irregular but leave no large gaps.
      const around = ((bough + random()) / boughs) * Math.PI * 2;
      const long = reach * (0.78 + random() * 0.36);
      const droop = long * (0.34 + random() * 0.12);
      const x = Math.cos(around) * long;
      const z = Math.sin(around) * long;
      // The step shrinks as the bough gets longer, so the needles stay about 1.3 pixels apart
      // along it before foreshortening.
      for (let along = 0.12; along <= 1; along += 0.4 / (long * PER_METRE * 0.3)) {
        // The square makes the bough leave the stem almost level and bend down more and more
        // towards its tip.
        const at: Vec3 = [x * along, y - droop * along * along, z * along];
        // Length of the needles: longest just beyond the middle of the bough and short at both
        // ends.
        const side = Math.sin(along * Math.PI * 0.9) * long * 0.17 + 0.03;
        const shade =
          leaf.tone + lit(Math.cos(around) * 0.7, 0.5 - along * 0.2, Math.sin(around) * 0.7) * 0.85;
        for (const turn of [-1, 1]) {
          const needle: Vec3 = [
            at[0] - Math.sin(around) * side * turn + x * 0.06,
            at[1] - side * (0.45 + random() * 0.5),
            at[2] + Math.cos(around) * side * turn,
          ];
          // Starts dark and gets 1.5 shades brighter towards the tip, which sets the layers off
          // from each other.
          canvas.stroke(at, needle, { ramp: leaf.ramp, tone: shade + (random() - 0.5) * 1.4 - 0.8 }, 1.5);
        }
      }
    }
  }
}

/** A tall bare stem with flat clumps of needles near its top. */
function pine(canvas: PlantCanvas, { metres }: Tree, leaf: Paint): void {
  const { random } = canvas;
  const bark: Paint = { ramp: RAMP.brick, tone: 5.4 };
  // Shifts the top by up to 0.25 m to either side.
  const lean = (random() - 0.5) * 0.5;
  const top: Vec3 = [lean, metres * 0.86, 0];
  // The stem has two parts with the same radius where they meet; the upper one has the redder
  // bark.
  canvas.branch([0, 0, 0], [lean * 0.3, metres * 0.45, 0], metres * 0.024, metres * 0.019, BARK);
  canvas.branch([lean * 0.3, metres * 0.45, 0], top, metres * 0.019, metres * 0.009, bark);
  const crown: Crown = { leaf, leafSize: 3, density: 90 };
  for (let bough = 0; bough < 13; bough++) {
    const share = bough / 12;
    const y = mix(metres * 0.56, metres * 0.9, share);
    // Turns by 2.4 radians from bough to bough, so that none stands directly above the one before.
    const around = bough * 2.4;
    // Boughs shorten from 0.19 to 0.05 of the height towards the top, give or take a fifth.
    const reach = metres * mix(0.19, 0.05, share) * (0.8 + random() * 0.4);
    const end: Vec3 = [
      lean * (y / metres) + Math.cos(around) * reach,
      y + reach * 0.25,
      Math.sin(around) * reach,
    ];
    // Starts on the stem a little below `y`, so that the bough rises to its clump.
    canvas.branch([lean * (y / metres), y - 0.2, 0], end, 0.045, 0.025, bark);
    clump(canvas, end, metres * mix(0.085, 0.07, share), 0.5, crown);
  }
}

function cypress(canvas: PlantCanvas, { metres }: Tree, leaf: Paint): void {
  canvas.branch([0, 0, 0], [0, metres * 0.2, 0], 0.11, 0.09, BARK);
  const crown: Crown = { leaf, leafSize: 3, density: 95 };
  // The clumps are much taller than the distance between them, so they merge into one closed
  // column.
  for (let y = metres * 0.12; y < metres * 0.97; y += metres * 0.05) {
    const share = y / metres;
    // Widens quickly above the ground, reaches full width at about a fifth of the height and then
    // tapers to the tip. The 1.02 keeps the base of the power positive up to the last clump; a
    // negative one would give NaN.
    const radius = metres * 0.1 * Math.min(1, share * 3.4 + 0.35) * (1.02 - share) ** 0.62;
    clump(canvas, [(canvas.random() - 0.5) * 0.16, y, 0], radius, 1.5, crown);
  }
}

/** Strands of small leaves that hang almost to the ground. */
function willow(canvas: PlantCanvas, tree: Tree, leaf: Paint): void {
  const { random } = canvas;
  const { metres } = tree;
  // Hangs 22 strands around the end of a twig, each a chain of short strokes.
  const strand = (at: Vec3): void => {
    for (let i = 0; i < 22; i++) {
      const around = random() * Math.PI * 2;
      // The square root spreads the strands evenly over the disc; without it they would crowd in
      // its middle.
      const out = metres * 0.13 * Math.sqrt(random());
      const long = metres * (0.16 + random() * 0.42) * (0.75 + out / metres);
      let here: Vec3 = [
        at[0] + Math.cos(around) * out,
        at[1] + metres * 0.03 * (1 - out),
        at[2] + Math.sin(around) * out,
      ];
      const shade =
        leaf.tone + lit(Math.cos(around) * 0.5, 0.35, Math.sin(around) * 0.8) + (random() - 0.5) * 1.6;
      for (let hung = 0; hung < long; hung += 0.16) {
        // Sinks 0.16 m per step and drifts slightly outwards. Strands that are too long stop
        // sinking at 0.25 m, so they never reach the ground.
        const next: Vec3 = [
          here[0] + (random() - 0.5) * 0.05 + Math.cos(around) * 0.012,
          Math.max(0.25, here[1] - 0.16),
          here[2],
        ];
        // Darkens by up to 1.6 shades towards the lower end.
        canvas.stroke(here, next, { ramp: leaf.ramp, tone: shade - (hung / long) * 1.6 });
        // Leaves sit slightly in front of the strand and are brighter, so they stand out from it.
        if (random() < 0.6)
          canvas.leaf([next[0] + 0.03, next[1], next[2] + 0.01], 3, {
            ramp: leaf.ramp,
            tone: shade - (hung / long) * 1.2 + 0.7,
          });
        // The next stroke starts where this one ended, which keeps the strand unbroken.
        here = next;
      }
    }
  };
  // A bare willow loses its strands entirely; the branches alone are drawn.
  const growth: Growth = {
    bark: BARK,
    spread: 0.7,
    lengths: lengthsOf(metres, 0.34, 2, 0.04),
    rise: 0.5,
    tip: tree.bare ? () => {} : strand,
  };
  roots(canvas, metres * 0.032, BARK);
  grow(canvas, [0, 0, 0], UP, metres * 0.032, growth);
}

/** A fan of long leaves, each a rib with leaflets on both sides. */
function fronds(
  canvas: PlantCanvas,
  top: Vec3,
  count: number,
  long: number,
  leaf: Paint,
  droop: number,
): void {
  const { random } = canvas;
  for (let frond = 0; frond < count; frond++) {
    const around = ((frond + random() * 0.6) / count) * Math.PI * 2;
    // How steeply the frond leaves the stem. Together with `droop` it decides the arch: with a
    // droop of 0.95, a lift of 0.25 ends far below the top and a lift of 1 slightly above it.
    const lift = 0.25 + random() * 0.75;
    const reach = long * (0.8 + random() * 0.3);
    let last = top;
    for (let along = 0.05; along <= 1; along += 0.045) {
      // Grows more slowly towards the tip, which ends at 0.82 of the reach, as the frond bends
      // downwards there.
      const out = reach * along * (1 - along * 0.18);
      const at: Vec3 = [
        top[0] + Math.cos(around) * out,
        top[1] + reach * (lift * along - droop * along * along),
        top[2] + Math.sin(around) * out,
      ];
      const shade = leaf.tone + lit(Math.cos(around) * 0.5, 0.75 - along, Math.sin(around) * 0.6 + 0.2);
      canvas.stroke(last, at, { ramp: leaf.ramp, tone: shade + 1 });
      // Leaflets are longest a little before the middle and shrink to nothing near the tip. The
      // limit of 1 keeps the sine from turning negative, which would flip them to the wrong sides.
      const side = Math.sin(Math.min(1, along + 0.12) * Math.PI) * long * 0.26;
      for (const turn of [-1, 1]) {
        const tip: Vec3 = [
          at[0] - Math.sin(around) * side * turn + Math.cos(around) * side * 0.5,
          at[1] - side * (0.35 + random() * 0.35),
          at[2] + Math.cos(around) * side * turn,
        ];
        canvas.stroke(at, tip, { ramp: leaf.ramp, tone: shade - 0.6 + (random() - 0.5) }, 1);
      }
      // Joins the pieces of the rib; each stroke starts at the end of the previous one.
      last = at;
    }
  }
}

function palm(canvas: PlantCanvas, { metres, bare }: Tree, leaf: Paint): void {
  const bend = (canvas.random() - 0.5) * metres * 0.3;
  let last: Vec3 = [0, 0, 0];
  const pieces = 26;
  for (let piece = 1; piece <= pieces; piece++) {
    const share = piece / pieces;
    // The square keeps the foot upright and puts most of the bend near the top, which is at 0.8 of
    // the height.
    const next: Vec3 = [bend * share * share, metres * 0.8 * share, 0];
    // Each piece is narrower at its upper end and differs in tone from its neighbours, so the stem
    // looks ringed.
    canvas.branch(
      last,
      next,
      0.13 - share * 0.045,
      0.11 - share * 0.045,
      { ramp: RAMP.tan, tone: piece & 1 ? 6.6 : 5.2 },
      0.5,
    );
    last = next;
  }
  // A bare palm is only its stem, without nuts or fronds.
  if (bare) return;
  // Three dark nuts below the top, moved forwards so that the stem does not cover them.
  for (const x of [-0.09, 0.06, 0])
    canvas.leaf([last[0] + x, last[1] - 0.12, 0.25], 6, { ramp: RAMP.wood, tone: 5 });
  fronds(canvas, last, 17, metres * 0.3, leaf, 0.95);
}

function fernTree(canvas: PlantCanvas, { metres }: Tree, leaf: Paint): void {
  canvas.branch([0, 0, 0], [0.1, metres * 0.62, 0], 0.12, 0.09, { ramp: RAMP.wood, tone: 4 }, 1.8);
  // Starts exactly at the end of the stem. The lower droop lets these fronds spread flatter than a
  // palm's.
  fronds(canvas, [0.1, metres * 0.62, 0], 16, metres * 0.5, leaf, 0.62);
}

/** Ribbed columns with thorns. */
function cactus(canvas: PlantCanvas, { metres }: Tree, leaf: Paint): void {
  // Draws a chain of joined columns through the points, in the leaf's colour instead of bark. It
  // needs at least one point, as the cap sits on the last.
  const arm = (points: readonly Vec3[], radius: number): void => {
    for (let i = 1; i < points.length; i++)
      canvas.branch(points[i - 1]!, points[i]!, radius, radius * 0.96, leaf, 1.7);
    const tip = points.at(-1)!;
    // A short, strongly tapering piece that rounds off the blunt end.
    canvas.branch(tip, [tip[0], tip[1] + radius * 0.8, tip[2]], radius * 0.9, radius * 0.4, leaf, 1.5);
  };
  const wide = metres * 0.055;
  arm(
    [
      [0, 0, 0],
      [0, metres * 0.9, 0],
    ],
    wide,
  );
  // The arms leave the stem at different random heights, the left one always lower: 0.32 to 0.42
  // of the height against 0.46 to 0.56.
  const left = metres * (0.32 + canvas.random() * 0.1);
  // Starts at the side of the stem, goes outwards and then turns up.
  arm(
    [
      [-wide, left, 0.02],
      [-metres * 0.16, left + 0.05, 0.02],
      [-metres * 0.17, left + metres * 0.3, 0.02],
    ],
    wide * 0.72,
  );
  const right = metres * (0.46 + canvas.random() * 0.1);
  arm(
    [
      [wide, right, 0.02],
      [metres * 0.15, right + 0.05, 0.02],
      [metres * 0.16, right + metres * 0.22, 0.02],
    ],
    wide * 0.66,
  );
}

/** Stilt roots, and moss on the branches. */
function swampTree(canvas: PlantCanvas, tree: Tree, leaf: Paint): void {
  const { random } = canvas;
  const { metres } = tree;
  // Nine roots stand in a circle and meet in the middle at 0.24 of the height.
  for (let root = 0; root < 9; root++) {
    const around = (root / 9) * Math.PI * 2;
    const foot: Vec3 = [Math.cos(around) * metres * 0.13, 0, Math.sin(around) * metres * 0.13];
    canvas.branch(foot, [0, metres * 0.24, 0], 0.05, 0.09, GREY_BARK);
  }
  // The lengths are based on 0.8 of the height, because the tree starts on its roots at 0.2.
  const growth: Growth = {
    bark: GREY_BARK,
    spread: 0.75,
    lengths: lengthsOf(metres * 0.8, 0.34, 2, 0.08),
    rise: 0.35,
    tip: (at) => {
      // Only the leaves depend on `bare`; the moss below hangs from the twigs in winter too.
      if (!tree.bare) clump(canvas, at, metres * 0.12, 0.55, { leaf, leafSize: 4, density: 60 });
      for (let strand = 0; strand < 7; strand++) {
        const x = at[0] + (random() - 0.5) * metres * 0.2;
        const long = metres * (0.06 + random() * 0.17);
        // Hangs 0.2 m in front of the twig, so that the leaves do not hide it completely, and gets
        // two shades darker towards its end.
        canvas.stroke(
          [x, at[1] - 0.1, at[2] + 0.2],
          [x + 0.03, at[1] - long, at[2] + 0.2],
          { ramp: RAMP.olive, tone: 7.5 },
          -2,
        );
      }
    },
  };
  // Begins slightly below the point where the roots meet, so the joint is covered.
  grow(canvas, [0, metres * 0.2, 0], UP, metres * 0.035, growth);
}

/**
 * The leaf trees' painters are made once, when the module loads, so the barks they use must be
 * defined above. The type demands an entry for every kind.
 */
const KINDS: Readonly<Record<TreeKind, Painter>> = {
  oak: leafTree({ trunk: 0.24, thick: 0.034, spread: 0.7, forks: 3, rise: 0.5, clump: 0.125, flat: 0.82 }),
  beech: leafTree({
    trunk: 0.28,
    thick: 0.024,
    spread: 0.5,
    forks: 3,
    rise: 0.6,
    clump: 0.12,
    flat: 0.95,
    bark: GREY_BARK,
  }),
  apple: leafTree({
    trunk: 0.26,
    thick: 0.034,
    spread: 0.8,
    forks: 2,
    rise: 0.45,
    clump: 0.17,
    flat: 0.8,
    among: { ramp: RAMP.red, tone: 8, share: 0.03 },
  }),
  blossom: leafTree({
    trunk: 0.26,
    thick: 0.028,
    spread: 0.7,
    forks: 3,
    rise: 0.5,
    clump: 0.12,
    flat: 0.85,
    among: { ramp: RAMP.cream, tone: 12.5, share: 0.3 },
  }),
  birch,
  acacia: leafTree({
    trunk: 0.42,
    thick: 0.022,
    spread: 0.85,
    forks: 2,
    rise: 0.6,
    clump: 0.15,
    flat: 0.3,
    leafSize: 3,
  }),
  giant: leafTree({
    trunk: 0.56,
    thick: 0.03,
    spread: 0.85,
    forks: 3,
    rise: 0.5,
    clump: 0.085,
    flat: 0.75,
    bark: GREY_BARK,
    leafSize: 5,
  }),
  baobab: leafTree({
    trunk: 0.58,
    thick: 0.1,
    spread: 0.95,
    forks: 3,
    rise: 0.35,
    clump: 0.07,
    flat: 0.6,
    bark: { ramp: RAMP.tan, tone: 6.8 },
  }),
  thorn: leafTree({
    trunk: 0.2,
    thick: 0.03,
    spread: 0.95,
    forks: 3,
    rise: 0.2,
    clump: 0.09,
    flat: 0.55,
    leafSize: 3,
  }),
  spruce,
  fir: spruce,
  pine,
  cypress,
  willow,
  palm,
  fernTree,
  cactus,
  swampTree,
};

/** Width of the image relative to the tree's height. */
const WIDTHS: Partial<Record<TreeKind, number>> = {
  cypress: 0.3,
  fir: 0.46,
  spruce: 0.6,
  pine: 0.62,
  cactus: 0.5,
  birch: 0.72,
  fernTree: 1.1,
};

export function paintTree(tree: Tree, snow: number, random: RandomSource): ReturnType<PlantCanvas['finish']> {
  // Leaves room beyond the tree's size, since clumps reach past the twigs and pixels outside are
  // lost; `finish` crops what stays empty. An oak of 10 m starts with 480 by 384 pixels.
  const canvas = new PlantCanvas(
    tree.metres * (WIDTHS[tree.kind] ?? 1.5),
    tree.metres * 1.2,
    PER_METRE,
    random,
  );
  KINDS[tree.kind](canvas, tree, tree.leaf ?? { ramp: RAMP.grass, tone: 6.6 });
  // Must follow the painting, because snow lies on the finished outline and later strokes could
  // cover it.
  if (snow > 0) canvas.snow(snow);
  return canvas.finish();
}
