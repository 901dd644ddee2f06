/** Great squares with a deep place in their middle: a bridge over a pit, a gulch between ledges. */

import { SOUND } from '../../../../src/core/codes/sounds';
import { drawColumn } from '../kit/shapes';
import type { Delver } from './delver';
import { MIDDLE } from './delver';
import { chamber, dress, hollow, lavaPool, tunnel } from './hollowed';

/** A slab of runes that carries whoever steps on it elsewhere. */
function portalStone(d: Delver, x: number, z: number, to: readonly [number, number, number]): void {
  const slab = d.store.named('portal stone', (b) => {
    drawColumn(b, 'runes', [0, 0], 0, 0.12, 0.9, { sides: 10, capped: true });
  });
  // The target in `by` is a place in block coordinates, whereas a `move` action takes an offset
  // there.
  const action = d.stage.action({ kind: 'teleport', trigger: 'step', by: to, sound: SOUND.NoiseEerieSoft });
  d.stage.model(slab, [x, 0, z], 0, action);
  d.stage.light([x, 1, z], 5, [0.5, 0.75, 1]);
}

/** A bridge crosses a pit that somebody once filled with water, or with prisoners. */
export function builtChasm(d: Delver): void {
  const hall = d.room([17.6, 33.6], [17.6, 33.6], { height: 4.4, vault: 2.6 });
  // Hall and pit share one footprint. The pit's ceiling is at -4.8 + 4.4 = -0.4, which leaves 0.4
  // m for the hall's floor.
  const pit = d.room([17.6, 33.6], [17.6, 33.6], { floor: -4.8, height: 4.4 });
  // The two wells leave the bridge between them: from x 24.2 to 27, so 2.8 m wide and centred on
  // the north and south arches. A ledge of 1.8 m remains along the walls. Changing either well
  // changes both.
  d.hollow.well(hall, pit, [19.4, 24.2], [19.4, 31.8]);
  d.hollow.well(hall, pit, [27, 31.8], [19.4, 31.8]);
  const south = d.wayIn('south', 16);
  const north = d.wayIn('north', 16);
  const west = d.wayIn('west', 16);
  const east = d.wayIn('east', 16);
  for (const way of [south, north, west, east]) d.arch(hall, way, 2.4, MIDDLE);
  // The arches reach 1.2 m to each side of the middle, so torches at 2.4 m stay clear of them.
  for (const side of ['north', 'south', 'west', 'east'] as const) {
    d.torch(hall, side, MIDDLE + 2.4);
    d.torch(hall, side, MIDDLE - 2.4);
  }
  d.torch(south, 'west', 5);
  d.torch(north, 'east', 46);
  d.torch(west, 'south', 5);
  d.torch(east, 'north', 46);

  // Whoever falls climbs out by the stairs in the west.
  const landing = d.room([3, 6], [17, 21], { height: 2.8 });
  // Each position is the middle of the landing's wall: z 19 between 17 and 21, then x 4.5 between
  // 3 and 6. This arch has to overcome the 4.8 m between the pit and the landing.
  d.arch(pit, landing, 1.8, 19);
  d.arch(landing, west, 1.8, 4.5);
  d.torch(pit, 'north', 22);
  d.torch(pit, 'south', 30);
  d.strew(pit, [
    [18.6, 32.6],
    [32.6, 32.4],
    [32.4, 18.8],
    [25.6, 30],
  ]);
  d.treasure(pit, 32.6, 25.6, 'corpseHeap');
  d.foes(pit, [
    [28, 22],
    [22, 29],
  ]);

  // South-east: quarters of whoever keeps the bridge.
  const quarters = d.room([33, 45], [4, 13], { height: 3.2 });
  const passage = d.room([27.4, 32.7], [7.4, 9.6], { height: 2.6 });
  // Both doors sit at z 8.5, the middle of the passage, which runs from 7.4 to 9.6.
  d.hang(south, passage, { at: 8.5 });
  d.hang(passage, quarters, { at: 8.5 });
  for (const x of [36, 38.4, 40.8]) d.piece('bedPoor', [x, 0, 13], Math.PI);
  d.piece('tableSquare', [41, 0, 7]);
  d.piece('stool', [41, 0, 6]);
  d.light(quarters, 44, 5);
  d.strew(quarters, [
    [34, 5],
    [44.2, 12],
    [36, 4.8],
  ]);
  d.foes(quarters, [
    [38, 8.6],
    [43, 9.4],
  ]);
  d.treasure(quarters, 44.2, 9.6, 'chest');

  // North-west: a closet with a stone of runes. What it leads to has no door.
  const closet = d.room([14, 21], [38, 44], { height: 3 });
  d.secretDoor(north, closet, 41);
  const vault = d.room([36, 45], [37, 46], { height: 3.4, vault: 1.2 });
  // No room is joined to the vault, so the second stone is the only way back. Each target lies
  // inside the other room but metres away from its stone; arriving on a stone would trigger it and
  // send the player straight back.
  portalStone(d, 16, 41, [38.4, 0.1, 44]);
  portalStone(d, 43.4, 38.6, [19.4, 0.1, 39.4]);
  d.treasure(vault, 44, 45);
  d.treasure(vault, 42.4, 45.2, 'goldPile');
  d.light(vault, 37, 38);
  d.strew(vault, [
    [37, 45],
    [44.2, 42],
  ]);
  d.stage.marker('treasure', [40.5, 0, 41.6]);

  // These places are on the ledge: x 18.5 lies between the wall at 17.6 and the well at 19.4.
  // Moving the wells would leave foes and quest markers over the pit.
  d.foes(hall, [
    [18.5, 30],
    [32.7, 21],
  ]);
  d.quests(
    hall,
    [
      [18.6, 18.6],
      [32.6, 32.6],
    ],
    [[25.6, 25.6]],
  );
  d.quests(pit, [[20, 20.6]], [[30.6, 31]]);
  d.quests(quarters, [[35, 8.6]], []);
  d.quests(vault, [[40, 44]], [[44, 41]]);
}

