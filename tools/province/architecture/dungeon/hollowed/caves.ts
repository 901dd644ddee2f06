/** Plans of blocks for caves, nests and mines. */

import type { Vec3 } from '../../../../../src/core/units';
import { type Bore, Cave } from '../../kit/cave';
import { drawWall } from '../../kit/panel';
import type { WallSide } from '../../kit/rooms';
import { drawBox, drawColumn } from '../../kit/shapes';
import { type DungeonBuilder, daylightDoor, MIDDLE, SIDE, type Spot, WAY } from '../dungeonBuilder';
import { standLandmark } from '../rooms/landmarks';

/** At each open side, a built passage leads this far into the block before the cave begins. */
const EDGE = 2.4;

/**
 * The same width and centre as the gap in the rock wall, so the room behind the door lines up with
 * it.
 */
const GATE_X = [MIDDLE - WAY.width / 2, MIDDLE + WAY.width / 2] as const;

/**
 * The floor height counts as 0 if left out, which is also the level of the mouths.
 */
export type Point = readonly [x: number, z: number, floor?: number];

/**
 * Both ends are the same spot, so the bore has no length and becomes a round room with a level
 * floor.
 */
export function chamber(x: number, z: number, radius: number, floor = 0, height = 5): Bore {
  return { from: [x, z], to: [x, z], radius: [radius, radius], floor: [floor, floor], height };
}

/** A tunnel through several points. */
export function tunnel(points: readonly Point[], radius = 2.2, height = 3.4): Bore[] {
  // Because the first point is sliced off, points[index] is the one before `to`. So n points give
  // n - 1 bores, and a single point gives none. Neighbouring bores share a point and its floor
  // height, which keeps the floor free of steps: [28, 31] to [36, 38, 0.6] climbs evenly from 0 to
  // 0.6.
  return points.slice(1).map((to, index) => {
    const from = points[index]!;
    return {
      from: [from[0], from[1]],
      to: [to[0], to[1]],
      radius: [radius, radius],
      floor: [from[2] ?? 0, to[2] ?? 0],
      height,
    };
  });
}

/** The wide end of a tunnel at one side of the block. */
function mouth(side: WallSide): Bore {
  // Each pair runs from the edge of the block inwards. A block's own tunnels should begin within
  // these 7 metres and at floor 0, or they won't join the mouth.
  const inner: Record<WallSide, readonly [Spot, Spot]> = {
    south: [
      [MIDDLE, 0],
      [MIDDLE, 7],
    ],
    north: [
      [MIDDLE, SIDE],
      [MIDDLE, SIDE - 7],
    ],
    west: [
      [0, MIDDLE],
      [7, MIDDLE],
    ],
    east: [
      [SIDE, MIDDLE],
      [SIDE - 7, MIDDLE],
    ],
  };
  const [from, to] = inner[side];
  // Narrows from 3.6 at the edge to 2.5 inside, close to the 2.2 that tunnels have by default.
  return { from, to, radius: [3.6, 2.5], floor: [0, 0], height: 3.9 };
}

/**
 * The mouths are added here, so callers pass just the bores inside the block. Walls, passages and
 * openings are made for the listed sides alone, and the returned cave then answers floorAt for
 * whatever is placed in it.
 */
