/**
 * Monuments in the middle of markets, as landmarks: one for each climate. The origin is in the centre. They extend at
 * most 3 m to each side, and are taller than the stalls.
 */

import { marketMonument } from '../../../../src/core/codes/models';
import { CLIMATE, type Climate } from '../../../../src/core/codes/places';
import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import type { MeshBuilder } from '../kit/mesh';
import { drawBox, drawColumn, drawCone } from '../kit/shapes';
import type { ModelStore } from '../stage';
import { fountain } from './scenery';

type Draw = (b: MeshBuilder) => void;

/**
 * Draws a stepped base and returns the height of its top, on which callers build. Radii 3 and 2.6
 * give discs from -0.2 to 0.2 and from 0 to 0.4, and the result 0.4. The radii must shrink, or an
 * upper disc hides the one below.
 */
function steps(b: MeshBuilder, surface: Surface, radii: readonly number[]): number {
  for (const [step, radius] of radii.entries())
    drawColumn(b, surface, [0, 0], step * 0.2 - 0.2, step * 0.2 + 0.2, radius, { sides: 8, capped: true });
  return radii.length * 0.2;
}

/** A vertical two-sided wheel. */
function wheel(
  b: MeshBuilder,
  surface: Surface,
  y: number,
  outer: number,
  inner: number,
  half: number,
): void {
  // A point on a circle round the height y, in twelve steps of 30 degrees: step 0 is at +x and
  // step 3 at the top.
  const at = (step: number, radius: number, z: number): Vec3 => {
    const angle = (step / 12) * 2 * Math.PI;
    return [Math.cos(angle) * radius, y + Math.sin(angle) * radius, z];
  };
  for (let step = 0; step < 12; step++) {
    // The side face is drawn at +half and turned half round for the other side. The turn also
    // mirrors x, but after all twelve steps both rings are complete.
    for (const yaw of [0, Math.PI])
      b.within([0, 0, 0], yaw, () =>
        b.face(
          surface,
          [
            at(step + 1, inner, half),
            at(step, inner, half),
            at(step, outer, half),
            at(step + 1, outer, half),
          ].reverse(),
        ),
      );
    const edge = (radius: number) => [
      at(step, radius, -half),
      at(step, radius, half),
      at(step + 1, radius, half),
      at(step + 1, radius, -half),
    ];
    b.face(surface, edge(outer));
    // With an inner radius of 0 the side pieces shrink to triangles that meet in the centre, so
    // the wheel is a full disc and has no inner rim. Otherwise the rim is reversed to face the
    // hub.
    if (inner > 0) b.face(surface, edge(inner).reverse());
  }
}

/** A fountain with a marble woman who pours water. */
const pourer: Draw = (b) => {
  fountain(b);
  // The figure starts at 1.9, above the fountain drawn first, and is stacked from dress, upper
  // body and head. The arm below reaches out to the jug at x 1.
  drawColumn(b, 'marble', [0, 0], 1.9, 3.7, 0.56, { topRadius: 0.25, sides: 10 });
  drawColumn(b, 'marble', [0, 0], 3.7, 4.6, 0.28, { topRadius: 0.38, sides: 8, capped: true });
  drawColumn(b, 'marble', [0, 0], 4.64, 5.2, 0.21, { sides: 7, capped: true, footed: true });
  drawBox(b, 'marble', [0.3, 4.1, -0.11], [0.95, 4.32, 0.11]);
  drawColumn(b, 'bronze', [1, 0], 3.9, 4.5, 0.22, { topRadius: 0.13, sides: 7, capped: true, footed: true });
  // The stream is centred under the jug and falls from its lower edge at 3.9 to the height of the
  // figure's feet.
  drawBox(b, 'water', [0.94, 1.9, -0.06], [1.06, 3.9, 0.06], { hidden: ['top', 'bottom'] });
};

