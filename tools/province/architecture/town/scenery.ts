/** Scenery for streets and yards. The origin of each piece is on the ground in its centre, and it faces north. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { drawBattlements, drawTower } from '../houses/landmarks';
import type { MeshBuilder } from '../kit/mesh';
import { drawGabledRoof } from '../kit/roofs';
import { drawBox, drawColumn, drawCone } from '../kit/shapes';

/**
 * A piece takes nothing but the builder, so pieces with a choice, such as `stall`, `lying` and
 * `menhir`, are functions that take the choice and return a `Draw`.
 */
type Draw = (b: MeshBuilder) => void;

/**
 * `x` and `z` are the centre of the post and `half` is half its side. `height` is the level of the
 * top, not the length: a `height` of 2.1 with the default `bottom` gives a post 2.3 m long, of
 * which 0.2 m is in the ground.
 */
function post(
  b: MeshBuilder,
  surface: Surface,
  x: number,
  z: number,
  height: number,
  half = 0.06,
  bottom = -0.2,
): void {
  drawBox(b, surface, [x - half, bottom, z - half], [x + half, height, z + half], { hidden: ['bottom'] });
}

function stall(cloth: Surface): Draw {
  return (b) => {
    for (const x of [-1.4, 1.4]) {
      // The heights follow the slope of the awning, which falls 0.55 m over 2.45 m: it is at about
      // 2.555 above z = -0.9 and at about 2.15 above z = 0.9. Posts and awning must change
      // together.
      post(b, 'woodLight', x, -0.9, 2.56, 0.05);
      post(b, 'woodLight', x, 0.9, 2.16, 0.05);
    }
    drawBox(b, 'woodLight', [-1.42, 0, 0.1], [1.42, 0.85, 0.92], { hidden: ['bottom'] });
    // A sloping awning, visible from above and below.
    const top = [
      [-1.7, 2.05, 1.35],
      [-1.7, 2.6, -1.1],
      [1.7, 2.6, -1.1],
      [1.7, 2.05, 1.35],
    ] as const;
    // A strip 0.3 m high that hangs from the low front edge, 1 cm ahead of it.
    const edge = [
      [1.7, 1.75, 1.36],
      [-1.7, 1.75, 1.36],
      [-1.7, 2.05, 1.36],
      [1.7, 2.05, 1.36],
    ] as const;
    // A face shows on one side, which the order of its corners decides, so cloth is drawn a second
    // time in reverse order. `reverse` changes an array in place, hence the copy.
    for (const face of [top, edge]) {
      b.face(cloth, face);
      b.face(cloth, [...face].reverse());
    }
  };
}

/** Two posts with a rail, 2.4 m long. `hang` draws what hangs from it, at both sides. */
function rack(hang: (b: MeshBuilder, side: number) => void): Draw {
  return (b) => {
    for (const x of [-1.2, 1.2]) post(b, 'woodDark', x, 0, 1.95, 0.05);
    drawBox(b, 'woodDark', [-1.3, 1.8, -0.035], [1.3, 1.87, 0.035]);
    // `hang` draws on the side of positive z, and the half turn carries its second result to the
    // other side. `side` is the yaw, but also serves as a flag: 0 is false and `Math.PI` is true.
    for (const side of [0, Math.PI]) b.within([0, 0, 0], side, () => hang(b, side));
  };
}

/** A cloth over the rail, from `left` to `right`. It hangs away from the rail at its foot. */
function hanging(b: MeshBuilder, surface: Surface, left: number, right: number, foot: number): void {
  // The upper edge is 3 cm above the rail and 1 cm in front of it, so the rail does not cut
  // through the cloth.
  const corners = [
    [left, foot, 0.16],
    [right, foot, 0.16],
    [right, 1.9, 0.045],
    [left, 1.9, 0.045],
  ] as const;
  b.face(surface, corners);
  b.face(surface, [...corners].reverse());
}

