/**
 * Furniture. A piece's origin is on the floor in the middle of its back, and it faces north, into the room. The origin
 * of free-standing pieces is in their centre.
 */

import type { Vec3 } from '../../../../src/core/units';
import { FURNISHINGS } from '../../../../src/rules/property/furnishings';
import type { Surface } from '../../catalogue';
import type { MeshBuilder } from '../kit/mesh';
import { drawBox, drawColumn } from '../kit/shapes';
import type { ModelStore } from '../stage';

/**
 * Draws the furniture as meshes and registers the pieces that players can buy. Small factories
 * such as bed, filled and railing return a Draw for given sizes, single pieces are written out as
 * functions, and FURNITURE gathers them under the keys that the interiors use. addFurnitureModels
 * looks up the keys of FURNISHINGS in that table and stores the drawings under fixed numbers.
 * Heights on the pieces are relied on elsewhere: SEATS repeats the seat heights in centimetres,
 * and the interiors put candles, cards and jugs at the height of a top.
 */
type Draw = (b: MeshBuilder) => void;

/** A board on four legs. */
function board(
  b: MeshBuilder,
  surface: Surface,
  size: readonly [width: number, depth: number],
  top: number,
  z = 0,
  legs: Surface = surface,
): void {
  // Half sizes, because the board is centred on x = 0 and on the given z.
  const [w, d] = [size[0] / 2, size[1] / 2];
  drawBox(b, surface, [-w, top - 0.06, z - d], [w, top, z + d]);
  // A leg is 0.08 thick, so its outer side stays 0.04 inside the edge of the board. For a table
  // 1.1 wide the legs are centred at x 0.47 and -0.47 and end under the board, where their hidden
  // tops cannot be seen.
  const inset = 0.08;
  for (const x of [-w + inset, w - inset]) {
    for (const leg of [z - d + inset, z + d - inset]) {
      drawBox(b, legs, [x - 0.04, 0, leg - 0.04], [x + 0.04, top - 0.06, leg + 0.04], {
        hidden: ['top', 'bottom'],
      });
    }
  }
}

/** A cupboard whose front texture shows its contents. */
function filled(front: Surface, width: number, height: number, depth = 0.42): Draw {
  return (b) => {
    const w = width / 2;
    // The north side is left out because the picture of the contents takes its place.
    drawBox(b, 'woodDark', [-w, 0, 0], [w, height, depth], { hidden: ['north', 'bottom'] });
    // The corners run from +x to -x along the bottom and back along the top, as in the other
    // upright pictures here that face north. The last two arguments are whole counts of at least
    // 1, about one for 1.6 of width and one for 2 of height: a shelf of 1.6 by 2.2 gives 1 and 1,
    // one of 3.2 by 2 would give 2 and 1.
    b.picture(
      front,
      [
        [w, 0, depth],
        [-w, 0, depth],
        [-w, height, depth],
        [w, height, depth],
      ],
      Math.max(1, Math.round(width / 1.6)),
      Math.max(1, Math.round(height / 2)),
    );
    drawBox(b, 'woodDark', [-w, height, 0], [w, height + 0.07, depth + 0.06]);
  };
}

/**
 * The headboard is at z 0 and the foot ends at 2.08. sleepingCorner keeps its own table of the
 * widths used below, to find the place for the bedside, so a width changed here has to change
 * there too.
 */
function bed(width: number, blanket: Surface, rich: boolean): Draw {
  return (b) => {
    const w = width / 2;
    const wood: Surface = rich ? 'woodDark' : 'woodLight';
    drawBox(b, wood, [-w, 0, 0], [w, rich ? 1.3 : 0.95, 0.08], { hidden: ['bottom'] });
    // The frame starts at the headboard's front and ends inside the footboard, so its south side
    // is covered.
    drawBox(b, wood, [-w, 0.12, 0.08], [w, 0.34, 2.05], { hidden: ['south'] });
    drawBox(b, blanket, [-w + 0.04, 0.34, 0.55], [w - 0.04, 0.56, 2.0], { hidden: ['bottom', 'south'] });
    drawBox(b, 'clothWhite', [-w + 0.04, 0.34, 0.08], [w - 0.04, 0.52, 0.55], {
      hidden: ['bottom', 'south'],
    });
    drawBox(b, 'clothWhite', [-w + 0.16, 0.52, 0.14], [w - 0.16, 0.64, 0.46], { hidden: ['bottom'] });
    drawBox(b, wood, [-w, 0, 2.0], [w, rich ? 0.8 : 0.55, 2.08], { hidden: ['bottom'] });
    // What follows is the canopy of the rich bed. The posts start inside the frame and run 0.03
    // into the canopy, so no gap shows, and the cloth at the back begins at 1.3, where the rich
    // headboard ends. The whole reaches 2.42, which the room must have room for.
    if (!rich) return;
    for (const x of [-w + 0.05, w - 0.05]) {
      for (const z of [0.05, 2.03]) drawColumn(b, wood, [x, z], 0.3, 2.25, 0.05, { sides: 4 });
    }
    drawBox(b, blanket, [-w - 0.04, 2.22, -0.0], [w + 0.04, 2.42, 2.12]);
    drawBox(b, blanket, [-w, 1.3, 0.0], [w, 2.22, 0.03], { hidden: ['top', 'bottom'] });
  };
}