/** A gulch winds through the rock; paths lead along its edge and down to its bed. */
export function hollowedChasm(d: Delver): void {
  // The heights along the gulch are fractions of this depth, so its slopes follow when the theme
  // changes it. With -2.8 the path passes -1.96 on its way down and -1.68 on its way up.
  const bed = d.theme.water ? -2.8 : -2.2;
  // Tunnels end at the centre and height of the chamber they lead to, as at 38, 13 with height
  // 1.6. Move both together, or the path no longer meets the chamber's floor.
  const cave = hollow(
    d,
    61,
    ['south', 'north', 'east', 'west'],
    [
      chamber(17, 17, 6.5, 0, 6),
      chamber(35, 34, 6.5, 0, 6),
      ...tunnel([
        [MIDDLE, 6],
        [20, 12],
        [17, 17],
      ]),
      ...tunnel([
        [17, 17],
        [12, 23],
        [6, MIDDLE],
      ]),
      ...tunnel([
        [35, 34],
        [40, 29],
        [46, MIDDLE],
      ]),
      ...tunnel([
        [35, 34],
        [30, 41],
        [MIDDLE, 46],
      ]),
      // Down from one side and up on the other.
      ...tunnel(
        [
          [17, 17],
          [22, 24, bed * 0.7],
          [27, 27, bed],
          [31, 30, bed * 0.6],
          [35, 34],
        ],
        3.4,
        6,
      ),
      chamber(15, 37, 5.4, bed, 5),
      ...tunnel(
        [
          [25, 27, bed],
          [20, 33, bed],
          [15, 37, bed],
        ],
        2.6,
        4,
      ),
      chamber(38, 13, 5, 1.6, 4.4),
      ...tunnel([
        [20, 12],
        [30, 10, 0.8],
        [38, 13, 1.6],
      ]),
    ],
  );
  for (const [x, z] of [
    [13, 19],
    [38.4, 36.6],
    [13, 39],
    [40, 15],
    [27, 24.6],
  ] as const) {
    d.light(cave, x, z);
  }
  d.strew(cave, [
    [20, 20],
    [14, 14],
    [32, 37.6],
    [38, 31],
    [11.6, 36],
    [17.4, 40],
    [41, 11],
    [36, 10.4],
  ]);
  dress(d, cave, [
    [23.6, 9, -0.9],
    [10, 24, 2.2],
    [42, 28, 2.2],
    [27.6, 43.4, -0.8],
  ]);
  // Things in this chamber keep more than 2.6 m from its centre. The closest, such as the foe at
  // 17, 35, are about 2.8 m away.
  lavaPool(d, cave, 15, 37, 2.6);
  d.treasure(cave, 12.4, 40.4);
  d.treasure(cave, 41.4, 13, 'sackLoot');
  // The cave's floor is uneven, so the marker's height has to be looked up at its own x and z.
  d.stage.marker('treasure', [39, cave.floorAt(39, 33), 33]);
  d.foes(cave, [
    [18, 14.6],
    [34, 36],
    [26, 27],
    [17, 35],
    [38, 12],
  ]);
  d.quests(
    cave,
    [
      [15, 19.6],
      [37, 32],
      [24, 26.4],
      [17, 39],
      [36.4, 15],
    ],
    [
      [33.6, 31.4],
      [12.6, 34.4],
    ],
  );
}