/**
 * The half turn also swaps left and right, so the colours are swapped back. Blue is then at the
 * west end on both sides, as one carpet over the rail, with one end down to 0.35 and the other to
 * 0.5.
 */
const carpetRack = rack((b, side) => {
  hanging(b, side ? 'carpetRed' : 'carpetBlue', -1.1, -0.06, 0.35);
  hanging(b, side ? 'carpetBlue' : 'carpetRed', 0.06, 1.1, 0.5);
});

/** Each pelt is wide at the shoulders and ends in a point. */
const furRack = rack((b) => {
  for (const [x, foot] of [
    [-0.75, 0.55],
    [0, 0.75],
    [0.72, 0.5],
  ] as const) {
    const outline = [
      [x - 0.07, foot, 0.17],
      [x + 0.07, foot, 0.17],
      [x + 0.32, 1.1, 0.12],
      [x + 0.24, 1.9, 0.05],
      [x - 0.24, 1.9, 0.05],
      [x - 0.3, 1.15, 0.12],
    ] as const;
    b.face('leather', outline);
    b.face('leather', [...outline].reverse());
  }
});

/** Fish, tied by their tails. */
const fishRack = rack((b) => {
  for (let fish = 0; fish < 7; fish++) {
    // Seven fish, 0.32 m apart, fill the rail evenly from -0.96 to 0.96.
    const x = -0.96 + fish * 0.32;
    // The lengths repeat as 0.5, 0.64 and 0.78. The third fish therefore has its nose at 1.72 -
    // 0.78 = 0.94.
    const long = 0.5 + (fish % 3) * 0.14;
    const outline = [
      [x, 1.72 - long, 0.09],
      [x + 0.08, 1.72 - long * 0.7, 0.09],
      [x + 0.025, 1.72 - long * 0.16, 0.07],
      [x + 0.08, 1.8, 0.06],
      [x - 0.08, 1.8, 0.06],
      [x - 0.025, 1.72 - long * 0.16, 0.07],
      [x - 0.08, 1.72 - long * 0.7, 0.09],
    ] as const;
    // The outline is concave where the tail begins, at corners 2 and 5. It is cut there into two
    // convex faces: the body with corners 0, 1, 2, 5 and 6, and the tail with corners 2 to 5.
    for (const half of [outline.slice(0, 3).concat(outline.slice(5)), outline.slice(2, 6)]) {
      b.face('iron', half);
      b.face('iron', [...half].reverse());
    }
  }
});

/** Flat slabs and a dark gutter around the monument of a square. */
function slabRing(b: MeshBuilder): void {
  // The slate is 0.35 m wider than the slabs and 3 cm lower, and the strip that stays uncovered is
  // the gutter. The slabs end at 0.05, which is the height that `lying` has to clear.
  drawColumn(b, 'slate', [0, 0], -0.1, 0.02, 4.95, { sides: 16, capped: true });
  drawColumn(b, 'flagstones', [0, 0], 0.02, 0.05, 4.6, { sides: 16, capped: true });
}

/**
 * A picture on the paving, of `width` by `length` metres. `y` is above the slabs of `slabRing`, and differs between
 * pictures that overlap.
 */
function lying(surface: Surface, width: number, length: number, y: number): Draw {
  const [x, z] = [width / 2, length / 2];
  return (b) =>
    b.picture(surface, [
      [-x, y, -z],
      [x, y, -z],
      [x, y, z],
      [-x, y, z],
    ]);
}