export function hollow(
  d: DungeonBuilder,
  seed: number,
  sides: readonly WallSide[],
  bores: readonly Bore[],
  door?: 'south',
): Cave {
  const { wall, floor, ceiling } = d.theme.look;
  // The field leaves out a strip of EDGE along each side, which is where the built passages stand.
  const cave = new Cave({
    bores: [...sides.map(mouth), ...bores],
    wall,
    ground: floor,
    roof: ceiling,
    field: [EDGE, SIDE - EDGE],
    seed,
  });
  const model = d.store.named(`cave ${d.name}`, (b) => {
    cave.draw(b);
    // A wall of rock closes the opening around the built passage.
    const turns: Record<WallSide, number> = {
      south: 0,
      west: Math.PI / 2,
      north: Math.PI,
      east: -Math.PI / 2,
    };
    // The origin moves to the block's centre and turns with the side, so one description of the
    // southern wall serves all four. The wall starts at -2, so an opening 2 above its base begins
    // at floor level 0. It is 12 wide, and 6 - WAY.width / 2 from its end centres the gap.
    for (const side of sides) {
      b.within([MIDDLE, 0, MIDDLE], turns[side], () => {
        drawWall(b, wall, [6, EDGE - MIDDLE], [-6, EDGE - MIDDLE], -2, 6, [
          { left: 6 - WAY.width / 2, bottom: 2, ...WAY },
        ]);
      });
    }
  });
  d.stage.model(model, [0, 0, 0]);
  for (const side of sides) {
    // The door's room has its x range fixed by GATE_X and lies at the low end of z, which is why a
    // door can only be in the south.
    const passage =
      door === side ? d.room(GATE_X, [0.3, EDGE], { height: WAY.height }) : d.addPassage(side, EDGE);
    // The passage opens into the cave through the wall opposite its outer side: a southern passage
    // through its north wall.
    const inwards = ({ north: 'south', south: 'north', east: 'west', west: 'east' } as const)[side];
    d.hollow.opening(passage, inwards, { at: MIDDLE, above: 0, ...WAY });
    // The exit is a crack with daylight behind it.
    if (door === side) daylightDoor(d, passage, side, MIDDLE, { width: 1.8, height: 2.4 });
  }
  return cave;
}

/** Adds a mine's wooden props, and lava at the deepest points. */
export function dress(
  d: DungeonBuilder,
  cave: Cave,
  props: readonly (readonly [x: number, z: number, yaw: number])[],
): void {
  // Other themes return at once, so blocks can call this without checking the theme.
  if (d.theme.heart !== 'digging') return;
  // The posts reach 0.4 below the ground so that they don't hover where it dips. Their ends are
  // hidden, being buried below and covered by the crossbeam above. Between them 2.26 stays free.
  const prop = d.store.named('pit prop', (b) => {
    for (const x of [-1.25, 1.25])
      drawBox(b, 'beam', [x - 0.12, -0.4, -0.12], [x + 0.12, 2.5, 0.12], { hidden: ['bottom', 'top'] });
    drawBox(b, 'beam', [-1.7, 2.5, -0.14], [1.7, 2.78, 0.14]);
  });
  // A piece of track 4 long, centred on its origin and running along z at yaw 0. The rails start
  // at 0.03, slightly sunk into the sleepers, whose tops are at 0.05.
  const rails = d.store.named('mine rails', (b) => {
    for (const x of [-0.4, 0.35])
      drawBox(b, 'rustyIron', [x, 0.03, -2], [x + 0.05, 0.1, 2], { hidden: ['bottom'] });
    // Gives six sleepers, at -1.8, -1.1, -0.4, 0.3, 1.0 and 1.7; the last ends at 1.86, still
    // under the rails.
    for (let z = -1.8; z < 2; z += 0.7)
      drawBox(b, 'woodDark', [-0.6, -0.05, z], [0.6, 0.05, z + 0.16], { hidden: ['bottom'] });
  });
  // The height is taken at the middle of the piece alone and nothing is tilted, so props belong on
  // fairly level ground.
  for (const [x, z, yaw] of props) {
    const y = cave.floorAt(x, z);
    d.stage.model(prop, [x, y, z], yaw);
    d.stage.model(rails, [x, y, z], yaw);
  }
}

