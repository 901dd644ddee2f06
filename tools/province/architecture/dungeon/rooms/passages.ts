/**
 * Decorations along the passages of built dungeons. Each theme repeats its own every few metres, so that players also
 * recognise it between rooms. The origin is at the foot of the wall in the decoration's middle, and z points into the
 * passage.
 */

import type { Surface } from '../../../catalogue';
import type { MeshBuilder } from '../../kit/mesh';
import { onWall, type Room, type WallSide } from '../../kit/rooms';
import { drawBox, drawColumn, drawCone } from '../../kit/shapes';
import type { Decor } from '../../stage';
import type { DungeonBuilder } from '../dungeonBuilder';

/**
 * Repeats a theme's decoration along the two longer walls of each passage. The theme's code
 * selects a drawing and perhaps some loose things, and a theme without an entry leaves its
 * passages bare. For every free place, the stage is moved to the foot of the wall and turned
 * towards the passage, so that one drawing serves all four sides. The furnishing of a block calls
 * this after its chambers are filled and before the builder finishes.
 */
interface Lining {
  readonly draw: (b: MeshBuilder) => void;
  /**
   * Positions use the same origin and directions as the drawing.
   */
  readonly things?: readonly (readonly [name: Decor, x: number, y: number, z: number])[];
}

/**
 * Length of wall in metres that has to be free for one piece.
 */
const WIDTH = 1.6;
/** Distance between pieces on the same wall, and from the end of the passage to the first one, in metres. */
const SPACING_M = 5.2;
/**
 * Also the smallest distance between the last piece and the far end.
 */
const FIRST_AT_M = 2.4;
/**
 * Turns that make a piece's z axis point from the given wall into the room.
 */
const FACING: Record<WallSide, number> = { north: Math.PI, east: -Math.PI / 2, south: 0, west: Math.PI / 2 };

/** A disc on the wall: a shield, a wreath or a halo. */
function round(b: MeshBuilder, surface: Surface, x: number, y: number, z: number, radius: number): void {
  // Ten corners, from the left over the top to the right as seen from the passage. This is the
  // same direction as for the pictures in `barred`; reversing it would turn the disc to the wall.
  // The disc has no thickness, so discs on top of each other need a different z.
  const corners = Array.from({ length: 10 }, (_, corner) => {
    const angle = (corner / 10) * 2 * Math.PI;
    return [x - Math.cos(angle) * radius, y + Math.sin(angle) * radius, z] as const;
  });
  b.face(surface, corners);
}

/** A niche with bars. */
function barred(b: MeshBuilder, frame: Surface, half: number, top: number): void {
  for (const side of [-1, 1])
    drawBox(b, frame, [side * half - 0.1, 0, 0], [side * half + 0.1, top, 0.2], {
      hidden: ['south', 'bottom'],
    });
  drawBox(b, frame, [-half - 0.16, top, 0], [half + 0.16, top + 0.2, 0.24], { hidden: ['south'] });
  // The dark back lies behind the bars. Both pictures are as wide as the distance between the
  // middles of the posts, so their edges disappear inside the posts.
  for (const [surface, z] of [
    ['darkness', 0.02],
    ['portcullis', 0.13],
  ] as const)
    b.picture(surface, [
      [half, 0, z],
      [-half, 0, z],
      [-half, top, z],
      [half, top, z],
    ]);
}

/** A rod with hanging strips of cloth. */
function hanging(b: MeshBuilder, cloth: Surface, lengths: readonly number[]): void {
  drawBox(b, 'woodDark', [-0.75, 2.5, 0.04], [0.75, 2.58, 0.12]);
  // The strips share a width of 1.2 m: one strip takes all of it, four take 0.3 m each. A length
  // is measured down from the rod at 2.5, so 1.6 ends at 0.9.
  const width = 1.2 / lengths.length;
  for (const [strip, length] of lengths.entries()) {
    const x = -0.6 + strip * width;
    drawBox(b, cloth, [x, 2.5 - length, 0.06], [x + width, 2.5, 0.09], { hidden: ['south', 'top'] });
  }
}