function well(b: MeshBuilder): void {
  drawColumn(b, 'fieldstone', [0, 0], -0.2, 0.85, 0.95, { sides: 10 });
  drawColumn(b, 'ashlar', [0, 0], 0.85, 0.97, 1.03, { sides: 10, capped: true });
  // There is no shaft: the water is a thin disc 1 cm above the closed stone ring, which leaves a
  // rim 0.33 m wide around it.
  drawColumn(b, 'water', [0, 0], 0.97, 0.98, 0.7, { sides: 10, capped: true });
  for (const x of [-0.9, 0.9]) post(b, 'woodDark', x, 0, 2.75, 0.07);
  drawBox(b, 'woodDark', [-0.95, 1.9, -0.06], [0.95, 2.02, 0.06]);
  // Each pass draws one slope, from the eaves at z = -0.9 up to the ridge at z = 0. The half turn
  // makes the opposite slope, and both meet at the ridge.
  for (const yaw of [0, Math.PI]) {
    b.within([0, 0, 0], yaw, () => {
      b.face('shingles', [
        [-1.2, 2.1, -0.9],
        [1.2, 2.1, -0.9],
        [1.2, 2.8, 0],
        [-1.2, 2.8, 0],
      ]);
      // The same four corners in reverse order are the underside, which gets plain wood instead of
      // shingles.
      b.face('woodDark', [
        [-1.2, 2.8, 0],
        [1.2, 2.8, 0],
        [1.2, 2.1, -0.9],
        [-1.2, 2.1, -0.9],
      ]);
    });
  }
}

export function fountain(b: MeshBuilder): void {
  drawColumn(b, 'ashlar', [0, 0], -0.2, 0.25, 3.4, { sides: 12, capped: true });
  const rim = 12;
  // The basin's wall has an inner and an outer side.
  const point = (step: number, r: number, y: number): [number, number, number] => {
    // A `step` equal to `rim` is a full turn and lands on step 0 again, so the loop below can use
    // i + 1 without wrapping it.
    const angle = (step / rim) * 2 * Math.PI;
    return [Math.cos(angle) * r, y, Math.sin(angle) * r];
  };
  for (let i = 0; i < rim; i++) {
    b.face('marble', [
      point(i, 2.7, 0.25),
      point(i + 1, 2.7, 0.25),
      point(i + 1, 2.7, 0.85),
      point(i, 2.7, 0.85),
    ]);
    // Here i + 1 comes first, unlike on the outer side, so that this face looks towards the
    // centre.
    b.face('marble', [
      point(i + 1, 2.35, 0.25),
      point(i, 2.35, 0.25),
      point(i, 2.35, 0.85),
      point(i + 1, 2.35, 0.85),
    ]);
    b.face('marble', [
      point(i, 2.7, 0.85),
      point(i + 1, 2.7, 0.85),
      point(i + 1, 2.35, 0.85),
      point(i, 2.35, 0.85),
    ]);
  }
  // The radius is 1 cm more than that of the basin's inner side, so the edge of the water is
  // inside the wall and leaves no slit.
  b.face(
    'water',
    Array.from({ length: rim }, (_, i) => point(i, 2.36, 0.68)),
  );
  drawColumn(b, 'marble', [0, 0], 0.3, 1.9, 0.34, { topRadius: 0.24 });
  drawColumn(b, 'marble', [0, 0], 1.5, 1.9, 0.3, { topRadius: 1.05, sides: 10 });
  drawColumn(b, 'water', [0, 0], 1.88, 1.9, 1.05, { sides: 10, capped: true });
}

/** Lower end of a fence's posts: fields along the roads are not level. */
const FENCE_FOOT = -0.7;