/**
 * The back is given as the height of its upper edge above the floor, not as a length: 0.98 gives a
 * back of 0.52 above the seat. It is on the south edge, so the sitter faces north.
 */
function chair(seat: Surface, back: number): Draw {
  return (b) => {
    board(b, seat, [0.46, 0.46], 0.46);
    drawBox(b, seat, [-0.23, 0.46, -0.23], [0.23, back, -0.18], { hidden: ['bottom'] });
  };
}

function fireplace(b: MeshBuilder): void {
  const stone: Surface = 'fieldstone';
  drawBox(b, stone, [-1.1, 0, 0], [-0.62, 1.35, 0.6], { hidden: ['bottom', 'south', 'top'] });
  drawBox(b, stone, [0.62, 0, 0], [1.1, 1.35, 0.6], { hidden: ['bottom', 'south', 'top'] });
  drawBox(b, 'beam', [-1.2, 1.35, 0], [1.2, 1.56, 0.7], { hidden: ['south'] });
  drawBox(b, stone, [-0.62, 0, 0.05], [0.62, 0.1, 0.62], { hidden: ['south', 'bottom'] });
  // The brick is 0.03 in front of the wall plane, so the two surfaces do not coincide and flicker.
  // It fills the opening between the jambs, 1.24 wide and 1.35 high.
  b.face('brick', [
    [0.62, 0, 0.03],
    [-0.62, 0, 0.03],
    [-0.62, 1.35, 0.03],
    [0.62, 1.35, 0.03],
  ]);
  // A breast of the same stone, and a hood that leans back into the wall below the beams.
  const ring = (half: number, y: number, deep: number): Vec3[] => [
    [half, y, 0],
    [half, y, deep],
    [-half, y, deep],
    [-half, y, 0],
  ];
  // From the mantelpiece at 1.56 the first two rings are equal, which makes the upright breast.
  // The next two shrink in width and depth, which makes the sloping hood and ends it almost flush
  // with the wall.
  const rings = [
    ring(0.96, 1.56, 0.56),
    ring(0.96, 1.92, 0.56),
    ring(0.5, 2.42, 0.34),
    ring(0.42, 2.7, 0.02),
  ];
  // The slice drops the first ring but the index still starts at 0, so rings[at] is the ring just
  // below high: at 0 joins the rings at 1.56 and 1.92.
  for (const [at, high] of rings.slice(1).entries()) {
    const low = rings[at]!;
    // Three sides are enough. The fourth, from the last corner back to the first, would lie in the
    // wall.
    for (let i = 0; i < 3; i++) b.face(stone, [low[i]!, low[i + 1]!, high[i + 1]!, high[i]!]);
  }
}

/**
 * The width is that of the body; the top stands out 0.06 at both ends. Things on the counter go at
 * 1.07.
 */
function counter(width: number): Draw {
  return (b) => {
    const w = width / 2;
    drawBox(b, 'panelling', [-w, 0, 0.05], [w, 1, 0.6], { hidden: ['bottom', 'top'] });
    drawBox(b, 'woodDark', [-w - 0.06, 1, 0], [w + 0.06, 1.07, 0.68]);
  };
}

