/** Plans of built dungeon blocks: entrances, great halls, and blocks that close or join sides. */

import type { DungeonBuilder } from '../dungeonBuilder';
import { MIDDLE, SIDE } from '../dungeonBuilder';
import { fillHeart } from '../rooms/hearts';
import { standLandmark } from '../rooms/landmarks';

/** The exit is in the south; the other sides lead to the next blocks. */
export function builtStart(d: DungeonBuilder): void {
  const gate = d.room([20, 31.2], [3, 12.4], { height: 3.6, vault: 1.4 });
  const hall = d.room([17, 34.2], [15, 30.4], { height: 4, vault: 2.6 });
  const north = d.addPassage('north', 19);
  const west = d.addPassage('west', 13);
  const east = d.addPassage('east', 13);
  d.entrance(gate, 'south', MIDDLE, d.theme.door, { width: 1.8, height: 2.6 });
  d.stage.marker('start', [MIDDLE, 0, 6.4], 0);
  d.arch(gate, hall);
  d.arch(hall, north, 2.4, MIDDLE);
  d.arch(hall, west, 2.4, MIDDLE);
  d.arch(hall, east, 2.4, MIDDLE);
  d.pillars(hall, [
    [20.6, 19],
    [30.6, 19],
    [20.6, 26.6],
    [30.6, 26.6],
  ]);
  standLandmark(d, hall, [MIDDLE, 22.8]);
  d.torch(gate, 'north', MIDDLE - 2.4);
  d.torch(gate, 'north', MIDDLE + 2.4);
  d.torch(gate, 'south', MIDDLE - 3);
  d.torch(hall, 'north', MIDDLE - 2.4);
  d.torch(hall, 'north', MIDDLE + 2.4);
  d.torch(hall, 'west', 20);
  d.torch(hall, 'east', 20);
  d.light(hall, 18.4, 16.4);
  d.light(hall, 32.8, 29);
  d.torch(north, 'east', 47);
  d.torch(north, 'west', 35);
  d.torch(west, 'north', 3);
  d.torch(east, 'south', 48);
  d.scatter(gate, [
    [21, 11.4],
    [30.2, 11.4],
    [20.9, 4],
  ]);
  d.scatter(hall, [
    [18, 29.4],
    [33.2, 16.2],
    [18, 23],
  ]);

  // A chamber off the northern passage, and a closet behind a secret door.
  const lobby = d.room([27.4, 33.7], [36.5, 38.7], { height: 2.6 });
  const chamber = d.chamber([34.4, 43], [33, 42], { height: 3.2, foes: 2 });
  const closet = d.chamber([14.4, 23.5], [38, 44], { hoard: true });
  d.hang(north, lobby, { at: 37.6 });
  d.arch(lobby, chamber, 1.8);
  d.secretDoor(north, closet, 41);
  d.foes(hall, [
    [32, 22],
    [19.6, 28],
  ]);
  d.quests(
    hall,
    [
      [23, 28.6],
      [28.6, 16.6],
    ],
    [[33, 24]],
  );
}

/**
 * Four passages meet in a great hall. The corners have a cistern, a store, a locked treasure room and a gallery above.
 */
export function builtHalls(d: DungeonBuilder): void {
  const hall = d.room([17.6, 33.6], [17.6, 33.6], { height: 4.4, vault: 3 });
  const south = d.addPassage('south', 16);
  const north = d.addPassage('north', 16);
  const west = d.addPassage('west', 16);
  const east = d.addPassage('east', 16);
  for (const way of [south, north, west, east]) d.arch(hall, way, 2.4, MIDDLE);
  fillHeart(d, hall);
  d.light(hall, 18.6, 32.6);
  d.light(hall, 32.6, 18.6);
  for (const side of ['north', 'south', 'west', 'east'] as const) d.torch(hall, side, MIDDLE + 2.4);
  d.torch(south, 'west', 5);
  d.torch(north, 'east', 46);
  d.torch(west, 'south', 5);
  d.torch(east, 'north', 46);

  // South-west: wide steps down to water.
  const steps = d.room([17.2, 23.8], [5, 9], { height: 3 });
  const cistern = d.room([3, 13], [2, 13], { floor: -2.4, height: 5.4, vault: 1.6 });
  d.hang(south, steps, { at: 7 });
  d.arch(cistern, steps, 2.2);
  d.torch(cistern, 'north', 8);
  d.scatter(cistern, [
    [3.8, 12],
    [12, 2.8],
  ]);
  d.treasure(cistern, 4, 3, 'sackLoot');
  d.foes(cistern, [[7, 7]]);

  // South-east: a locked chamber behind a trap.
  const store = d.chamber([35, 44], [3, 11.6], { foes: 1 });
  const passage = d.room([27.4, 34.4], [6.4, 8.6], { height: 2.6 });
  d.hang(south, passage, { at: 7.5 });
  d.hang(passage, store, { at: 7.5, lock: 5 });
  d.trap(31, 0, 7.5, 8);

  // North-east: treasure behind a portcullis. Its lever is in the gallery.
  const hoard = d.room([36, 47], [36, 46], { height: 3.2, vault: 1 });
  const cage = d.arch(north, hoard, 1.6, 40);
  const raised = d.addRaiseAction(cage.height);
  d.portcullis(cage, raised);
  d.treasure(hoard, 46, 45);
  d.treasure(hoard, 44.4, 45.2, 'goldPile');
  d.treasure(hoard, 46, 37.4);
  d.torch(hoard, 'south', 42);
  d.scatter(hoard, [
    [37, 45],
    [37, 37],
  ]);

  // North-west: stairs up to the gallery with the lever.
  const gallery = d.chamber([4, 13], [34, 46], { floor: 3.2, height: 3, foes: 2 });
  d.arch(north, gallery, 1.8, 41);
  d.lever(gallery, 'west', 39, raised);
  d.foes(hall, [
    [22, 31],
    [29.4, 20.4],
  ]);
  d.quests(
    hall,
    [
      [21.6, 19.4],
      [29.6, 31.6],
    ],
    [[32.4, 29.6]],
  );
  d.quests(hoard, [[41, 41]], [[38.4, 44]]);
}

