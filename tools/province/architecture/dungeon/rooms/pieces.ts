/**
 * Furniture for small rooms in dungeons. A piece for a wall has its origin on the floor in the middle of its back and
 * faces north. A piece for the middle of a room has its origin in its own centre.
 */

import type { Vec3 } from '../../../../../src/core/units';
import type { Surface } from '../../../catalogue';
import type { Furniture } from '../../interiors/furniture';
import type { InteriorBuilder } from '../../interiors/interiorBuilder';
import type { MeshBuilder } from '../../kit/mesh';
import { drawBox, drawColumn, drawCone } from '../../kit/shapes';
import type { Decor, Lamp } from '../../stage';

/**
 * Nothing here measures what `put` draws, so a change to the geometry needs a matching change to
 * `size`. Units are metres. The lid of the sarcophagus, for instance, runs from -0.64 to 0.64 and
 * from -1.2 to 1.2, which fits its size of 1.3 by 2.4.
 */
export interface Piece {
  readonly size: readonly [width: number, depth: number];
  /** Draws it around the origin. */
  readonly put: (d: InteriorBuilder) => void;
}

/**
 * Positions count from the origin of the piece, with y as the height of the surface that the thing
 * stands on.
 */
type On = readonly (readonly [thing: Decor, x: number, y: number, z: number])[];

const lay = (d: InteriorBuilder, on: On): void => {
  for (const [thing, x, y, z] of on) d.stage.flat('decor', thing, [x, y, z]);
};

/**
 * The furniture is placed without a turn, so its model has to follow the rule for origins by
 * itself. This fits pieces with a single furniture model and perhaps some flats; others write
 * their own `put`.
 */
const bought = (name: Furniture, size: Piece['size'], on: On = []): Piece => ({
  size,
  put: (d) => {
    d.piece(name, [0, 0, 0]);
    lay(d, on);
  },
});

/**
 * `draw` receives just the mesh and the trim, so flats and a lamp can't be part of it and come
 * through `more`.
 */
const made = (
  name: string,
  size: Piece['size'],
  draw: (b: MeshBuilder, trim: Surface) => void,
  more: { readonly on?: On; readonly lamp?: readonly [Lamp, Vec3] } = {},
): Piece => ({
  size,
  put: (d) => {
    const { trim } = d.look;
    // The trim belongs to the model's name because the drawing depends on it: a slab with 'ashlar'
    // legs must not be taken for one with 'beam' legs. For the same reason no two pieces may share
    // a name.
    d.stage.model(
      d.store.named(`${name} ${trim}`, (b) => draw(b, trim)),
      [0, 0, 0],
    );
    lay(d, more.on ?? []);
    if (more.lamp) d.stage.lamp(...more.lamp);
  },
});

/** A body wrapped in linen, lying along x. */
function shrouded(b: MeshBuilder, y: number, z: number): void {
  // `y` is the surface under the body and `z` its middle line. A gap of 4 cm, from 0.5 to 0.54,
  // sets the narrower head off from the body.
  drawBox(b, 'clothWhite', [-0.8, y, z - 0.2], [0.5, y + 0.22, z + 0.2], { hidden: ['bottom'] });
  drawBox(b, 'clothWhite', [0.54, y, z - 0.13], [0.82, y + 0.2, z + 0.13], { hidden: ['bottom'] });
}

/**
 * Corners of the outline, in order around it. `grating` uses only their x and y and sets its own
 * z.
 */
const BARS: readonly Vec3[] = [
  [-1, 0, 0],
  [1, 0, 0],
  [1, 2.4, 0],
  [-1, 2.4, 0],
];

/** A two-sided grating, 2 m wide. */
function grating(b: MeshBuilder, at: Vec3, yaw: number): void {
  // Half a turn carries z = -0.002 to 0.002, so the two pictures lie 4 mm apart and not in the
  // same plane.
  for (const turn of [yaw, yaw + Math.PI]) {
    b.within(at, turn, () =>
      b.picture('portcullis', BARS.map(([x, y]): Vec3 => [x, y, -0.002]) as [Vec3, Vec3, Vec3, Vec3]),
    );
  }
}