/** Runs from west to east between two posts, which are separate models. */
export const BARRIERS = {
  fence: {
    // The run is centred on the origin, so a caller places it at the middle between its two end
    // posts.
    run: (length) => (b) => {
      const half = length / 2;
      for (const y of [0.42, 0.86]) drawBox(b, 'woodLight', [-half, y, -0.03], [half, y + 0.1, 0.03]);
      // This counts the sections, not the posts. A length of 7 gives 4 sections and posts at
      // -1.75, 0 and 1.75. The loop leaves out both ends, where the separate end models stand. A
      // length of 2 gives one section and no post.
      const posts = Math.max(1, Math.round(length / 2));
      for (let i = 1; i < posts; i++)
        post(b, 'woodDark', -half + (i / posts) * length, 0, 1.1, 0.06, FENCE_FOOT);
    },
    // `thick` is half the width of this end post, as it is half the width of the pier's body for
    // the stone wall. A change to one needs the same change to the other.
    end: (b) => post(b, 'woodDark', 0, 0, 1.2, 0.08, FENCE_FOOT),
    thick: 0.08,
  },
  stoneWall: {
    run: (length) => (b) => {
      const half = length / 2;
      drawBox(b, 'fieldstone', [-half, -0.3, -0.2], [half, 1.05, 0.2], { hidden: ['bottom'] });
      drawBox(b, 'flagstones', [-half, 1.05, -0.26], [half, 1.16, 0.26]);
    },
    // The pier is wider and higher than the wall and its coping, so it hides the end of a run that
    // stops inside it.
    end: (b) => {
      drawBox(b, 'fieldstone', [-0.32, -0.3, -0.32], [0.32, 1.35, 0.32], { hidden: ['bottom'] });
      drawBox(b, 'flagstones', [-0.38, 1.35, -0.38], [0.38, 1.46, 0.38]);
    },
    thick: 0.32,
  },
} as const satisfies Record<
  string,
  { readonly run: (length: number) => Draw; readonly end: Draw; readonly thick: number }
>;
/**
 * `satisfies` checks the entries without widening the keys, so a new barrier in the table extends
 * this union by itself.
 */
export type Barrier = keyof typeof BARRIERS;

function cart(b: MeshBuilder): void {
  drawBox(b, 'woodLight', [-0.7, 0.62, -1.2], [0.7, 0.72, 1.2]);
  // `x` is the west face of a board 0.06 m thick, which is why the two values are not symmetrical:
  // the boards cover -0.72 to -0.66 and 0.66 to 0.72.
  for (const x of [-0.72, 0.66])
    drawBox(b, 'woodLight', [x, 0.72, -1.2], [x + 0.06, 1.12, 1.2], { hidden: ['bottom'] });
  drawBox(b, 'woodLight', [-0.66, 0.72, -1.2], [0.66, 1.12, -1.14], { hidden: ['bottom'] });
  for (const x of [-0.45, 0.45]) drawBox(b, 'woodDark', [x - 0.04, 0.52, 0.05], [x + 0.04, 0.62, 2.9]);
  // The ends are left out because the wheels stand against them, at the same 0.82 m from the
  // centre.
  drawBox(b, 'woodDark', [-0.82, 0.5, -0.05], [0.82, 0.62, 0.05], { hidden: ['east', 'west'] });
  for (const side of [-1, 1]) {
    // The wheel is a flat disc with ten corners, drawn upright across the cart and then turned by
    // a quarter to stand along it. Its hub is as high as its radius, 0.55, which brings the rim
    // down to about ground level.
    b.within([side * 0.82, 0.55, 0], side > 0 ? Math.PI / 2 : -Math.PI / 2, () => {
      const rim = Array.from({ length: 10 }, (_, i): [number, number, number] => {
        const angle = (i / 10) * 2 * Math.PI;
        return [-Math.cos(angle) * 0.55, Math.sin(angle) * 0.55, 0];
      });
      b.face('woodDark', rim);
      b.face('woodDark', [...rim].reverse());
    });
  }
}

function tomb(b: MeshBuilder): void {
  drawBox(b, 'mossyStone', [-0.65, -0.1, -1.15], [0.65, 0.5, 1.15], { hidden: ['bottom'] });
  drawBox(b, 'ashlar', [-0.75, 0.5, -1.25], [0.75, 0.64, 1.25]);
}