function forge(b: MeshBuilder): void {
  drawBox(b, 'brick', [-0.9, 0, 0], [0.9, 0.85, 1.1], { hidden: ['bottom', 'south'] });
  drawBox(b, 'lava', [-0.6, 0.85, 0.25], [0.6, 0.88, 0.85], { hidden: ['bottom'] });
  drawBox(b, 'fieldstone', [-0.9, 0.85, 0], [0.9, 0.98, 0.2], { hidden: ['bottom', 'south'] });
  const low: Vec3[] = [
    [0.9, 1.9, 0],
    [0.9, 1.9, 1.1],
    [-0.9, 1.9, 1.1],
    [-0.9, 1.9, 0],
  ];
  const high: Vec3[] = [
    [0.35, 3.8, 0],
    [0.35, 3.8, 0.45],
    [-0.35, 3.8, 0.45],
    [-0.35, 3.8, 0],
  ];
  // As on the fireplace, the side against the wall is skipped.
  for (let i = 0; i < 3; i++) b.face('brick', [low[i]!, low[i + 1]!, high[i + 1]!, high[i]!]);
  // The underside of the hood can be seen from the floor. Its corners are taken in reverse order
  // so that it faces down.
  b.face('iron', [low[3]!, low[2]!, low[1]!, low[0]!]);
}

function throne(b: MeshBuilder): void {
  drawBox(b, 'gold', [-0.55, 0, 0.1], [0.55, 0.46, 0.85], { hidden: ['bottom'] });
  drawBox(b, 'clothRed', [-0.4, 0.46, 0.2], [0.4, 0.56, 0.85], { hidden: ['bottom'] });
  drawBox(b, 'woodDark', [-0.6, 0, 0], [0.6, 2, 0.12], { hidden: ['bottom'] });
  drawBox(b, 'clothRed', [-0.42, 0.56, 0.12], [0.42, 1.75, 0.16], { hidden: ['bottom', 'south'] });
  for (const x of [-0.55, 0.55]) {
    drawBox(b, 'gold', [x - 0.07, 0.46, 0.12], [x + 0.07, 0.78, 0.85], { hidden: ['bottom', 'south'] });
    drawColumn(b, 'gold', [x, 0.06], 0, 2.25, 0.09, { sides: 6, topRadius: 0.05 });
  }
}

function altar(b: MeshBuilder): void {
  drawBox(b, 'marble', [-1.2, 0, 0], [1.2, 0.15, 1.3], { hidden: ['bottom'] });
  drawBox(b, 'marble', [-0.9, 0.15, 0.25], [0.9, 0.95, 0.95], { hidden: ['bottom'] });
  drawBox(b, 'gold', [-1, 0.95, 0.18], [1, 1.05, 1.02]);
  // The cloth rises 0.02 above the gold slab and comes 0.02 further forward, so it shows over the
  // slab's edge instead of vanishing inside it.
  drawBox(b, 'clothWhite', [-0.35, 0.4, 0.95], [0.35, 1.07, 1.04], { hidden: ['south'] });
}

function rug(surface: Surface, width: number, depth: number): Draw {
  return (b) => {
    drawBox(b, surface, [-width / 2, 0, -depth / 2], [width / 2, 0.02, depth / 2], { hidden: ['bottom'] });
  };
}

/** A tapestry on a rod. */
function hanging(surface: Surface): Draw {
  return (b) => {
    // The origin is at the lower edge of the cloth, not on the rod, so the caller has to give the
    // height at which the tapestry begins.
    b.picture(surface, [
      [0.8, 0, 0.03],
      [-0.8, 0, 0.03],
      [-0.8, 1.6, 0.03],
      [0.8, 1.6, 0.03],
    ]);
    drawBox(b, 'woodDark', [-0.9, 1.58, 0], [0.9, 1.64, 0.06], { hidden: ['south'] });
  };
}

function ladder(height: number): Draw {
  return (b) => {
    for (const x of [-0.28, 0.28]) {
      drawBox(b, 'woodLight', [x - 0.035, 0, 0.08], [x + 0.035, height, 0.15], { hidden: ['bottom'] });
    }
    // Rungs start at 0.3 and stop below the height: the ladder of 3.6 has ten, the last at 3.45.
    // Their ends are hidden because they run into the rails.
    for (let y = 0.3; y < height; y += 0.35) {
      drawBox(b, 'woodLight', [-0.26, y, 0.09], [0.26, y + 0.04, 0.14], { hidden: ['east', 'west'] });
    }
  };
}