/** A pool of lava that hurts the player. False if this is no volcanic cave. */
export function lavaPool(d: DungeonBuilder, cave: Cave, x: number, z: number, radius: number): boolean {
  // Returning before anything is built lets blocks list their pools for all themes, and tells
  // burrow whether there is a pool to pass on.
  if (d.theme.heart !== 'lava') return false;
  // The radius is part of the name because the shape depends on it; pools of different sizes must
  // not share one model.
  const pool = d.store.named(`lava pool ${radius}`, (b) => {
    const corners = Array.from({ length: 10 }, (_, i): Vec3 => {
      const angle = (i / 10) * 2 * Math.PI;
      return [Math.cos(angle) * radius, 0.06, Math.sin(angle) * radius];
    });
    // The lava is a flat face of ten corners at 0.06. The crust has ten sides too and ends at the
    // same height and radius, so it meets the rim.
    b.face('lava', corners);
    // A crust, down to the ground where it slopes.
    drawColumn(b, 'scorchedRock', [0, 0], -0.5, 0.06, radius + 0.3, { sides: 10, topRadius: radius });
  });
  // The harm is bound to the pool's model by passing the action along with it, and is triggered by
  // stepping on it.
  const burnt = d.stage.action({ kind: 'harm', trigger: 'step', value: 12 });
  // Raised by 0.05, the surface lies 0.11 above the ground at the pool's centre. The crust reaches
  // 0.45 below that ground, which covers the gap on a slope.
  d.stage.model(pool, [x, cave.floorAt(x, z) + 0.05, z], 0, burnt);
  d.stage.lamp('lavaGlow', [x, cave.floorAt(x, z) + 0.1, z]);
  return true;
}

export function hollowedStart(d: DungeonBuilder): void {
  // Chambers are placed over the points where tunnels bend or end, so that the bores overlap and
  // form one connected space. The side chamber's floor of 0.8 is close to the 0.6 at the end of
  // its ramp.
  const cave = hollow(
    d,
    11,
    ['south', 'north', 'east', 'west'],
    [
      chamber(MIDDLE, 12, 6, 0, 5),
      ...tunnel([
        [MIDDLE, 12],
        [23, 22],
        [MIDDLE, 30],
        [MIDDLE, 45],
      ]),
      chamber(MIDDLE, 28, 5.5, 0, 4.6),
      ...tunnel([
        [23, 28],
        [7, MIDDLE],
      ]),
      ...tunnel([
        [28, 28],
        [44, MIDDLE],
      ]),
      ...tunnel(
        [
          [28, 31],
          [36, 38, 0.6],
        ],
        1.9,
      ),
      chamber(38, 39, 4.6, 0.8, 4.4),
    ],
    'south',
  );
  d.stage.marker('start', [MIDDLE, cave.floorAt(MIDDLE, 8.4), 8.4], 0);
  standLandmark(d, cave, [MIDDLE, 29.6]);
  d.light(cave, 22, 14);
  d.light(cave, 29, 29);
  d.light(cave, 40, 41);
  d.scatter(cave, [
    [29, 13.4],
    [21.6, 9.4],
    [22, 30.6],
    [36, 41.6],
    [41, 37],
  ]);
  dress(d, cave, [
    [24, 18, 0.3],
    [MIDDLE, 37, 0],
    [15, 26.8, Math.PI / 2],
    [37, 26.6, Math.PI / 2],
  ]);
  // Pools have to fit between the walls: the third is 3.16 from the middle of its chamber, and
  // with its radius of 1.4 it reaches 4.56 of the 4.6 there.
  lavaPool(d, cave, 30.2, 12, 1.3);
  lavaPool(d, cave, 21.4, 26.2, 1.2);
  lavaPool(d, cave, 38.6, 35.9, 1.4);
  d.treasure(cave, 41, 40, 'sackLoot');
  d.foes(cave, [
    [27, 27],
    [38, 40.4],
    [12, 26],
  ]);
  d.quests(
    cave,
    [
      [23, 29.4],
      [39.6, 38],
      [28.4, 11],
    ],
    [[36.4, 39.6]],
  );
}