function mausoleum(b: MeshBuilder): void {
  drawBox(b, 'mossyStone', [-2.6, -0.2, -3], [2.6, 0.25, 3], { hidden: ['bottom'] });
  drawBox(b, 'cryptWall', [-2.1, 0.25, -2.6], [2.1, 3, 2], { hidden: ['bottom', 'top'] });
  for (const x of [-2, 2]) drawColumn(b, 'ashlar', [x, 2.6], 0.25, 3, 0.2);
  drawBox(b, 'ashlar', [-2.3, 3, -2.75], [2.3, 3.25, 2.85]);
  drawGabledRoof(
    b,
    {
      surface: 'slate',
      x: [-2.3, 2.3],
      z: [-2.75, 2.85],
      eaves: 3.25,
      rise: 0.9,
      ridge: 'z',
      overhang: 0.15,
      trim: 'ashlar',
    },
    'ashlar',
  );
  // The door is a picture 3 cm in front of the chamber's wall at z = 2, behind the columns. Its
  // corners start at positive x to make it face north.
  b.picture('doorIron', [
    [0.6, 0.25, 2.03],
    [-0.6, 0.25, 2.03],
    [-0.6, 2.45, 2.03],
    [0.6, 2.45, 2.03],
  ]);
}

function obelisk(b: MeshBuilder): void {
  drawBox(b, 'ashlar', [-0.9, -0.1, -0.9], [0.9, 0.5, 0.9], { hidden: ['bottom'] });
  drawColumn(b, 'runes', [0, 0], 0.5, 4, 0.55, { sides: 4, topRadius: 0.38 });
  // Radius and number of sides repeat the upper end of the shaft, so that the point continues it
  // without a step.
  drawCone(b, 'runes', [0, 0], 4, 4.6, 0.38, 4);
}

/** A standing stone, leaning by `lean`. */
function menhir(height: number, lean: number): Draw {
  return (b) => {
    const w = height * 0.22;
    const foot = [
      [-w, -0.3, -w * 0.6],
      [w, -0.3, -w * 0.6],
      [w * 0.9, -0.3, w * 0.6],
      [-w * 0.9, -0.3, w * 0.6],
    ] as const;
    // The head is narrower than the foot and shifted east by `lean`, which is in metres, not an
    // angle. Corners 1 and 3 are 12% lower: for a height of 3.4 they are at about 2.99.
    const head = foot.map(([x, , z], i): [number, number, number] => [
      x * 0.62 + lean,
      height - (i % 2) * height * 0.12,
      z * 0.7,
    ]);
    for (let i = 0; i < 4; i++) {
      const next = (i + 1) % 4;
      b.face('mossyStone', [foot[i]!, foot[next]!, head[next]!, head[i]!]);
    }
    // The four corners of the head are not in one plane, so the top is two triangles. They share
    // the line between the high corners 0 and 2, which becomes a ridge.
    b.face('mossyStone', [head[0]!, head[1]!, head[2]!]);
    b.face('mossyStone', [head[0]!, head[2]!, head[3]!]);
  };
}

function haystack(b: MeshBuilder): void {
  drawColumn(b, 'straw', [0, 0], -0.3, 1.5, 1.5, { topRadius: 1.35, sides: 9 });
  // The cone is 0.15 m wider than the top of the column below it, so it hangs over like a cap.
  drawCone(b, 'straw', [0, 0], 1.5, 3, 1.5, 9);
}

function scarecrow(b: MeshBuilder): void {
  post(b, 'woodDark', 0, 0, 1.9, 0.05);
  drawBox(b, 'woodDark', [-0.7, 1.35, -0.04], [0.7, 1.43, 0.04]);
  drawBox(b, 'clothGreen', [-0.3, 0.75, -0.12], [0.3, 1.48, 0.12]);
  drawColumn(b, 'straw', [0, 0], 1.5, 1.85, 0.15, { sides: 6, capped: true });
}