/** A well under a dome. */
const domedWell: Draw = (b) => {
  const top = steps(b, 'ashlar', [3, 2.6]);
  drawColumn(b, 'adobe', [0, 0], top, top + 0.8, 1, { sides: 10, capped: true });
  // A very thin disc 0.01 above the capped wall of the well, so the two do not share a plane. Its
  // radius of 0.78 leaves a rim of 0.22.
  drawColumn(b, 'water', [0, 0], top + 0.8, top + 0.81, 0.78, { sides: 10, capped: true });
  for (let post = 0; post < 6; post++) {
    const angle = (post / 6) * 2 * Math.PI;
    // The posts stand on a circle of 2.1, inside the upper step's 2.6, and end at 3.2 where the
    // plaster ring begins.
    drawColumn(b, 'marble', [Math.sin(angle) * 2.1, Math.cos(angle) * 2.1], top, 3.2, 0.15, { sides: 6 });
  }
  drawColumn(b, 'plaster', [0, 0], 3.2, 3.6, 2.4, { sides: 12, footed: true });
  // The dome is three tapering rings. A ring must start with the height and radius at which the
  // one below ends, or a gap shows.
  for (const [from, to, wide, narrow] of [
    [3.6, 4.4, 2.4, 2],
    [4.4, 5.1, 2, 1.3],
    [5.1, 5.5, 1.3, 0.3],
  ] as const)
    drawColumn(b, 'copperRoof', [0, 0], from, to, wide, { topRadius: narrow, sides: 12 });
  drawCone(b, 'gold', [0, 0], 5.45, 6.4, 0.3, 6);
};

/** A gong between two weathered stones. */
const gongGate: Draw = (b) => {
  steps(b, 'strataRock', [3]);
  for (const side of [-1, 1]) {
    // The lower part narrows to 0.6 and the upper part widens from 0.6, so they meet in a waist at
    // 2.4. The upper part is also 0.1 nearer the centre.
    drawColumn(b, 'strataRock', [side * 2, 0], 0, 2.4, 0.9, { topRadius: 0.6, sides: 7, capped: true });
    drawColumn(b, 'strataRock', [side * 1.9, 0], 2.4, 4.6, 0.6, { topRadius: 0.8, sides: 7, footed: true });
  }
  drawBox(b, 'strataRock', [-2.9, 4.6, -0.7], [2.9, 5.4, 0.7]);
  // At x 0.6 the gong's rim is about 3.6 high. The ropes go down to 3.3, inside the gong, and are
  // thinner than it, so their ends do not show.
  for (const x of [-0.6, 0.6]) drawBox(b, 'rope', [x - 0.03, 3.3, -0.03], [x + 0.03, 4.6, 0.03]);
  wheel(b, 'bronze', 2.8, 1, 0, 0.06);
  // Thicker than the gong by 0.03 on both sides, so this boss stands out at front and back.
  wheel(b, 'gold', 2.8, 0.34, 0, 0.09);
};

/** A bell in a wooden frame. */
const bellFrame: Draw = (b) => {
  const top = steps(b, 'fieldstone', [2.9, 2.4]);
  for (const x of [-1.5, 1.5])
    for (const z of [-1.5, 1.5]) drawColumn(b, 'woodBark', [x, z], top, 5.6, 0.2, { sides: 6 });
  for (const z of [-1.5, 1.5]) drawBox(b, 'beam', [-2, 4.3, z - 0.14], [2, 4.6, z + 0.14]);
  drawBox(b, 'beam', [-0.16, 4.5, -1.9], [0.16, 4.8, 1.9]);
  drawColumn(b, 'bronze', [0, 0], 2.5, 3, 0.98, { topRadius: 0.74, sides: 12, footed: true });
  drawColumn(b, 'bronze', [0, 0], 3, 4.1, 0.74, { topRadius: 0.42, sides: 12, capped: true });
  // The link between the bell's top at 4.1 and the crossbeam's lower side at 4.5; move all three
  // together.
  drawColumn(b, 'iron', [0, 0], 4.1, 4.5, 0.08, { sides: 5 });
  for (const yaw of [0, Math.PI / 2, Math.PI, -Math.PI / 2])
    b.within([0, 0, 0], yaw, () => {
      // One side of the roof, turned four times round the centre. Shingles show from outside, and
      // the same triangle reversed shows boards from below.
      const slope: readonly Vec3[] = [
        [2.5, 4.6, 2.5],
        [-2.5, 4.6, 2.5],
        [0, 7.2, 0],
      ];
      b.face('shingles', slope);
      b.face('boards', [...slope].reverse());
    });
};