function railing(length: number): Draw {
  return (b) => {
    const w = length / 2;
    drawBox(b, 'woodDark', [-w, 0.92, -0.04], [w, 1, 0.04]);
    // There are at least two posts, so the division by posts - 1 below cannot be by zero. A length
    // of 2 gives 6 posts, spaced 0.384 from centre to centre, with the outer ones 0.04 inside the
    // ends.
    const posts = Math.max(2, Math.round(length / 0.4) + 1);
    for (let i = 0; i < posts; i++) {
      const x = -w + 0.04 + (i / (posts - 1)) * (length - 0.08);
      drawBox(b, 'woodLight', [x - 0.025, 0, -0.025], [x + 0.025, 0.92, 0.025], {
        hidden: ['top', 'bottom'],
      });
    }
  };
}

/**
 * The height has to match the room, because the top is left out on the understanding that it meets
 * the ceiling. The low marble pillar is for a height of 3.8.
 */
function pillar(surface: Surface, height: number, radius: number): Draw {
  return (b) => {
    const foot = radius * 1.35;
    drawBox(b, surface, [-foot, 0, -foot], [foot, 0.3, foot], { hidden: ['bottom'] });
    drawColumn(b, surface, [0, 0], 0.3, height - 0.3, radius);
    drawBox(b, surface, [-foot, height - 0.3, -foot], [foot, height, foot], { hidden: ['top'] });
  };
}