/** The boss chamber, raised, with a passage around it. */
export function builtDeeps(d: DungeonBuilder): void {
  const inner = d.room([18.4, 32.8], [18.4, 32.8], { floor: 1.2, height: 5, vault: 3 });
  const ring = { height: 3 };
  const [near, far] = [
    [9, 12],
    [39.2, 42.2],
  ] as const;
  const southRing = d.room([9, 42.2], near, ring);
  const northRing = d.room([9, 42.2], far, ring);
  const westRing = d.room(near, [12.3, 38.9], ring);
  const eastRing = d.room(far, [12.3, 38.9], ring);
  for (const [a, b] of [
    [southRing, westRing],
    [southRing, eastRing],
    [northRing, westRing],
    [northRing, eastRing],
  ] as const) {
    d.arch(a, b, 2.4);
  }
  for (const [side, room] of [
    ['south', southRing],
    ['north', northRing],
    ['west', westRing],
    ['east', eastRing],
  ] as const) {
    d.arch(d.addPassage(side, 8), room, 2.4, MIDDLE);
    d.torch(room, side, side === 'south' || side === 'north' ? 32 : 19);
    d.torch(room, side, side === 'south' || side === 'north' ? 16 : 34);
  }
  // Steps lead up to the chamber from the south and, behind a secret door, from the north.
  d.arch(southRing, inner, 2.4, MIDDLE);
  const back = d.room([24.1, 27.1], [35, 37], { floor: 0, height: 2.6 });
  d.arch(back, inner, 1.8);
  d.secretDoor(northRing, back, MIDDLE);
  fillHeart(d, { ...inner, z: [19.4, 32.8] });
  d.light(inner, 19.4, 19.4);
  d.light(inner, 31.8, 19.4);
  d.light(inner, 19.4, 31.8);
  for (const side of ['west', 'east'] as const) {
    d.torch(inner, side, 23);
    d.torch(inner, side, 29);
  }
  // Beds and coffins stand in the corners.
  d.addBoss(inner, [25.6, 28.6], [28.6, 31.6]);

  for (const [x, z, lock] of [
    [44.6, 18, 0],
    [44.6, 30, 7],
    [1.2, 18, 3],
    [1.2, 30, 0],
  ] as const) {
    const east = x > MIDDLE;
    const alcove = d.chamber(east ? [42.8, 49] : [2.2, 8.4], [z - 2.6, z + 2.6], { foes: lock > 0 ? 0 : 1 });
    d.hang(east ? eastRing : westRing, alcove, { at: z, lock });
  }
  d.trap(30.6, 0, 10.5, 10);
  d.foes(inner, [
    [22, 28.6],
    [29, 28.6],
    [25.6, 22],
  ]);
  d.foes(northRing, [[16, 40.6]]);
  d.foes(eastRing, [[40.6, 34]]);
  d.quests(
    inner,
    [
      [27.8, 30.6],
      [22.4, 23],
    ],
    [[31.6, 24.6]],
  );
  d.quests(northRing, [[36, 40.6]], [[10, 41.2]]);
  d.quests(westRing, [[10.6, 25.6]], []);
  d.quests(southRing, [[14, 10.4]], []);
}

/** Closes one side: a passage from the south that ends in a room with something to find. */
export function builtEnd(d: DungeonBuilder): void {
  const way = d.addPassage('south', 9);
  const room = d.chamber([19, 31], [10.4, 20.4], { height: 3.4, vault: 1.2, foes: 2 });
  const cell = d.chamber([31.6, 39], [12, 19]);
  d.arch(way, room);
  d.hang(room, cell, { at: 15.6, lock: 4 });
  d.torch(way, 'west', 4);
}

/** Joins two sides: the entrances are in the south and in the east. */
export function builtBend(d: DungeonBuilder): void {
  const south = d.addPassage('south', 20);
  const east = d.addPassage('east', 20);
  const corner = d.room([21, 30.9], [20.3, 30.9], { height: 3.6, vault: 1.8 });
  d.arch(south, corner);
  d.arch(corner, east);
  d.pillars(corner, [[MIDDLE, MIDDLE]]);
  d.torch(south, 'west', 8);
  d.torch(east, 'north', SIDE - 8);
  d.light(corner, 22, 30);
  d.scatter(corner, [
    [22, 21.4],
    [30, 30],
  ]);
  d.foes(corner, [[23, 27]]);
  d.quests(corner, [[28.8, 28.6]], []);
}