/**
 * In pieces for a wall, z grows from the wall at 0 into the room, and 'south' is the side towards
 * the wall. Pieces for the middle of a room extend to both sides of 0.
 */
export const PIECES = {
  books: bought('bookshelf', [1.65, 0.5]),
  potions: bought('shelfPotions', [1.65, 0.5]),
  goods: bought('shelfGoods', [1.65, 0.5]),
  arms: bought('shelfArms', [1.65, 0.5]),
  cloth: bought('shelfCloth', [1.65, 0.5]),
  wine: bought('wineRack', [1.65, 0.5]),
  bed: bought('bedPoor', [1.05, 2.15]),
  fineBed: bought('bedRich', [1.8, 2.2]),
  crates: bought('crateStack', [2.1, 1.1]),
  smithy: bought('forge', [1.9, 1.2]),
  altar: bought('altar', [2.5, 1.4], [['altarCandles', 0, 1.07, 0.6]]),
  desk: bought('desk', [1.8, 0.85], [['openBook', 0.2, 0.8, 0.4]]),
  hearth: {
    size: [2.4, 0.9],
    put: (d) => {
      d.piece('fireplace', [0, 0, 0]);
      d.stage.lamp('fireplace', [0, 0.1, 0.36]);
    },
  },
  pews: {
    size: [2.7, 2.2],
    put: (d) => {
      // Half a turn makes both rows face -z, one behind the other.
      d.piece('pew', [0, 0, -0.9], Math.PI);
      d.piece('pew', [0, 0, 0.8], Math.PI);
    },
  },
  messTable: {
    size: [2.5, 2.3],
    put: (d) => {
      d.piece('tableLong', [0, 0, 0]);
      // Side -1 puts a bench at z = -0.9 with yaw 0, side 1 puts one at 0.9 with half a turn, so
      // both face the table between them.
      for (const side of [-1, 1]) d.piece('bench', [0, 0, side * 0.9], side < 0 ? 0 : Math.PI);
      lay(d, [
        ['plateOfFood', 0.6, 0.76, 0],
        ['jug', -0.3, 0.76, 0.1],
      ]);
    },
  },
  gamingTable: {
    size: [2, 2],
    put: (d) => {
      d.piece('tableSquare', [0, 0, 0]);
      d.piece('stool', [-0.85, 0, 0], Math.PI / 2);
      d.piece('stool', [0.85, 0, 0], -Math.PI / 2);
      d.piece('cardsOnTable', [0, 0.76, 0]);
    },
  },
  readingTable: {
    size: [2.5, 1.8],
    put: (d) => {
      d.piece('tableLong', [0, 0, 0]);
      // The chair shares x = 0.4 with the open book, so that the reader sits in front of it.
      d.piece('chair', [0.4, 0, -0.75], 0);
      lay(d, [
        ['openBook', 0.4, 0.76, 0],
        ['scrolls', -0.7, 0.76, 0.1],
      ]);
      d.stage.lamp('candle', [0, 0.76, 0.2]);
    },
  },
  workTable: bought(
    'tableLong',
    [2.5, 1],
    [
      ['bottles', -0.6, 0.76, 0],
      ['skull', 0.7, 0.76, 0],
    ],
  ),
  /** Three shelves for the dead. */
  burialShelves: made('burial shelves', [2.3, 0.85], (b, trim) => {
    // `x` is the left edge of an upright 0.12 thick. The inner faces are therefore at -1 and 1,
    // exactly where the shelves end, which is why the shelves can leave out their east and west
    // sides.
    for (const x of [-1.12, 1]) drawBox(b, trim, [x, 0, 0], [x + 0.12, 2.5, 0.8], { hidden: ['bottom'] });
    // `y` is the top of a shelf, so the same value serves as the surface for the body. Between two
    // shelves 0.65 m stay free: 0.75 less the thickness of 0.1.
    for (const y of [0.3, 1.05, 1.8]) {
      drawBox(b, trim, [-1, y - 0.1, 0], [1, y, 0.78], { hidden: ['east', 'west'] });
      shrouded(b, y, 0.4);
    }
    drawBox(b, trim, [-1.18, 2.5, 0], [1.18, 2.64, 0.86]);
  }),
  sarcophagus: made('small sarcophagus', [1.3, 2.4], (b, trim) => {
    drawBox(b, trim, [-0.55, 0, -1.1], [0.55, 0.7, 1.1], { hidden: ['bottom'] });
    // The lid overhangs the chest by 9 cm at the sides and 10 cm at the ends. Its underside can be
    // seen there and is drawn.
    drawBox(b, 'marble', [-0.64, 0.7, -1.2], [0.64, 0.86, 1.2]);
  }),
  coffins: made('stacked coffins', [2.2, 0.9], (b) => {
    // Height and turn of each coffin. With its lid a coffin is 0.44 high, so steps of 0.45 keep 1
    // cm between them. The turns are about three degrees, small enough that the lid's corners stay
    // in front of the wall: at 0.06 they come to about z = 0.03.
    for (const [y, turn] of [
      [0, 0],
      [0.45, 0.06],
      [0.9, -0.05],
    ] as const)
      b.within([0, y, 0.45], turn, () => {
        drawBox(b, 'woodLight', [-1, 0, -0.33], [1, 0.38, 0.33], { hidden: ['bottom'] });
        drawBox(b, 'woodDark', [-1.04, 0.38, -0.36], [1.04, 0.44, 0.36]);
      });
  }),
  /** A table for preparing the dead. */
  slab: made(
    'slab',
    [2.1, 1],
    (b, trim) => {
      for (const x of [-0.75, 0.55])
        drawBox(b, trim, [x, 0, -0.3], [x + 0.2, 0.8, 0.3], { hidden: ['bottom'] });
      drawBox(b, 'marble', [-1, 0.8, -0.45], [1, 0.92, 0.45]);
      shrouded(b, 0.92, 0);
    },
    { on: [['urn', 0.2, 0, 0.75]] },
  ),
  skullWall: made('wall of bones', [2, 0.6], (b, trim) => {
    drawBox(b, 'bones', [-0.95, 0, 0], [0.95, 1.9, 0.5], { hidden: ['bottom', 'south'] });
    drawBox(b, trim, [-1, 1.9, 0], [1, 2.05, 0.58]);
  }),
  openGrave: made('open grave', [1.4, 2.3], (b) => {
    drawBox(b, 'packedEarth', [-0.65, 0, -1.1], [0.65, 0.22, 1.1], { hidden: ['bottom'] });
    // No hole is cut. A dark plate 5 mm thick on top of the earth gives the look of one.
    drawBox(b, 'darkness', [-0.36, 0.22, -0.85], [0.36, 0.225, 0.85], { hidden: ['bottom'] });
    drawBox(b, 'fieldstone', [-0.35, 0.2, 0.95], [0.35, 1.1, 1.08], { hidden: ['bottom'] });
  }),
  cage: made(
    'cage',
    [2.1, 1.9],
    (b) => {
      grating(b, [0, 0, 1.8], 0);
      // The gratings have a fixed width of 2 m, so those at the sides run from z = -0.15 to 1.85,
      // a little past the front one at 1.8. There is none at the back, where the wall closes the
      // cage.
      for (const x of [-1, 1]) grating(b, [x, 0, 0.85], Math.PI / 2);
      drawBox(b, 'rustyIron', [-1.04, 2.3, 0], [1.04, 2.42, 1.84]);
    },
    {
      on: [
        ['skeletonChained', 0.3, 0, 0.4],
        ['bucket', -0.6, 0, 0.6],
      ],
    },
  ),
  rack: made('rack', [2.4, 1.1], (b) => {
    drawBox(b, 'woodDark', [-1, 0.6, -0.4], [1, 0.7, 0.4]);
    for (const x of [-1.1, 1]) {
      drawBox(b, 'beam', [x, 0, -0.5], [x + 0.12, 0.95, 0.5], { hidden: ['bottom'] });
      // The rope is 2 cm wider than the beam on either side, so it shows as if wound around it.
      drawBox(b, 'rope', [x - 0.02, 0.75, -0.34], [x + 0.14, 0.87, 0.34]);
    }
    drawBox(b, 'rustyIron', [-0.9, 0.7, -0.25], [-0.7, 0.78, 0.25]);
  }),
  stocks: made('stocks', [1.7, 0.7], (b) => {
    for (const x of [-0.8, 0.66]) drawBox(b, 'beam', [x, 0, 0.25], [x + 0.14, 1.5, 0.39]);
    drawBox(b, 'woodDark', [-0.7, 0.95, 0.27], [0.7, 1.35, 0.37]);
    // Holes are dark plates that start 1 mm in front of the board, whose face is at 0.37. In the
    // same plane the two surfaces would flicker.
    for (const x of [-0.4, 0, 0.4])
      drawBox(b, 'darkness', [x - 0.07, 1.08, 0.371], [x + 0.07, 1.2, 0.375], { hidden: ['south'] });
  }),
  vats: made('vats', [2.3, 1.2], (b) => {
    for (const x of [-0.58, 0.58]) {
      drawColumn(b, 'woodDark', [x, 0.6], 0, 1.5, 0.54, { sides: 12, topRadius: 0.5, capped: true });
      // Hoops have a radius of 0.55 against 0.54 at the foot of the vat, and the same 12 sides so
      // that their corners line up. The projecting rim is visible from above and below, hence both
      // ends are closed.
      for (const y of [0.25, 1.15])
        drawColumn(b, 'iron', [x, 0.6], y, y + 0.08, 0.55, { sides: 12, capped: true, footed: true });
    }
  }),
  /** A bed of pelts. */
  pelts: made('pelts', [1.5, 2.1], (b) => {
    drawBox(b, 'straw', [-0.7, 0, 0.05], [0.7, 0.16, 2], { hidden: ['bottom'] });
    drawBox(b, 'leather', [-0.6, 0.16, 0.4], [0.62, 0.24, 1.9], { hidden: ['bottom'] });
    drawBox(b, 'leather', [-0.4, 0.16, 0.1], [0.4, 0.34, 0.4], { hidden: ['bottom'] });
  }),
  trophies: made('trophies', [2.2, 0.4], (b) => {
    drawBox(b, 'woodDark', [-1.05, 1.5, 0], [1.05, 1.62, 0.3]);
    for (const x of [-0.75, 0, 0.75]) {
      drawBox(b, 'bones', [x - 0.16, 1.62, 0.02], [x + 0.16, 1.94, 0.28], { hidden: ['bottom'] });
      for (const side of [-1, 1]) drawCone(b, 'bones', [x + side * 0.24, 0.14], 1.84, 2.3, 0.06, 5);
    }
    drawBox(b, 'clothRed', [-0.9, 0.4, 0], [0.9, 1.5, 0.03], { hidden: ['south'] });
  }),
  spit: made(
    'spit over a fire',
    [1.8, 1.8],
    (b) => {
      for (const x of [-0.8, 0.8]) drawBox(b, 'beam', [x - 0.06, 0, -0.06], [x + 0.06, 1.2, 0.06]);
      drawBox(b, 'iron', [-0.95, 1.12, -0.025], [0.95, 1.17, 0.025]);
      drawColumn(b, 'leather', [0, 0], 0.98, 1.3, 0.2, { sides: 7, capped: true, footed: true });
    },
    { lamp: ['campfire', [0, 0, 0]] },
  ),
  well: made('round well', [1.7, 1.7], (b, trim) => {
    drawColumn(b, trim, [0, 0], 0, 0.75, 0.8, { sides: 12, capped: true });
    // The well is a solid column; this dark disc on its top stands for the opening. The rope below
    // starts at 0.72, under the disc's surface at 0.76, so that it seems to go down into the
    // shaft.
    drawColumn(b, 'darkness', [0, 0], 0.75, 0.76, 0.62, { sides: 12, capped: true });
    for (const x of [-0.8, 0.72]) drawBox(b, 'beam', [x, 0.7, -0.05], [x + 0.08, 2, 0.05]);
    drawBox(b, 'woodDark', [-0.9, 1.95, -0.07], [0.9, 2.08, 0.07]);
    drawBox(b, 'rope', [-0.02, 0.72, -0.02], [0.02, 1.95, 0.02]);
  }),
  idol: made(
    'idol',
    [1.2, 1.1],
    (b, trim) => {
      drawBox(b, trim, [-0.55, 0, 0], [0.55, 0.5, 1], { hidden: ['bottom'] });
      drawColumn(b, 'bronze', [0, 0.5], 0.5, 1.3, 0.34, { sides: 8, topRadius: 0.22, capped: true });
      drawColumn(b, 'bronze', [0, 0.5], 1.3, 1.72, 0.2, { sides: 8, topRadius: 0.16, capped: true });
      // The cones start at 1.6, below the top of the head at 1.72, so that they grow out of it.
      for (const side of [-1, 1]) drawCone(b, 'gold', [side * 0.2, 0.5], 1.6, 2.1, 0.07, 5);
    },
    {
      on: [
        ['altarCandles', -0.35, 0.5, 0.85],
        ['altarCandles', 0.35, 0.5, 0.85],
      ],
    },
  ),
  parlour: {
    size: [3, 2.4],
    put: (d) => {
      d.piece('rugRed', [0, 0, 0]);
      d.piece('armchair', [-0.9, 0, 0], Math.PI / 2);
      d.piece('armchair', [0.9, 0, 0], -Math.PI / 2);
      d.piece('tableSmall', [0, 0, 0], Math.PI / 2);
      lay(d, [['goblet', 0, 0.76, 0]]);
    },
  },
  brew: made(
    'brewing cauldron',
    [1.7, 1.7],
    (b) => {
      // The cauldron hangs 0.35 m above the floor to leave room for the campfire, so its underside
      // is drawn too.
      drawColumn(b, 'iron', [0, 0], 0.35, 1.05, 0.45, {
        sides: 10,
        topRadius: 0.62,
        capped: true,
        footed: true,
      });
      drawColumn(b, 'slime', [0, 0], 1.05, 1.06, 0.5, { sides: 10, capped: true });
      // Steps of 2.1 radians are about a third of a circle. The legs reach up to 0.5 and thus
      // overlap the lower part of the cauldron.
      for (const angle of [0, 2.1, 4.2])
        b.within([0, 0, 0], angle, () => drawBox(b, 'iron', [-0.05, 0, 0.4], [0.05, 0.5, 0.5]));
    },
    { lamp: ['campfire', [0, 0, 0.1]] },
  ),
  still: made(
    'still',
    [1.6, 1.1],
    (b) => {
      drawColumn(b, 'bronze', [-0.35, 0.5], 0, 1, 0.4, { sides: 10, topRadius: 0.3, capped: true });
      drawColumn(b, 'bronze', [-0.35, 0.5], 1, 1.5, 0.3, { sides: 10, topRadius: 0.06, capped: true });
      // The pipe leaves the tip of the bronze cap at 1.5 and ends above the glass, whose top at
      // 1.42 is the pipe's underside.
      drawBox(b, 'bronze', [-0.35, 1.42, 0.46], [0.55, 1.5, 0.54]);
      drawColumn(b, 'glass', [0.5, 0.5], 0.5, 1.42, 0.2, { sides: 8, capped: true });
      drawBox(b, 'woodDark', [0.2, 0, 0.2], [0.8, 0.5, 0.8], { hidden: ['bottom'] });
    },
    { lamp: ['magicOrb', [0.5, 0.55, 0.9]] },
  ),
} as const satisfies Record<string, Piece>;

/**
 * `satisfies` checks the entries but keeps their keys, so this is a union of the exact names and a
 * misspelt piece fails to compile.
 */
export type PieceName = keyof typeof PIECES;