export const FURNITURE = {
  bedPoor: bed(0.95, 'clothGreen', false),
  bedInn: bed(1.05, 'clothBlue', false),
  bedDouble: bed(1.5, 'clothRed', false),
  bedRich: bed(1.7, 'clothRed', true),
  tableSmall: (b) => board(b, 'woodLight', [1.1, 0.8], 0.76),
  // The half width is 0.65. laidTable puts seats 0.95 from the centre, so a stool, 0.19 deep on
  // that side, begins 0.11 clear of the edge.
  tableSquare: (b) => board(b, 'woodLight', [1.3, 1.3], 0.76),
  /** A card game on a cloth: hands, and the stakes. */
  cardsOnTable: (b) => {
    // Height 0 is the table top, so the piece is placed at the table's height. The cloth reaches
    // 0.52 from the centre and stays within the square table's 0.65.
    drawBox(b, 'clothGreen', [-0.52, 0, -0.52], [0.52, 0.012, 0.52], { hidden: ['bottom'] });
    const card = (x: number, z: number, turn: number) =>
      b.within([x, 0.012, z], turn, () =>
        drawBox(b, 'clothWhite', [-0.035, 0, -0.05], [0.035, 0.006, 0.05], { hidden: ['bottom'] }),
      );
    // Five cards lie in a row from x -0.18 to 0.18, turned by 0, 0.06, 0.12, 0 and 0.06 so that
    // they do not look ruled.
    for (let at = 0; at < 5; at++) card((at - 2) * 0.09, 0.02, 0.06 * (at % 3));
    // One hand for each side of the table: two cards, the second shifted a little and turned 0.3
    // further.
    for (const [x, z, turn] of [
      [0, -0.38, 0.1],
      [0.05, 0.38, -0.2],
      [-0.38, 0.05, 1.5],
      [0.38, 0, 1.7],
    ] as const) {
      card(x, z, turn);
      card(x + 0.03, z + 0.02, turn + 0.3);
    }
    for (const [x, z, height] of [
      [0.03, 0.17, 0.03],
      [0.08, 0.2, 0.02],
      [-0.26, -0.2, 0.05],
      [0.24, 0.26, 0.04],
    ] as const) {
      // The listed height is that of the upper end, not of the stack: 0.05 gives a stack of 0.038
      // on the cloth.
      drawColumn(b, 'gold', [x, z], 0.012, height, 0.018, { sides: 6 });
    }
  },
  tableLong: (b) => board(b, 'woodDark', [2.4, 0.95], 0.76),
  tableFeast: (b) => {
    board(b, 'woodDark', [4.2, 1.2], 0.78);
    // The runner starts 0.002 above the board so that the two do not share a plane, and it hangs
    // 0.02 over both ends.
    drawBox(b, 'clothRed', [-2.12, 0.782, -0.25], [2.12, 0.8, 0.25], { hidden: ['bottom'] });
  },
  // Two pedestals leave a space 0.7 wide for the knees. The origin is at the back, unlike that of
  // the tables.
  desk: (b) => {
    drawBox(b, 'panelling', [-0.8, 0, 0.1], [-0.35, 0.74, 0.7], { hidden: ['bottom', 'top'] });
    drawBox(b, 'panelling', [0.35, 0, 0.1], [0.8, 0.74, 0.7], { hidden: ['bottom', 'top'] });
    drawBox(b, 'woodDark', [-0.85, 0.74, 0.05], [0.85, 0.8, 0.76]);
  },
  bench: (b) => board(b, 'woodLight', [1.9, 0.34], 0.45),
  // SEATS gives the same height as 46, so change both together.
  stool: (b) => board(b, 'woodLight', [0.38, 0.38], 0.46),
  /** A cabinet for a candle, as high as a stool. */
  bedside: (b) => {
    drawBox(b, 'panelling', [-0.16, 0, -0.16], [0.16, 0.42, 0.16], { hidden: ['bottom', 'top'] });
    // The top ends at 0.46, where sleepingCorner puts the candle. Another height would leave it
    // floating or sunk in.
    drawBox(b, 'woodLight', [-0.19, 0.42, -0.19], [0.19, 0.46, 0.19]);
  },
  chair: chair('woodLight', 0.98),
  armchair: (b) => {
    drawBox(b, 'clothGreen', [-0.36, 0.1, -0.35], [0.36, 0.46, 0.35], { hidden: ['bottom'] });
    drawBox(b, 'clothGreen', [-0.42, 0.1, -0.45], [0.42, 1.1, -0.3], { hidden: ['bottom'] });
    for (const x of [-0.4, 0.4]) drawBox(b, 'woodDark', [x - 0.05, 0, -0.35], [x + 0.05, 0.66, 0.36]);
  },
  counter: counter(2.6),
  counterLong: counter(4.2),
  bookshelf: filled('bookshelf', 1.6, 2.2),
  wineRack: filled('wineRack', 1.6, 2),
  shelfGoods: filled('shelfGoods', 1.6, 2),
  shelfPotions: filled('shelfPotions', 1.6, 2),
  shelfCloth: filled('shelfCloth', 1.6, 2),
  shelfArms: filled('shelfArms', 1.6, 2),
  fireplace,
  forge,
  throne,
  altar,
  lectern: (b) => {
    drawColumn(b, 'woodDark', [0, 0], 0, 1.05, 0.09, { sides: 6 });
    drawBox(b, 'woodDark', [-0.3, 1.02, -0.22], [0.3, 1.1, 0.22]);
    drawBox(b, 'woodDark', [-0.24, 0, -0.24], [0.24, 0.08, 0.24], { hidden: ['bottom'] });
  },
  pew: (b) => {
    // The ends of the seat are hidden by the side panels, which begin at 1.24 on both sides. The
    // seat runs from z -0.04 to 0.4, so the places in SEATS, at z 0.18, are in its middle, at the
    // height of 47.
    drawBox(b, 'woodDark', [-1.24, 0.4, -0.04], [1.24, 0.47, 0.4], { hidden: ['south', 'east', 'west'] });
    drawBox(b, 'woodDark', [-1.3, 0, -0.1], [1.3, 0.95, -0.04], { hidden: ['bottom'] });
    // These are the left edges of panels 0.06 wide, hence the uneven numbers: the panels cover
    // -1.3 to -1.24 and 1.24 to 1.3.
    for (const x of [-1.3, 1.24]) {
      drawBox(b, 'woodDark', [x, 0, -0.04], [x + 0.06, 0.6, 0.42], { hidden: ['bottom'] });
    }
  },
  rugRed: rug('carpetRed', 3, 2),
  rugBlue: rug('carpetBlue', 2.4, 1.8),
  runnerRed: rug('carpetRed', 2, 10),
  curtain: (b) => {
    drawBox(b, 'clothRed', [-0.7, 0.2, 0.02], [0.7, 2.5, 0.08], { hidden: ['south'] });
    drawBox(b, 'gold', [-0.85, 2.5, 0.03], [0.85, 2.55, 0.08], { hidden: ['south'] });
  },
  hangingRed: hanging('tapestryRed'),
  hangingBlue: hanging('tapestryBlue'),
  ladder: ladder(3.6),
  crateStack: (b) => {
    // A crate is 0.94 high and the upper one stands at 0.95, over the joint between the lower two.
    // The small turns keep the stack from looking like one block.
    for (const [x, y, z, turn] of [
      [-0.5, 0, 0, 0.05],
      [0.52, 0, 0.04, -0.04],
      [0, 0.95, 0, 0.12],
    ] as const) {
      b.within([x, y, z], turn, () =>
        drawBox(b, 'boards', [-0.47, 0, -0.47], [0.47, 0.94, 0.47], { hidden: ['bottom'] }),
      );
    }
  },
  railing: railing(2),
  stallFence: railing(3),
  pillarMarbleLow: pillar('marble', 3.8, 0.26),
  stonePillar: (b) => {
    drawBox(b, 'marble', [-0.26, 0, -0.26], [0.26, 0.14, 0.26], { hidden: ['bottom'] });
    drawColumn(b, 'marble', [0, 0], 0.14, 2.2, 0.17, { sides: 10 });
    drawBox(b, 'marble', [-0.25, 2.2, -0.25], [0.25, 2.34, 0.25]);
  },
  stoneBench: (b) => {
    drawBox(b, 'marble', [-0.8, 0.36, -0.2], [0.8, 0.46, 0.2]);
    // Left edges again. With a width of 0.15 the legs end at -0.55 and 0.55.
    for (const x of [-0.55, 0.4]) {
      drawBox(b, 'marble', [x, 0, -0.16], [x + 0.15, 0.36, 0.16], { hidden: ['top', 'bottom'] });
    }
  },
  stoneBasin: (b) => {
    drawColumn(b, 'marble', [0, 0], 0, 0.6, 0.14, { sides: 8, footed: true });
    drawColumn(b, 'marble', [0, 0], 0.6, 0.86, 0.2, {
      sides: 12,
      topRadius: 0.42,
      capped: true,
      footed: true,
    });
    // The bowl is a closed shape, so the water is a thin disc 0.01 above its top, and its radius
    // of 0.36 leaves a rim of 0.06.
    drawColumn(b, 'glass', [0, 0], 0.86, 0.87, 0.36, { sides: 12, capped: true });
  },
  cradle: (b) => {
    for (const z of [-0.38, 0.32]) {
      drawBox(b, 'woodDark', [-0.34, 0, z], [0.34, 0.05, z + 0.06]);
      drawBox(b, 'woodDark', [-0.24, 0.05, z], [0.24, 0.14, z + 0.06], { hidden: ['bottom', 'top'] });
    }
    drawBox(b, 'woodLight', [-0.27, 0.14, -0.5], [0.27, 0.2, 0.5]);
    for (const x of [-0.3, 0.26]) drawBox(b, 'woodLight', [x, 0.14, -0.5], [x + 0.04, 0.46, 0.5]);
    drawBox(b, 'woodLight', [-0.26, 0.2, 0.46], [0.26, 0.5, 0.5]);
    drawBox(b, 'woodLight', [-0.3, 0.2, -0.5], [0.3, 0.82, -0.46]);
    // This board joins the raised head end and forms the hood over the pillow, so the head is to
    // the south.
    drawBox(b, 'woodLight', [-0.3, 0.76, -0.46], [0.3, 0.82, -0.18]);
    drawBox(b, 'clothWhite', [-0.24, 0.2, -0.44], [0.24, 0.36, -0.2], { hidden: ['bottom'] });
    drawBox(b, 'clothBlue', [-0.26, 0.2, -0.2], [0.26, 0.38, 0.46], { hidden: ['bottom'] });
  },
  /** A kettle over embers. */
  kettle: (b) => {
    drawColumn(b, 'fieldstone', [0, 0], 0, 0.14, 0.42, { sides: 8, capped: true });
    drawColumn(b, 'lava', [0, 0], 0.14, 0.17, 0.3, { sides: 8, capped: true });
    for (const [x, z] of [
      [-0.34, -0.2],
      [0.34, -0.2],
      [0, 0.38],
    ] as const)
      drawBox(b, 'iron', [x - 0.02, 0.1, z - 0.02], [x + 0.02, 1.12, z + 0.02], { hidden: ['bottom'] });
    // This bar joins the two back legs, the next one runs from it to the front leg, and the thin
    // rod hangs from the middle down to the lid at 0.66. The pot therefore hangs 0.19 above the
    // embers.
    drawBox(b, 'iron', [-0.36, 1.1, -0.22], [0.36, 1.14, -0.18]);
    drawBox(b, 'iron', [-0.02, 1.1, -0.2], [0.02, 1.14, 0.4]);
    drawBox(b, 'iron', [-0.01, 0.66, -0.01], [0.01, 1.1, 0.01]);
    drawColumn(b, 'rustyIron', [0, 0], 0.36, 0.58, 0.2, {
      sides: 10,
      topRadius: 0.13,
      capped: true,
      footed: true,
    });
    drawColumn(b, 'iron', [0, 0], 0.58, 0.66, 0.05, { sides: 6, capped: true });
    drawBox(b, 'rustyIron', [0.14, 0.46, -0.03], [0.36, 0.52, 0.03]);
  },
  /** A black bird with red eyes. */
  perch: (b) => {
    drawBox(b, 'woodDark', [-0.2, 0, -0.2], [0.2, 0.05, 0.2], { hidden: ['bottom'] });
    drawColumn(b, 'woodDark', [0, 0], 0.05, 1.25, 0.03, { sides: 6 });
    drawBox(b, 'gold', [-0.3, 1.25, -0.025], [0.3, 1.3, 0.025]);
    drawBox(b, 'darkness', [-0.08, 1.3, -0.14], [0.08, 1.52, 0.12]);
    drawBox(b, 'darkness', [-0.05, 1.34, -0.38], [0.05, 1.4, -0.14]);
    drawBox(b, 'darkness', [-0.06, 1.5, 0.02], [0.06, 1.64, 0.18]);
    drawBox(b, 'bronze', [-0.02, 1.53, 0.18], [0.02, 1.57, 0.28]);
    // Around the corners of the head, so that they are seen from the front and from the side.
    for (const x of [-0.065, 0.03]) drawBox(b, 'clothRed', [x, 1.57, 0.14], [x + 0.035, 1.605, 0.185]);
  },
  sewingBasket: (b) => {
    drawColumn(b, 'straw', [0, 0], 0, 0.28, 0.2, { sides: 10, topRadius: 0.28, capped: true, footed: true });
    // The basket is closed at 0.28. Both cloths start below that and stick out above it, so they
    // seem to lie inside.
    drawBox(b, 'clothRed', [-0.18, 0.2, -0.16], [0.12, 0.36, 0.14], { hidden: ['bottom'] });
    drawBox(b, 'clothGreen', [-0.04, 0.2, -0.1], [0.2, 0.32, 0.18], { hidden: ['bottom'] });
    drawBox(b, 'clothRed', [-0.14, 0, 0.24], [0.1, 0.03, 0.8], { hidden: ['bottom'] });
  },
  linen: (b) => {
    // The index sets the height and the value is half the width. Sheets 0.06 thick lie 0.07 apart,
    // so the edges stay visible; the fifth ends at 0.34.
    for (const [at, width] of [0.3, 0.28, 0.3, 0.29, 0.27].entries())
      drawBox(b, 'clothWhite', [-width, at * 0.07, -0.2], [width, at * 0.07 + 0.06, 0.2]);
  },
  teaTray: (b) => {
    drawBox(b, 'bronze', [-0.28, 0, -0.18], [0.28, 0.02, 0.18], { hidden: ['bottom'] });
    drawColumn(b, 'gold', [-0.1, 0], 0.02, 0.16, 0.08, { sides: 8, topRadius: 0.05, capped: true });
    drawBox(b, 'gold', [-0.03, 0.08, -0.01], [0.04, 0.11, 0.01]);
    for (const z of [-0.09, 0.09])
      drawColumn(b, 'clothWhite', [0.15, z], 0.02, 0.08, 0.03, { sides: 8, topRadius: 0.045, capped: true });
  },
  gown: (b) => {
    drawColumn(b, 'clothBlue', [0, 0], 0.05, 1, 0.42, { sides: 10, topRadius: 0.14, footed: true });
    drawColumn(b, 'clothBlue', [0, 0], 1, 1.42, 0.13, { sides: 10, topRadius: 0.2, capped: true });
    // The belt is wider than the skirt and the bodice where they meet at height 1, and so covers
    // the joint.
    drawColumn(b, 'gold', [0, 0], 0.98, 1.03, 0.15, { sides: 10 });
    drawColumn(b, 'woodDark', [0, 0], 1.42, 1.56, 0.04, { sides: 6, capped: true });
  },
  balustrade: (b) => {
    drawBox(b, 'marble', [-1, 0.88, -0.14], [1, 1, 0.14]);
    drawBox(b, 'marble', [-1, 0, -0.12], [1, 0.1, 0.12], { hidden: ['bottom'] });
    // Six balusters from x -0.84 to 0.84, since 5 * 0.336 = 1.68. They fill the space between the
    // foot and the rail exactly, so those heights belong together.
    for (let at = 0; at < 6; at++)
      drawColumn(b, 'marble', [-0.84 + at * 0.336, 0], 0.1, 0.88, 0.07, { sides: 8, topRadius: 0.05 });
  },
  boneChair: (b) => {
    drawBox(b, 'bones', [-0.27, 0.38, -0.27], [0.27, 0.46, 0.27]);
    drawBox(b, 'bones', [-0.27, 0.46, -0.27], [0.27, 1.24, -0.2], { hidden: ['bottom'] });
    for (const x of [-0.23, 0.23]) {
      for (const z of [-0.23, 0.23]) drawColumn(b, 'clothWhite', [x, z], 0, 0.38, 0.035, { sides: 6 });
      drawColumn(b, 'clothWhite', [x, -0.23], 1.24, 1.42, 0.06, { sides: 6, topRadius: 0.03, capped: true });
      drawBox(b, 'clothWhite', [x - 0.03, 0.66, -0.2], [x + 0.03, 0.71, 0.26]);
    }
  },
  /** A door that is barred from outside. Nothing opens it. */
  barredDoor: (b) => {
    b.picture('doorIron', [
      [0.75, 0, 0.05],
      [-0.75, 0, 0.05],
      [-0.75, 2.5, 0.05],
      [0.75, 2.5, 0.05],
    ]);
    for (const x of [-0.9, 0.75])
      drawBox(b, 'ashlar', [x, 0, 0], [x + 0.15, 2.65, 0.12], { hidden: ['south'] });
    drawBox(b, 'ashlar', [-0.9, 2.5, 0], [0.9, 2.7, 0.12], { hidden: ['south'] });
    // The bars reach past the jambs on both sides and stand out in front of them, which shows that
    // the door is held from this side.
    for (const y of [0.7, 1.5]) drawBox(b, 'beam', [-0.95, y, 0.08], [0.95, y + 0.16, 0.2]);
  },
  statuePlinth: (b) => {
    drawBox(b, 'marble', [-0.4, 0, -0.4], [0.4, 0.12, 0.4], { hidden: ['bottom'] });
    drawBox(b, 'marble', [-0.32, 0.12, -0.32], [0.32, 0.72, 0.32], { hidden: ['bottom', 'top'] });
    // The top is at 0.82, so a statue has to be placed at that height.
    drawBox(b, 'marble', [-0.38, 0.72, -0.38], [0.38, 0.82, 0.38]);
  },
} as const satisfies Record<string, Draw>;
/**
 * Because the table is checked with satisfies and not given a wider type, its exact keys survive
 * here, and a misspelt piece in an interior fails to compile.
 */