/** A palisade of pointed trunks. */
function palisade(b: MeshBuilder): void {
  for (let i = 0; i < 14; i++) {
    const x = -5.85 + i * 0.9;
    // The heights look irregular but are the same in every run: 3, 3.24, 3.48, 3.12 and 3.36, then
    // again from the start.
    const height = 3 + ((i * 7) % 5) * 0.12;
    drawColumn(b, 'woodBark', [x, 0], -0.4, height, 0.46, { sides: 5 });
    drawCone(b, 'woodLight', [x, 0], height, height + 0.7, 0.46, 5);
  }
}

/**
 * Light canvas over a ridge pole, and a banner that can be seen from far away. The cloth continues `below` metres below
 * the ground, for tents that a layout tilts.
 */
export function drawTent(b: MeshBuilder, below = 0): void {
  // The lower edge goes down by `below` but stays 1.7 m from the ridge line, so a larger value
  // makes the slopes steeper. With `below` at 1 the cloth crosses the ground about 1.18 m from the
  // centre line instead of 1.7.
  const both = (surface: Surface, corners: readonly Vec3[]) => {
    b.face(surface, corners);
    b.face(surface, [...corners].reverse());
  };
  for (const yaw of [0, Math.PI]) {
    b.within([0, 0, 0], yaw, () =>
      both('sailcloth', [
        [-2.2, -below, -1.7],
        [2.2, -below, -1.7],
        [2.2, 2.3, 0],
        [-2.2, 2.3, 0],
      ]),
    );
  }
  // This closes the west end. The east end stays open as the entrance.
  both('sailcloth', [
    [-2.2, -below, 1.7],
    [-2.2, -below, -1.7],
    [-2.2, 2.3, 0],
  ]);
  post(b, 'woodDark', 2.1, 0, 2.4, 0.05, -below - 0.2);
  // The pole stands just outside the closed end, and the banner starts at its east face, x = -2.3.
  post(b, 'woodDark', -2.35, 0, 4.6, 0.05, -below - 0.2);
  both('clothRed', [
    [-2.3, 3.2, 0],
    [-1.3, 3.45, 0.12],
    [-1.3, 4.2, 0.12],
    [-2.3, 4.5, 0],
  ]);
}

function curtainWall(b: MeshBuilder): void {
  drawBox(b, 'castleStone', [-14, -0.6, -1.2], [14, 5.6, 1.2], { hidden: ['bottom'], top: 'flagstones' });
  drawBattlements(b, 'castleStone', [-14, 14], 5.6, [0.6, 1.2]);
}

/** A tread-wheel crane whose arm reaches to the north. */
function harbourCrane(b: MeshBuilder): void {
  drawBox(b, 'boards', [-1.7, 0, -2.2], [1.7, 3.6, 1.2], { hidden: ['bottom'] });
  const roof = { surface: 'shingles', x: [-1.7, 1.7], z: [-2.2, 1.2], eaves: 3.6, rise: 1.3 } as const;
  drawGabledRoof(b, { ...roof, ridge: 'x', overhang: 0.3 }, 'boards');
  // Each side of the arm is a flat sheet without thickness, so it is drawn in both directions.
  for (const x of [-0.3, 0.2]) {
    const arm = (y: number, z: number): [number, number, number] => [x, y, z];
    const side = [arm(3, 0.8), arm(6.6, 5.4), arm(6.9, 5.3), arm(3.4, 0.8)];
    b.face('beam', side);
    b.face('beam', [...side].reverse());
  }
  drawBox(b, 'beam', [-0.4, 6.5, 5.2], [0.35, 6.8, 5.5]);
  // The rope has no end faces: its top meets the beam at 6.5, and its foot meets the load at 3.2.
  drawBox(b, 'rope', [-0.05, 3.2, 5.3], [0.02, 6.5, 5.37], { hidden: ['top', 'bottom'] });
  drawBox(b, 'woodLight', [-0.5, 2.3, 4.85], [0.5, 3.2, 5.8]);
}