export function hollowedHalls(d: DungeonBuilder): void {
  // Used for the chamber and its ramp alike, so both sink together. The ramp's middle point lies
  // at 0.6 of the depth: -1.56 with water and -1.08 without.
  const deep = d.theme.water ? -2.6 : -1.8;
  // The tunnel from each side bends on its way to the great chamber in the middle. The three side
  // chambers hang on branches that start at floor 0, and each ramp ends at the floor height of its
  // chamber.
  const cave = hollow(
    d,
    23,
    ['south', 'north', 'east', 'west'],
    [
      chamber(MIDDLE, MIDDLE, 8.5, 0, 6.5),
      ...tunnel([
        [MIDDLE, 6],
        [28, 14],
        [MIDDLE, 20],
      ]),
      ...tunnel([
        [MIDDLE, 30],
        [23, 38],
        [MIDDLE, 46],
      ]),
      ...tunnel([
        [6, MIDDLE],
        [13, 28],
        [20, MIDDLE],
      ]),
      ...tunnel([
        [31, MIDDLE],
        [38, 23],
        [46, MIDDLE],
      ]),
      // A deep chamber, flooded if the theme has water, and a high ledge.
      chamber(12, 12, 6, deep, 6),
      ...tunnel([
        [22, 22],
        [16, 16, deep * 0.6],
        [12, 12, deep],
      ]),
      chamber(39, 39, 6, 2, 4.6),
      ...tunnel([
        [30, 30],
        [35, 34, 0.9],
        [39, 39, 2],
      ]),
      chamber(39, 12, 4.8, 0, 4),
      ...tunnel([
        [28, 14],
        [39, 12],
      ]),
    ],
  );
  d.light(cave, 20.4, 29.6);
  d.light(cave, 31, 21.6);
  d.light(cave, 41, 41);
  d.light(cave, 40.6, 13.4);
  d.light(cave, 9, 14.4);
  d.scatter(cave, [
    [19.6, 24],
    [31.8, 28],
    [36, 41.4],
    [42, 37],
    [41.6, 10.4],
    [14.4, 9],
    [9, 10],
    [27.6, 32.4],
  ]);
  dress(d, cave, [
    [27.6, 12, 0.3],
    [23.4, 38, 0],
    [12, 27.6, Math.PI / 2],
    [37, 23.3, Math.PI / 2],
    [34, 13, Math.PI / 2],
  ]);
  // Lies in the middle of the deep chamber. With 3.2 of a radius of 6, it leaves a ring about 2.8
  // wide to walk round it.
  lavaPool(d, cave, 12, 12, 3.2);
  lavaPool(d, cave, 26.6, 27.4, 2.2);
  d.treasure(cave, 42, 40.6);
  d.treasure(cave, 41.4, 12, 'bonesLoot');
  // The last spot is on the ramp to the deep chamber, so the way down is guarded.
  d.foes(cave, [
    [22, 28],
    [30, 23],
    [38, 38],
    [39, 11],
    [17, 17],
  ]);
  d.quests(
    cave,
    [
      [21.6, 21.6],
      [29.6, 30.4],
      [40.4, 38],
      [37.4, 13.4],
      [23.4, 36],
    ],
    [
      [36.8, 39.4],
      [40, 10],
    ],
  );
}