/** By the theme's four-letter code. */
const LININGS: Readonly<Record<string, Lining>> = {
  // Stone statues of knights.
  CRYP: {
    draw: (b) => {
      drawBox(b, 'ashlar', [-0.6, 0, 0], [0.6, 0.3, 0.42], { hidden: ['south', 'bottom'] });
      for (const side of [-1, 1])
        drawBox(b, 'ashlar', [side * 0.52 - 0.08, 0.3, 0], [side * 0.52 + 0.08, 2.3, 0.2], {
          hidden: ['south'],
        });
      drawBox(b, 'bones', [-0.6, 2.3, 0], [0.6, 2.6, 0.28], { hidden: ['south'] });
      // The body, the wider shoulders and the head overlap or nearly touch, and the sword starts
      // at z = 0.3, right on the front of the body.
      drawBox(b, 'marble', [-0.26, 0.3, 0.02], [0.26, 1.5, 0.3], { hidden: ['south', 'bottom'] });
      drawBox(b, 'marble', [-0.36, 1.1, 0.02], [0.36, 1.55, 0.24], { hidden: ['south'] });
      drawColumn(b, 'marble', [0, 0.16], 1.56, 1.94, 0.15, { sides: 7, capped: true });
      drawBox(b, 'iron', [-0.04, 0.3, 0.3], [0.04, 1.3, 0.34], { hidden: ['south', 'bottom'] });
      drawBox(b, 'iron', [-0.2, 1.1, 0.3], [0.2, 1.17, 0.35], { hidden: ['south'] });
    },
  },
  // Hide shields between spears.
  ORCS: {
    draw: (b) => {
      for (const x of [-0.55, 0.55]) {
        drawColumn(b, 'woodBark', [x, 0.14], 0, 2.3, 0.05, { sides: 5 });
        drawCone(b, 'rustyIron', [x, 0.14], 2.3, 2.75, 0.1, 5);
        drawBox(b, 'clothRed', [x - 0.12, 1.9, 0.12], [x + 0.12, 2.3, 0.15], { hidden: ['south'] });
      }
      // Each smaller disc lies 2 cm further forward, so that the larger ones appear as rings
      // around it.
      round(b, 'rustyIron', 0, 1.35, 0.16, 0.58);
      round(b, 'leather', 0, 1.35, 0.18, 0.5);
      round(b, 'clothRed', 0, 1.35, 0.2, 0.2);
      drawBox(b, 'bones', [-0.16, 2.05, 0.02], [0.16, 2.4, 0.3], { hidden: ['south'] });
    },
  },
  // The lord's banner over a bench.
  HOLD: {
    draw: (b) => {
      hanging(b, 'clothBlue', [1.5]);
      // The front of the banner is at 0.09, so the emblem at 0.1 is just before it.
      round(b, 'gold', 0, 1.8, 0.1, 0.26);
      drawBox(b, 'woodLight', [-0.75, 0.4, 0.02], [0.75, 0.47, 0.4], { hidden: ['south'] });
      for (const x of [-0.6, 0.6])
        drawBox(b, 'woodLight', [x - 0.05, 0, 0.08], [x + 0.05, 0.4, 0.34], { hidden: ['bottom', 'top'] });
    },
  },
  // Tiny cells.
  PRIS: {
    draw: (b) => barred(b, 'iron', 0.66, 2),
    things: [['chainsHanging', 0.95, 1.5, 0.2]],
  },
  // Statues of saints without heads.
  FANE: {
    draw: (b) => {
      drawColumn(b, 'marble', [0, 0.06], 0, 0.6, 0.4, { sides: 12, capped: true });
      drawColumn(b, 'marble', [0, 0.1], 0.6, 1.7, 0.24, { sides: 8, topRadius: 0.2, capped: true });
      // The halo is close to the wall, behind the body, and its centre at 1.95 is above the neck,
      // which ends at 1.7.
      round(b, 'gold', 0, 1.95, 0.03, 0.34);
      drawBox(b, 'clothRed', [-0.2, 0.7, 0.3], [0.12, 1.66, 0.34], { hidden: ['south'] });
    },
    things: [['altarCandles', 0.62, 0, 0.25]],
  },
  // Shelves with jars of ingredients.
  COVN: {
    draw: (b) => {
      for (const y of [0.9, 1.5])
        drawBox(b, 'woodBark', [-0.75, y, 0], [0.75, y + 0.06, 0.3], { hidden: ['south'] });
      // The jars stand on the shelves: 0.96 and 1.56 are the heights of the boards plus their
      // thickness of 0.06. The lids cover the open tops of the jars.
      for (const [x, y, jar] of [
        [-0.55, 0.96, 'slime'],
        [-0.2, 0.96, 'bones'],
        [0.2, 0.96, 'clothGreen'],
        [0.56, 0.96, 'slime'],
        [-0.4, 1.56, 'clothRed'],
        [0.1, 1.56, 'slime'],
      ] as const) {
        drawColumn(b, jar, [x, 0.15], y, y + 0.28, 0.11, { sides: 6 });
        drawColumn(b, 'woodLight', [x, 0.15], y + 0.28, y + 0.34, 0.08, { sides: 6, capped: true });
      }
    },
    things: [['hangingHerbs', 0.5, 1.75, 0.16]],
  },
  // A family portrait.
  HAUN: {
    draw: (b) => {
      drawBox(b, 'gold', [-0.52, 0.85, 0], [0.52, 2.35, 0.07], { hidden: ['south'] });
      // The portrait is built from thin layers, from the background at 0.075 to the eyes at 0.095.
      // Each part has to stay in front of what it covers, or it disappears.
      drawBox(b, 'darkness', [-0.42, 0.95, 0.07], [0.42, 2.25, 0.075], { hidden: ['south'] });
      drawBox(b, 'clothRed', [-0.32, 0.95, 0.075], [0.32, 1.42, 0.085], { hidden: ['south'] });
      drawBox(b, 'clothWhite', [-0.11, 1.34, 0.085], [0.11, 1.5, 0.09], { hidden: ['south'] });
      round(b, 'clothWhite', 0, 1.72, 0.09, 0.2);
      for (const x of [-0.08, 0.08]) round(b, 'clothRed', x, 1.75, 0.095, 0.035);
      for (const side of [-1, 1])
        drawBox(b, 'clothRed', [side * 0.68 - 0.12, 0.1, 0.02], [side * 0.68 + 0.12, 2.6, 0.14], {
          hidden: ['south'],
        });
    },
  },
  // A glass tank with slime.
  LABO: {
    draw: (b) => {
      drawColumn(b, 'iron', [0, 0], 0, 0.4, 0.42, { sides: 10, capped: true });
      // The slime needs no top or bottom, because the wider iron base and lid close it at 0.4 and
      // 1.95.
      drawColumn(b, 'slime', [0, 0], 0.4, 1.95, 0.33, { sides: 10 });
      drawColumn(b, 'iron', [0, 0], 1.95, 2.25, 0.42, { sides: 10, capped: true, footed: true });
      drawColumn(b, 'bronze', [0, 0.08], 2.25, 3, 0.09, { sides: 6 });
      for (const x of [-0.36, 0.36])
        drawBox(b, 'iron', [x - 0.03, 0.4, 0.1], [x + 0.03, 1.95, 0.16], { hidden: ['top', 'bottom'] });
    },
  },
  // Torn banners over rubble.
  CAST: {
    draw: (b) => {
      // Different lengths make the cloth look torn: the strips end at 1.2, 1.8, 0.9 and 1.5.
      hanging(b, 'clothRed', [1.3, 0.7, 1.6, 1]);
      for (const [x, z, size, yaw] of [
        [-0.5, 0.2, 0.3, 0.4],
        [-0.1, 0.18, 0.24, 1],
        [0.35, 0.2, 0.34, 0.2],
      ] as const)
        b.within([x, 0, z], yaw, () =>
          drawBox(b, 'mossyStone', [-size / 2, 0, -size / 2], [size / 2, size * 0.8, size / 2], {
            hidden: ['bottom'],
          }),
        );
    },
  },
  // Antlers, a hide and an axe.
  BARB: {
    draw: (b) => {
      drawBox(b, 'leather', [-0.42, 0.8, 0.02], [0.42, 1.9, 0.06], { hidden: ['south'] });
      drawBox(b, 'leather', [-0.62, 1.5, 0.02], [0.62, 1.72, 0.05], { hidden: ['south'] });
      drawBox(b, 'bones', [-0.13, 1.86, 0.02], [0.13, 2.24, 0.32], { hidden: ['south'] });
      for (const side of [-1, 1]) {
        drawBox(b, 'bones', [side * 0.36 - 0.24, 2.2, 0.1], [side * 0.36 + 0.24, 2.27, 0.17]);
        // The points start 1 cm inside the antler, whose top is at 2.27.
        for (const x of [0.3, 0.58]) drawCone(b, 'bones', [side * x, 0.13], 2.26, 2.62, 0.05, 5);
      }
      drawBox(b, 'woodLight', [0.68, 0.3, 0.05], [0.74, 1.5, 0.1], { hidden: ['south'] });
      drawBox(b, 'iron', [0.5, 1.2, 0.04], [0.72, 1.5, 0.11], { hidden: ['south'] });
    },
  },
  // A family grave behind a gate.
  CEME: {
    draw: (b) => {
      barred(b, 'marble', 0.5, 1.9);
      // The cross starts at 2.1, the top of the lintel: 1.9 for the opening plus 0.2. It must move
      // when that height changes.
      drawBox(b, 'marble', [-0.08, 2.1, 0.06], [0.08, 2.75, 0.18], { hidden: ['south'] });
      drawBox(b, 'marble', [-0.24, 2.42, 0.06], [0.24, 2.56, 0.18], { hidden: ['south'] });
    },
    things: [['urn', 0.82, 0, 0.25]],
  },
};