export type Furniture = keyof typeof FURNITURE;

/** Furniture that players can buy has fixed model numbers, because saves refer to them. */
export function addFurnitureModels(store: ModelStore): void {
  // The wider type allows a lookup by a key from FURNISHINGS, which need not be one of the keys
  // above. That is why the result is checked before use.
  const drawn: Readonly<Record<string, Draw>> = FURNITURE;
  for (const { key, model } of FURNISHINGS) {
    // Entries without a model number are passed over before the lookup, so they need no drawing.
    if (model === null) continue;
    const draw = drawn[key];
    // A piece for sale without a drawing stops the build here, with its key in the message,
    // instead of leaving a number that has no model.
    if (!draw) throw new Error(`[province] no drawing for furniture "${key}"`);
    store.named(`furniture ${key}`, draw, model);
  }
}

/** Seats on a piece: x and z from its centre, and the height in centimetres. */
export const SEATS: Partial<
  Record<Furniture, { readonly top: number; readonly places: readonly (readonly [x: number, z: number])[] }>
> = {
  stool: { top: 46, places: [[0, 0]] },
  chair: { top: 46, places: [[0, 0]] },
  armchair: { top: 46, places: [[0, 0.05]] },
  bench: {
    top: 45,
    places: [
      [-0.5, 0],
      [0.5, 0],
    ],
  },
  pew: {
    top: 47,
    places: [
      [-0.85, 0.18],
      [0, 0.18],
      [0.85, 0.18],
    ],
  },
};