/** An ancient stone idol. */
const idol: Draw = (b) => {
  const top = steps(b, 'mossyStone', [3, 2.5]);
  drawBox(b, 'mossyStone', [-1.5, top, -1.2], [1.5, 1.5, 1.2], { hidden: ['bottom'] });
  drawBox(b, 'mossyStone', [-1.25, 1.5, -1], [1.25, 4.3, 1]);
  drawBox(b, 'mossyStone', [-1.5, 4.3, -1.15], [1.5, 4.8, 1.15]);
  drawBox(b, 'gold', [-1.1, 4.8, -0.2], [1.1, 5.5, 0.2]);
  // The idol has a face on both sides. Its parts are laid in front of the body at z 1 in thin
  // layers: the dark sockets end at 1.04, where the gold pupils start. South sides are hidden
  // because they touch the layer behind.
  for (const yaw of [0, Math.PI])
    b.within([0, 0, 0], yaw, () => {
      for (const x of [-0.55, 0.55]) {
        drawBox(b, 'darkness', [x - 0.34, 3.3, 1], [x + 0.34, 3.75, 1.04], { hidden: ['south'] });
        drawBox(b, 'gold', [x - 0.14, 3.4, 1.04], [x + 0.14, 3.66, 1.08], { hidden: ['south'] });
      }
      drawBox(b, 'mossyStone', [-0.22, 2.5, 1], [0.22, 3.4, 1.3], { hidden: ['south'] });
      drawBox(b, 'darkness', [-0.7, 1.9, 1], [0.7, 2.3, 1.04], { hidden: ['south'] });
      for (const x of [-0.42, 0, 0.42])
        drawBox(b, 'bones', [x - 0.13, 2.08, 1.04], [x + 0.13, 2.3, 1.1], { hidden: ['south'] });
    });
};

/** The founders' boat on a frame. */
const founders: Draw = (b) => {
  steps(b, 'mossyStone', [2.6]);
  for (const [x, z] of [
    [-0.7, -1.5],
    [0.7, -1.5],
    [-0.7, 1.5],
    [0.7, 1.5],
  ] as const)
    drawColumn(b, 'woodBark', [x, z], 0, 3.45, 0.14, { sides: 5 });
  // A cross-section of the hull as left edge, keel and right edge. The edge rises towards the
  // ends, from 3.5 in the middle to 3.98 at z 3.
  const rib = (z: number, half: number, keel: number): readonly Vec3[] => [
    [-half, 3.5 + Math.abs(z) * 0.16, z],
    [0, keel, z],
    [half, 3.5 + Math.abs(z) * 0.16, z],
  ];
  const ribs = [
    rib(-3, 0.06, 3.3),
    rib(-1.6, 0.8, 2.6),
    rib(0, 1, 2.5),
    rib(1.6, 0.8, 2.6),
    rib(3, 0.06, 3.3),
  ];
  // Joins neighbouring ribs with one plank on the left and one on the right. Five ribs give eight
  // planks, drawn on both sides because the open hull is seen from inside too. The ribs must stay
  // in order of z.
  for (let part = 1; part < ribs.length; part++) {
    const [a, c] = [ribs[part - 1]!, ribs[part]!];
    for (const side of [0, 1]) {
      const plank = [a[side]!, a[side + 1]!, c[side + 1]!, c[side]!];
      b.face('woodDark', plank);
      b.face('woodLight', [...plank].reverse());
    }
  }
  drawColumn(b, 'woodLight', [0, 0.3], 2.6, 7.4, 0.08, { sides: 5 });
  drawBox(b, 'clothGreen', [-0.02, 6.2, 0.38], [0.02, 7.3, 1.9]);
  // The lantern's pole starts near the keel, which is about 2.95 high at z -2.4.
  drawColumn(b, 'iron', [0, -2.4], 2.9, 4.1, 0.03, { sides: 4 });
  drawColumn(b, 'glass', [0, -2.4], 4.1, 4.5, 0.16, { sides: 6, capped: true, footed: true });
};

/** A mast with ribbons. */
const ribbonMast: Draw = (b) => {
  const top = steps(b, 'plaster', [2.6, 2.1, 1.6]);
  drawColumn(b, 'woodLight', [0, 0], top, 9, 0.16, { topRadius: 0.09, sides: 7 });
  drawBox(b, 'bones', [-0.2, 8.4, 0.1], [0.2, 9.1, 0.34]);
  // Lower yards are longer, and the middle one is turned a quarter so that the ribbons hang in
  // both directions.
  for (const [y, reach, yaw] of [
    [7.8, 1.9, 0],
    [6.4, 2.4, Math.PI / 2],
    [5, 2.8, 0],
  ] as const)
    b.within([0, 0, 0], yaw, () => {
      drawBox(b, 'woodDark', [-reach, y, -0.05], [reach, y + 0.1, 0.05]);
      for (const [strip, cloth] of (
        ['clothRed', 'gold', 'clothBlue', 'clothWhite', 'clothGreen'] as const
      ).entries()) {
        // Centres the five ribbons in equal parts of the yard. For a reach of 1.9 they hang at
        // -1.52, -0.76, 0, 0.76 and 1.52, and the second and fourth are 0.5 longer.
        const x = ((strip + 0.5) / 5) * 2 * reach - reach;
        drawBox(b, cloth, [x - 0.14, y - 1.1 - (strip % 2) * 0.5, -0.015], [x + 0.14, y, 0.015], {
          hidden: ['top'],
        });
      }
    });
};

