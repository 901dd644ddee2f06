/** Built blocks made of corridors and quarters. Each theme uses other quarters. */

import type { WallSide } from '../../kit/rooms';
import { type DungeonBuilder, MIDDLE } from '../dungeonBuilder';
import { standLandmark } from '../rooms/landmarks';
import { kindOf } from '../themes';
import type { Turns } from '../turning';
import { Lanes } from './lanes';
import { QUARTERS } from './quarters';

const EVERYWHERE: readonly WallSide[] = ['south', 'west', 'north', 'east'];
/** Offset in the list of quarters from one theme to the next. */
const STRIDE = 4;

/** Fills the corners with quarters that no other theme has in the same places. */
function fill(d: DungeonBuilder, lanes: Lanes, first: number, corners: readonly Turns[]): void {
  const kind = kindOf(d.theme);
  const round = Math.floor(kind / QUARTERS.length);
  for (const index of corners.keys()) {
    const corner = corners[(index + round) % corners.length]!;
    QUARTERS[(kind * STRIDE + first + index) % QUARTERS.length]!(lanes.quarter(corner));
  }
}

/** Four open sides and a dozen small rooms. */
export function builtWard(d: DungeonBuilder): void {
  const lanes = new Lanes(d, EVERYWHERE);
  d.pillars(lanes.crossing, [[MIDDLE, MIDDLE]], 0.5);
  fill(d, lanes, 0, [0, 1, 2, 3]);
}

/** The same layout with other quarters. */
export function builtRows(d: DungeonBuilder): void {
  const lanes = new Lanes(d, EVERYWHERE, { height: 4.4, vault: 1.8 });
  d.light(lanes.crossing, MIDDLE, MIDDLE);
  fill(d, lanes, 4, [2, 0, 3, 1]);
}

/** A gatehouse: the exit in the south, guards on both sides, and quarters behind. */
export function builtGate(d: DungeonBuilder): void {
  const gate = d.room([19.6, 31.6], [3, 15], { height: 3.8, vault: 2 });
  const lanes = new Lanes(d, ['west', 'north', 'east']);
  const passage = d.room([24.1, 27.1], [16.4, 22.5]);
  d.entrance(gate, 'south', MIDDLE, d.theme.door, { width: 1.8, height: 2.6 });
  d.stage.marker('start', [MIDDLE, 0, 5.4], 0);
  d.arch(gate, passage);
  d.arch(passage, lanes.crossing);
  standLandmark(d, gate, [MIDDLE, 9.6]);
  d.torch(gate, 'north', MIDDLE - 2.6);
  d.torch(gate, 'north', MIDDLE + 2.6);
  d.torch(gate, 'south', MIDDLE - 3);
  d.light(gate, 20.4, 3.8);
  d.light(gate, 30.8, 14.2);
  d.scatter(gate, [
    [20.4, 14.2],
    [30.8, 4],
    [20.2, 9],
    [31, 9],
  ]);
  const west = d.chamber([7, 16], [15, 23.5], { foes: 1 });
  const east = d.chamber([35.2, 44.2], [15, 23.5], { foes: 1 });
  d.hang(lanes.lane('west'), west);
  d.hang(lanes.lane('east'), east);
  d.quests(gate, [[21, 6]], [[30, 6]]);
  fill(d, lanes, 2, [1, 2]);
}

/** A balcony around a shaft, with the boss at the bottom and the key on the balcony. */
export function builtShaft(d: DungeonBuilder): void {
  const across = [17.6, 33.6] as const;
  const balcony = d.room(across, across, { height: 3.8, vault: 2 });
  const bottom = d.room(across, across, { floor: -4.8, height: 4.4 });
  d.hollow.well(balcony, bottom, [21, 30.2], [21, 30.2]);
  const [south, north, west, east] = (['south', 'north', 'west', 'east'] as const).map((side) => {
    const way = d.addPassage(side, 16.6);
    d.arch(way, balcony, 2.4, MIDDLE);
    d.torch(balcony, side, MIDDLE + 3);
    d.torch(balcony, side, MIDDLE - 3);
    return way;
  }) as [
    ReturnType<DungeonBuilder['addPassage']>,
    ReturnType<DungeonBuilder['addPassage']>,
    ReturnType<DungeonBuilder['addPassage']>,
    ReturnType<DungeonBuilder['addPassage']>,
  ];
  // Stairs connect the bottom with the west and the east.
  for (const [x, z, way] of [
    [[3, 6], [17, 21], west],
    [[45.2, 48.2], [30.2, 34.2], east],
  ] as const) {
    const landing = d.room(x, z, { height: 2.8 });
    const at = (z[0] + z[1]) / 2;
    d.arch(bottom, landing, 1.8, at);
    d.arch(landing, way, 1.8, (x[0] + x[1]) / 2);
  }
  for (const [x, z] of [
    [18.6, 18.6],
    [32.6, 32.6],
    [32.6, 18.6],
  ] as const)
    d.light(bottom, x, z);
  d.scatter(bottom, [
    [18.4, 32.8],
    [22, 32.8],
    [29, 18.4],
    [18.4, 27],
    [32.8, 24],
  ]);
  d.addBoss(bottom, [MIDDLE, 29], [MIDDLE, 32.4]);
  d.foes(bottom, [
    [21, 24],
    [30, 24],
  ]);
  const cell = d.chamber([20.6, 30.6], [7, 14], { floor: -4.8 });
  d.hang(bottom, cell, { lock: 7 });
  const above = d.chamber([31.4, 40.4], [37.6, 46], { floor: 2.6, foes: 1 });
  d.arch(north, above, 1.6);
  const beside = d.chamber([13.4, 23.5], [4, 12.6], { foes: 1 });
  d.hang(south, beside);
  const far = d.chamber([4, 13], [30.6, 39], { foes: 1 });
  d.arch(west, far, 1.6);
  d.quests(bottom, [[20, 30]], [[31, 20]]);
}

/** Closes one side with a crossing and one or two quarters. */
export function builtNook(d: DungeonBuilder): void {
  fill(d, new Lanes(d, ['south']), 1, [0]);
}

export function builtSide(d: DungeonBuilder): void {
  fill(d, new Lanes(d, ['south']), 5, [3]);
}

export function builtPair(d: DungeonBuilder): void {
  fill(d, new Lanes(d, ['south']), 7, [0, 3]);
}

/** Joins the south with the east. */
export function builtElbow(d: DungeonBuilder): void {
  fill(d, new Lanes(d, ['south', 'east']), 3, [3]);
}

export function builtBow(d: DungeonBuilder): void {
  const lanes = new Lanes(d, ['south', 'east']);
  d.pillars(lanes.crossing, [[MIDDLE, MIDDLE]], 0.5);
  fill(d, lanes, 6, [0]);
}