/** The boss's lair. */
export function hollowedDeeps(d: DungeonBuilder): void {
  // The second chamber overlaps the great one and gives the lair an uneven outline. The ramp to
  // the raised chamber branches off at [22, 13], a bend of the southern tunnel, so both have floor
  // 0 there.
  const cave = hollow(
    d,
    37,
    ['south', 'north', 'east', 'west'],
    [
      chamber(MIDDLE, 30, 11, 0, 9),
      chamber(19, 24, 5, 0, 6),
      ...tunnel([
        [MIDDLE, 6],
        [22, 13],
        [MIDDLE, 22],
      ]),
      ...tunnel([
        [MIDDLE, 40],
        [MIDDLE, 46],
      ]),
      ...tunnel([
        [6, MIDDLE],
        [16, MIDDLE],
      ]),
      ...tunnel([
        [36, 27],
        [46, MIDDLE],
      ]),
      chamber(40, 10, 5, 1.4, 4.4),
      ...tunnel([
        [22, 13],
        [32, 9, 0.8],
        [40, 10, 1.4],
      ]),
      chamber(9, 40, 5, -1.4, 4.6),
      ...tunnel([
        [19, 36],
        [13, 39, -0.8],
        [9, 40, -1.4],
      ]),
    ],
  );
  // The first four stand around the great chamber; the last two light the raised and the sunken
  // side chamber.
  for (const [x, z] of [
    [17.6, 33],
    [33.6, 33],
    [32, 23],
    [19.6, 22.4],
    [41.4, 11.8],
    [7.4, 41.4],
  ] as const) {
    d.light(cave, x, z);
  }
  d.scatter(cave, [
    [18, 29],
    [33, 36],
    [29, 39],
    [22, 38.6],
    [42, 8.4],
    [7, 38],
    [10.4, 43],
    [34.4, 28],
    [18, 21.4],
  ]);
  dress(d, cave, [
    [23, 11, 0.2],
    [11, 25.6, Math.PI / 2],
    [41, 26.2, Math.PI / 2],
    [MIDDLE, 43, 0],
  ]);
  lavaPool(d, cave, 31, 30, 2.6);
  lavaPool(d, cave, 9.4, 37.2, 2.2);
  // Three pieces lie together at the northern end of the lair, and the last chest is in the raised
  // side chamber, a reason to take that branch.
  for (const [x, z, kind] of [
    [27, 38.6, 'goldPile'],
    [25, 39, 'chest'],
    [23.4, 38.2, 'bonesLoot'],
    [41.6, 9, 'chest'],
  ] as const) {
    d.treasure(cave, x, z, kind);
  }
  d.foes(cave, [
    [MIDDLE, 35],
    [20, 30],
    [30, 26],
    [40, 11],
    [10, 40],
  ]);
  d.quests(
    cave,
    [
      [21, 35],
      [28, 25],
      [39, 9],
      [11, 41],
      [22.6, 14.6],
    ],
    [
      [25.6, 37],
      [38.4, 11.4],
    ],
  );
}

export function hollowedEnd(d: DungeonBuilder): void {
  // A dead end: with the south as its one open side, the tunnel has to finish inside the chamber.
  // Its last point is 3.16 from the chamber's middle, well within the radius of 6.
  const cave = hollow(
    d,
    41,
    ['south'],
    [
      ...tunnel([
        [MIDDLE, 6],
        [23, 13],
        [27, 20],
      ]),
      chamber(28, 23, 6, 0, 4.8),
    ],
  );
  d.light(cave, 25, 25.6);
  d.scatter(cave, [
    [31, 26],
    [32, 21],
    [24.6, 21.6],
  ]);
  dress(d, cave, [[24, 10, -0.3]]);
  d.treasure(cave, 31.6, 23.6, 'corpseHeap');
  d.foes(cave, [
    [28, 24],
    [25.6, 22.4],
  ]);
  d.quests(cave, [[30.4, 21.4]], [[28.4, 26.4]]);
}

export function hollowedBend(d: DungeonBuilder): void {
  // Leads from south to east. The chamber sits exactly on the bend at [27, 27] and widens it from
  // the default 2.2 to 4.4, which makes room for the foe and the scattered things.
  const cave = hollow(
    d,
    53,
    ['south', 'east'],
    [
      ...tunnel([
        [MIDDLE, 6],
        [23, 16],
        [27, 27],
        [38, 28],
        [45, MIDDLE],
      ]),
      chamber(27, 27, 4.4, 0, 4.4),
    ],
  );
  d.light(cave, 25, 29);
  d.scatter(cave, [
    [29.6, 24.4],
    [24, 26],
  ]);
  // The second piece gets a quarter turn because the tunnel runs nearly along x there.
  dress(d, cave, [
    [23.4, 14, -0.2],
    [36, 27.8, Math.PI / 2],
  ]);
  d.foes(cave, [[28, 28]]);
  d.quests(cave, [[26, 25]], []);
}