/** A stone cross with a ring. */
const ringedCross: Draw = (b) => {
  const top = steps(b, 'fieldstone', [2.9, 2.3, 1.7]);
  drawBox(b, 'ashlar', [-0.5, top, -0.3], [0.5, 4.4, 0.3], { hidden: ['bottom'] });
  drawBox(b, 'ashlar', [-0.36, 4.4, -0.24], [0.36, 6.8, 0.24]);
  drawBox(b, 'ashlar', [-1.7, 5, -0.22], [1.7, 5.6, 0.22]);
  // Centred on the crossbar, which spans 5 to 5.6. The ring is thinner than the shaft and the bar,
  // so both stand out in front of it, and the bar's ends reach past it.
  wheel(b, 'mossyStone', 5.3, 1.25, 0.95, 0.16);
  // The runes lie 0.01 in front of the shaft's face at 0.3 so that they are not lost in it, once
  // on either side.
  for (const yaw of [0, Math.PI])
    b.within([0, 0, 0], yaw, () =>
      b.picture(
        'runes',
        [
          [0.4, 1.4, 0.31],
          [-0.4, 1.4, 0.31],
          [-0.4, 4.2, 0.31],
          [0.4, 4.2, 0.31],
        ],
        1,
        3,
      ),
    );
};

/** A beacon. */
const beacon: Draw = (b) => {
  steps(b, 'fieldstone', [2.9]);
  // Three tapering rings from the step's top at 0.2, where a ring starts with the radius at which
  // the last one ended.
  for (const [from, to, wide, narrow] of [
    [0.2, 1.6, 2, 1.6],
    [1.6, 3, 1.6, 1.15],
    [3, 4.4, 1.15, 0.8],
  ] as const)
    drawColumn(b, 'fieldstone', [0, 0], from, to, wide, { topRadius: narrow, sides: 9, capped: true });
  drawColumn(b, 'iron', [0, 0], 4.4, 5, 0.5, { topRadius: 0.85, sides: 8, footed: true });
  // The glow starts inside the iron basket, 0.1 below its rim, and is narrower than it.
  drawColumn(b, 'lava', [0, 0], 4.9, 5.3, 0.74, { topRadius: 0.4, sides: 8, capped: true });
  for (let bar = 0; bar < 8; bar++) {
    const angle = (bar / 8) * 2 * Math.PI;
    // Eight bars just inside the rim of 0.85. They reach 5.7, above the glow's top at 5.3. Only
    // their places go round the circle; the boxes themselves are not turned.
    const [x, z] = [Math.sin(angle) * 0.84, Math.cos(angle) * 0.84];
    drawBox(b, 'rustyIron', [x - 0.03, 4.9, z - 0.03], [x + 0.03, 5.7, z + 0.03]);
  }
};

/**
 * Partial, so a climate may be left out; it then gets no monument model from the loop below.
 */
const MONUMENTS: Readonly<Partial<Record<Climate, Draw>>> = {
  [CLIMATE.Desert]: domedWell,
  [CLIMATE.Badlands]: gongGate,
  [CLIMATE.Mountains]: bellFrame,
  [CLIMATE.Jungle]: idol,
  [CLIMATE.Marsh]: founders,
  [CLIMATE.Steppe]: ribbonMast,
  [CLIMATE.Highlands]: ringedCross,
  [CLIMATE.Woodlands]: pourer,
  [CLIMATE.Moor]: beacon,
};

export function addMonumentModels(store: ModelStore): void {
  // Object.entries returns the climate codes as strings, so the code is made a number again for
  // marketMonument. The name can use the string as it is.
  for (const [climate, draw] of Object.entries(MONUMENTS))
    store.named(`monument ${climate}`, draw, marketMonument(Number(climate)));
}