export const SCENERY = {
  harbourCrane,
  palisade,
  tent: (b) => drawTent(b),
  curtainWall,
  watchTower: (b) => drawTower(b, 'castleStone', [0, 0], 3.2, 9, null),
  cornerTower: (b) => drawTower(b, 'castleStone', [0, 0], 4.2, 11, 'slate', -0.8),
  /** Stands on the sea bed. */
  harbourTower: (b) => drawTower(b, 'castleStone', [0, 0], 4.2, 11, 'slate', -8),
  stallRed: stall('clothRed'),
  stallBlue: stall('clothBlue'),
  stallGreen: stall('clothGreen'),
  stallWhite: stall('clothWhite'),
  stallHide: stall('leather'),
  stallSail: stall('sailcloth'),
  carpetRack,
  furRack,
  fishRack,
  slabRing,
  strawLitter: lying('strawLitter', 3.6, 3.2, 0.075),
  cartRuts: lying('cartRuts', 1.7, 3.4, 0.06),
  well,
  fountain,
  cart,
  bench: (b) => {
    drawBox(b, 'woodDark', [-0.9, 0.42, -0.2], [0.9, 0.5, 0.2]);
    drawBox(b, 'woodDark', [-0.9, 0.62, -0.26], [0.9, 0.95, -0.2]);
    for (const x of [-0.75, 0.7])
      drawBox(b, 'iron', [x, 0, -0.24], [x + 0.06, 0.62, 0.18], { hidden: ['bottom'] });
  },
  trough: (b) => {
    // Each pass draws one long side and one end, and the half turn adds the other two.
    for (const side of [0, Math.PI]) {
      b.within([0, 0, 0], side, () => {
        drawBox(b, 'woodDark', [-1, 0, 0.29], [1, 0.55, 0.35], { hidden: ['bottom'] });
        drawBox(b, 'woodDark', [0.94, 0, -0.29], [1, 0.55, 0.29], { hidden: ['bottom', 'north', 'south'] });
      });
    }
    // The water reaches exactly to the inner faces of the boards, 9 cm below their upper edge. If
    // the boards move, these corners have to move too.
    b.face('water', [
      [-0.94, 0.46, -0.29],
      [0.94, 0.46, -0.29],
      [0.94, 0.46, 0.29],
      [-0.94, 0.46, 0.29],
    ]);
  },
  tomb,
  mausoleum,
  obelisk,
  menhirTall: menhir(3.4, 0.2),
  menhirLeaning: menhir(2.8, 0.7),
  menhirBroken: menhir(1.7, -0.2),
  haystack,
  scarecrow,
  plinth: (b) => {
    drawBox(b, 'ashlar', [-0.9, -0.1, -0.9], [0.9, 0.3, 0.9], { hidden: ['bottom'] });
    drawBox(b, 'marble', [-0.65, 0.3, -0.65], [0.65, 1.3, 0.65], { hidden: ['bottom'] });
  },
  noticeBoard: (b) => {
    for (const x of [-0.8, 0.8]) post(b, 'woodDark', x, 0, 2.1);
    drawBox(b, 'boards', [-0.85, 0.9, -0.03], [0.85, 1.9, 0.03]);
    // Centres of three sheets, each 0.32 by 0.4 m. They do not overlap, so they can share one
    // plane, 1.5 cm in front of the board.
    for (const [x, y] of [
      [-0.5, 1.4],
      [0.1, 1.25],
      [0.55, 1.5],
    ] as const) {
      b.picture('clothWhite', [
        [x + 0.16, y - 0.2, 0.045],
        [x - 0.16, y - 0.2, 0.045],
        [x - 0.16, y + 0.2, 0.045],
        [x + 0.16, y + 0.2, 0.045],
      ]);
    }
  },
} as const satisfies Record<string, Draw>;
export type Scenery = keyof typeof SCENERY;
