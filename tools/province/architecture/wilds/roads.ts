/** Models along the roads. */

import { MILL_SHAFT, WAYSIDE_MODEL, type WaysideKind } from '../../../../src/core/codes/wayside';
import { TILE_METRES, type Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import type { MeshBuilder } from '../kit/mesh';
import { drawBox, drawColumn, drawCone } from '../kit/shapes';
import { BARRIERS, SCENERY } from '../town/scenery';
import type { Draw } from './camps';

/** Sections overlap slightly, so that no gap shows where a bridge bends. */
const HALF = TILE_METRES / 2 + 0.22;

/** Two low walls, and below the deck an arch between the piers. */
function stoneBridge(b: MeshBuilder): void {
  const wide = 4.3;
  drawBox(b, 'ashlar', [-wide, -0.75, -HALF], [wide, 0, HALF], { top: 'cobbles' });
  for (const side of [-1, 1]) {
    // The walls stand 0.05 outside the deck, from 3.85 to 4.35 on the positive side, so that their
    // outer faces do not coincide with its edge at 4.3.
    const [x0, x1] = side < 0 ? [-wide - 0.05, -wide + 0.45] : [wide - 0.45, wide + 0.05];
    drawBox(b, 'fieldstone', [x0, -0.75, -HALF], [x1, 0.95, HALF], { hidden: ['bottom'] });
    drawBox(b, 'flagstones', [x0 - 0.07, 0.95, -HALF], [x1 + 0.07, 1.08, HALF]);
  }
  // A pier at each end, with a pointed front against the current.
  drawBox(b, 'ashlar', [-wide + 0.3, -16, HALF - 1.5], [wide - 0.3, -0.7, HALF], {
    hidden: ['top', 'bottom'],
  });
  for (const side of [-1, 1]) {
    // The column is centred on the pier's thickness and just beyond its end, at 4.1 against 4, so
    // about half of it juts out as the point.
    drawColumn(b, 'ashlar', [side * (wide - 0.2), HALF - 0.75], -16, -1.6, 0.75, { sides: 6, capped: true });
  }
  // Two blocks below the deck suggest the arch. One touches this section's pier, which begins at
  // HALF - 1.5. The other is at the opposite end, where the pier of a section joined there would
  // stand.
  for (const [from, to, low] of [
    [-HALF, -HALF + 1.1, -1.5],
    [HALF - 2.6, HALF - 1.5, -1.5],
  ] as const) {
    drawBox(b, 'ashlar', [-wide + 0.3, low, from], [wide - 0.3, -0.7, to], { hidden: ['top'] });
  }
}

function woodenBridge(b: MeshBuilder): void {
  const wide = 2.6;
  drawBox(b, 'woodDark', [-wide, -0.2, -HALF], [wide, 0, HALF], { top: 'boards' });
  // Each x is the left edge of a beam 0.2 wide. That is why the offsets differ: the beams cover
  // -2.1 to -1.9 and 1.9 to 2.1, which is symmetrical.
  for (const x of [-wide + 0.5, wide - 0.7]) drawBox(b, 'beam', [x, -0.5, -HALF], [x + 0.2, -0.2, HALF]);
  for (const x of [-wide + 0.1, wide - 0.1]) {
    drawBox(b, 'woodLight', [x - 0.05, 0.85, -HALF], [x + 0.05, 0.97, HALF]);
    drawBox(b, 'woodLight', [x - 0.04, 0.4, -HALF], [x + 0.04, 0.5, HALF]);
    // There is no post at -HALF: a section joined there in the same direction brings its own, and
    // two would stand almost in one place.
    for (const z of [-HALF / 3, HALF])
      drawBox(b, 'logs', [x - 0.1, -14, z - 0.1], [x + 0.1, 1.1, z + 0.1], { hidden: ['bottom'] });
  }
}

function milestone(b: MeshBuilder): void {
  drawColumn(b, 'ashlar', [0, 0], -0.3, 0.16, 0.42, { sides: 8, capped: true });
  // It starts at 0.1, inside the base that ends at 0.16, so the two leave no gap.
  drawBox(b, 'fieldstone', [-0.26, 0.1, -0.17], [0.26, 0.95, 0.17], { hidden: ['bottom'] });
  drawColumn(b, 'fieldstone', [0, 0], 0.95, 1.12, 0.24, { topRadius: 0.1, sides: 8, capped: true });
}

/** A signpost with several arms. */
function signpost(b: MeshBuilder): void {
  drawColumn(b, 'woodBark', [0, 0], -0.3, 3.1, 0.09, { sides: 7, capped: true });
  drawColumn(b, 'fieldstone', [0, 0], -0.3, 0.22, 0.5, { topRadius: 0.34, sides: 8, capped: true });
  // The arms are 0.3 apart in height and 0.24 high, so they never touch, whatever their yaw.
  for (const [yaw, high] of [
    [0.2, 2.72],
    [2.3, 2.42],
    [4.3, 2.12],
  ] as const) {
    b.within([0, high, 0], yaw, () => drawBox(b, 'boards', [-0.03, 0, 0.02], [0.03, 0.24, 1.15]));
  }
}

/** A figure of a goddess under a small roof, with a ledge for candles. */
function shrine(b: MeshBuilder): void {
  const stone: Surface = 'ashlar';
  drawBox(b, 'mossyStone', [-1.1, -0.4, -0.9], [1.1, 0.22, 1], { hidden: ['bottom'] });
  drawBox(b, stone, [-0.62, 0.22, -0.55], [0.62, 1.05, 0.35], { hidden: ['bottom'] });
  // This back wall and the two front columns both end at 2.35, where the roof begins. Change the
  // three together.
  drawBox(b, stone, [-0.62, 1.05, -0.55], [0.62, 2.35, -0.35], { hidden: ['bottom'] });
  for (const x of [-0.54, 0.54]) drawColumn(b, 'marble', [x, 0.24], 1.05, 2.35, 0.08, { sides: 6 });
  drawColumn(b, 'marble', [0, -0.1], 1.05, 1.75, 0.17, { topRadius: 0.1, sides: 8, capped: true });
  drawColumn(b, 'marble', [0, -0.1], 1.75, 1.98, 0.1, { topRadius: 0.07, sides: 8, capped: true });
  drawCone(b, 'slate', [0, -0.1], 2.35, 3.15, 0.98, 4);
  drawBox(b, 'gold', [-0.03, 3.1, -0.13], [0.03, 3.5, -0.07]);
}

/** A charred trunk with some branches. */
function burntTree(b: MeshBuilder): void {
  drawColumn(b, 'scorchedRock', [0, 0], -0.5, 4.6, 0.34, { topRadius: 0.12, sides: 6, capped: true });
  for (const [yaw, high, long] of [
    [0.4, 2.3, 1.5],
    [2.6, 3.1, 1.2],
    [4.4, 3.8, 0.9],
  ] as const) {
    b.within([0, high, 0], yaw, () => {
      drawBox(b, 'scorchedRock', [-0.07, 0, 0.1], [0.07, 0.16, long]);
      // The upright end of the branch, which rises from the tip of the level part.
      drawBox(b, 'scorchedRock', [-0.05, 0.1, long - 0.12], [0.05, 0.9, long]);
    });
  }
}

/** A burning crack between two ridges of black stone. */
function emberCrack(b: MeshBuilder): void {
  for (const [x, z, yaw, long] of [
    [0, 0, 0, 2.6],
    [0.5, 2.2, 0.7, 1.8],
    [-0.3, -2.1, -0.5, 1.9],
  ] as const) {
    b.within([x, 0, z], yaw, () => {
      const half = long / 2;
      // The lava is 0.01 wider on each side than the space between the ridges, which hides the
      // seam. Its top, at 0.05, stays below theirs at 0.13.
      drawBox(b, 'lava', [-0.16, -0.5, -half], [0.16, 0.05, half], { hidden: ['bottom'] });
      for (const side of [-1, 1]) {
        const [x0, x1] = side < 0 ? [-0.5, -0.15] : [0.15, 0.5];
        drawBox(b, 'scorchedRock', [x0, -0.6, -half], [x1, 0.13, half], { hidden: ['bottom'] });
      }
    });
  }
}

/** A round tower of fieldstone with a roof of shingles. The shaft comes out at its front. */
function windmill(b: MeshBuilder): void {
  // The sails are a separate model, so the shaft's height and reach come from shared values
  // instead of being written here.
  const { high, before } = MILL_SHAFT;
  drawColumn(b, 'fieldstone', [0, 0], -2.5, 0.5, 3.7, { topRadius: 3.5, sides: 12, capped: true });
  drawColumn(b, 'plaster', [0, 0], 0.5, 8, 3.3, { topRadius: 2.4, sides: 12 });
  drawColumn(b, 'woodDark', [0, 0], 8, 8.25, 2.85, { sides: 12, capped: true, footed: true });
  drawColumn(b, 'boards', [0, 0], 8.25, 9.3, 2.5, { topRadius: 2.3, sides: 12 });
  drawCone(b, 'shingles', [0, 0], 9.3, 11.8, 2.75, 12);
  drawBox(b, 'beam', [-0.2, high - 0.2, 1], [0.2, high + 0.2, before]);
  // The door leans back because the tower narrows: its radius is 3.3 at a height of 0.5 and 3.06
  // at 2.5. At 3.42 and 3.3 the picture stays in front of the wall.
  b.picture('doorPlank', [
    [0.6, 0.5, 3.42],
    [-0.6, 0.5, 3.42],
    [-0.6, 2.5, 3.3],
    [0.6, 2.5, 3.3],
  ]);
  drawBox(b, 'flagstones', [-0.9, -1, 3.3], [0.9, 0.22, 4.1], { hidden: ['bottom', 'south'] });
  for (const side of [-0.75, 0.6]) drawBox(b, 'beam', [side, 0.3, 3.1], [side + 0.15, 2.65, 3.5]);
  drawBox(b, 'beam', [-0.75, 2.5, 3], [0.75, 2.7, 3.5]);
  // Windows on three sides. The front is left out, since the door and the shaft are there.
  for (const yaw of [1.6, -1.6, Math.PI]) {
    b.within([0, 5, 0], yaw, () => {
      drawBox(b, 'beam', [-0.5, -0.6, 2.5], [0.5, 0.6, 2.9], { hidden: ['south'] });
      // The picture lies 0.02 before the frame, whose face is at 2.9. In the same plane they would
      // flicker.
      b.picture('windowShutters', [
        [0.4, -0.5, 2.92],
        [-0.4, -0.5, 2.92],
        [-0.4, 0.5, 2.92],
        [0.4, 0.5, 2.92],
      ]);
    });
  }
}

/** Each sail is a spar with rungs and a strip of canvas, slightly tilted. */
function millSails(b: MeshBuilder): void {
  drawBox(b, 'rustyIron', [-0.3, -0.3, -0.15], [0.3, 0.3, 0.3]);
  const [near, far, wide, slant] = [1.2, 7.4, 1.5, 0.3];
  for (let sail = 0; sail < 4; sail++) {
    // In the plane of the wheel: along the spar, and across it.
    const angle = (sail * Math.PI) / 2;
    // Turns a point of the sail into the model's axes. For sail 0, (along, across) stays (x, y);
    // for sail 1, a quarter turn on, it becomes (-across, along).
    const at = (along: number, across: number, z: number): Vec3 => [
      Math.cos(angle) * along - Math.sin(angle) * across,
      Math.sin(angle) * along + Math.cos(angle) * across,
      z,
    ];
    const board = (
      surface: Surface,
      from: readonly [number, number],
      to: readonly [number, number],
      out = 0.1,
    ) => {
      // The tilt: depth grows with the distance across. With `out` at 0.1, a board is at 0.1 on
      // the spar's middle line and at 0.4 on the outer edge, 1.5 away.
      const lean = (across: number) => out + (across / wide) * slant;
      const corners: Vec3[] = [
        at(from[0], from[1], lean(from[1])),
        at(to[0], from[1], lean(from[1])),
        at(to[0], to[1], lean(to[1])),
        at(from[0], to[1], lean(to[1])),
      ];
      b.face(surface, corners);
      b.face(surface, corners.toReversed());
    };
    board('beam', [0.2, -0.1], [far + 0.1, 0.1]);
    // In front of the rungs.
    board('clothWhite', [near, 0.12], [far, wide], 0.13);
    board('beam', [near, wide], [far, wide + 0.08]);
    // Rungs lie at 1.2, 2.44, 3.68 and so on. They start behind the spar, at -0.35, and end within
    // the outer edge board.
    for (let rung = near; rung <= far; rung += 1.24)
      board('woodDark', [rung, -0.35], [rung + 0.09, wide + 0.02]);
  }
}

/**
 * The record type demands a drawing for every `WaysideKind`, so a new kind does not compile until
 * it has one here.
 */
const DRAWN: Readonly<Record<WaysideKind, Draw>> = {
  stoneBridge,
  woodenBridge,
  milestone,
  signpost,
  shrine,
  // The end piece is added on one side only, so fences in a row do not draw two at the same joint.
  fence: (b) => {
    BARRIERS.fence.run(TILE_METRES)(b);
    b.within([TILE_METRES / 2, 0, 0], 0, () => BARRIERS.fence.end(b));
  },
  scarecrow: SCENERY.scarecrow,
  haystack: SCENERY.haystack,
  burntTree,
  emberCrack,
  windmill,
  millSails,
};

/**
 * `Object.entries` types its keys as plain strings, hence the cast.
 */
export const ROADS: readonly (readonly [id: number, draw: Draw])[] = Object.entries(DRAWN).map(
  ([kind, draw]) => [WAYSIDE_MODEL[kind as WaysideKind], draw],
);