/** Decorates a room's longer walls where there is no door or torch. */
function line(d: DungeonBuilder, room: Room, lining: Lining): void {
  // A square room counts as running along x, so its south and north walls are used.
  const isUpright = room.z[1] - room.z[0] > room.x[1] - room.x[0];
  const [from, to] = isUpright ? room.z : room.x;
  const sides: readonly WallSide[] = isUpright ? ['west', 'east'] : ['south', 'north'];
  // In a passage from 0 to 20, the first wall has places at 2.4, 7.6 and 12.8 and the second at 5,
  // 10.2 and 15.4. Below 7.4 m in length only the first wall gets a piece, and below 4.8 m neither
  // does.
  for (const [index, side] of sides.entries()) {
    // Pieces alternate between the walls, so that they never narrow the passage from both sides.
    for (let at = from + FIRST_AT_M + (index * SPACING_M) / 2; at <= to - FIRST_AT_M; at += SPACING_M) {
      // A place that is taken is left empty. The piece is not moved, so the others keep their
      // rhythm.
      if (!d.isFree(room, side, at, WIDTH)) continue;
      d.stage.within(onWall(room, side, at), FACING[side], () => {
        // The name holds just the theme's code, so a drawing must not depend on the room or the
        // wall.
        d.stage.model(d.store.named(`lining ${d.theme.code}`, lining.draw), [0, 0, 0]);
        // This has to happen inside the callback, where the positions still count from the foot of
        // the wall.
        for (const [name, ...spot] of lining.things ?? []) d.stage.flat('decor', name, spot);
      });
    }
  }
}

export function linePassages(d: DungeonBuilder): void {
  const lining = LININGS[d.theme.code];
  if (lining) for (const room of d.passages()) line(d, room, lining);
}
