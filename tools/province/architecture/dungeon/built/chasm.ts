/** Plan of a built block with a deep pit in its centre. */

import { SOUND } from '../../../../../src/core/codes/sounds';
import { ceilingAt, type Room } from '../../kit/rooms';
import { drawBox, drawColumn } from '../../kit/shapes';
import type { DungeonBuilder } from '../dungeonBuilder';
import { MIDDLE } from '../dungeonBuilder';

/** A slab that teleports the player who steps on it. */
function portalStone(d: DungeonBuilder, x: number, z: number, to: readonly [number, number, number]): void {
  const slab = d.store.named('portal stone', (b) => {
    drawColumn(b, 'runes', [0, 0], 0, 0.12, 0.9, { sides: 10, capped: true });
  });
  // The action comes first because the slab is placed with it. `to` is a place in the block, not a
  // distance from the stone.
  const action = d.stage.action({ kind: 'teleport', trigger: 'step', by: to, sound: SOUND.NoiseEerieSoft });
  d.stage.model(slab, [x, 0, z], 0, action);
  d.stage.light([x, 1, z], 5, [0.5, 0.75, 1]);
}

/** A bowl of fire on a chain below the ceiling. */
function hangFire(d: DungeonBuilder, hall: Room, x: number, z: number): void {
  const height = 2.6;
  // The bowl hangs at 2.6 wherever it is; the chain takes up what is left to the ceiling at this
  // very point.
  const chain = ceilingAt(hall, x, z) - height;
  // The shape depends on the chain, so its length is in the name. It is rounded: chains of 1.97
  // and 2.03 are both called 2.0.
  const bowl = d.store.named(`fire bowl ${chain.toFixed(1)}`, (b) => {
    drawColumn(b, 'iron', [0, 0], -0.3, 0.05, 0.3, { topRadius: 0.6, sides: 10, footed: true });
    // The fire's radius of 0.54 keeps it inside the rim, which has 0.6.
    drawColumn(b, 'lava', [0, 0], 0, 0.01, 0.54, { sides: 10, capped: true });
    for (const side of [-1, 1])
      drawBox(b, 'rustyIron', [side * 0.55 - 0.03, 0, -0.03], [side * 0.55 + 0.03, chain, 0.03], {
        hidden: ['bottom', 'top'],
      });
  });
  d.stage.model(bowl, [x, height, z]);
  d.stage.lamp('campfire', [x, height, z]);
}

/** A bridge crosses the pit. */
export function builtChasm(d: DungeonBuilder): void {
  const hall = d.room([17.6, 33.6], [17.6, 33.6], { height: 4.4, vault: 2.6 });
  // Lies right under the hall with the same outline. Its ceiling is at -0.4, which leaves 0.4 for
  // the hall's floor.
  const pit = d.room([17.6, 33.6], [17.6, 33.6], { floor: -4.8, height: 4.4 });
  // The two wells leave the bridge between them, from 24.2 to 27, and a ledge 1.8 wide along the
  // walls. The arches open onto that ledge.
  d.hollow.well(hall, pit, [19.4, 24.2], [19.4, 31.8]);
  d.hollow.well(hall, pit, [27, 31.8], [19.4, 31.8]);
  const south = d.addPassage('south', 16);
  const north = d.addPassage('north', 16);
  const west = d.addPassage('west', 16);
  const east = d.addPassage('east', 16);
  for (const way of [south, north, west, east]) d.arch(hall, way, 2.4, MIDDLE);
  for (const side of ['north', 'south', 'west', 'east'] as const) {
    d.torch(hall, side, MIDDLE + 2.4);
    d.torch(hall, side, MIDDLE - 2.4);
  }
  d.torch(south, 'west', 5);
  d.torch(north, 'east', 46);
  d.torch(west, 'south', 5);
  d.torch(east, 'north', 46);

  // The stairs in the west lead out of the pit.
  const landing = d.room([3, 6], [17, 21], { height: 2.8 });
  // Climbs the 4.8 from the pit's floor between x 17.6 and 6. No other line of this plan joins the
  // pit to a passage, so whoever falls in depends on it.
  d.arch(pit, landing, 1.8, 19);
  d.arch(landing, west, 1.8, 4.5);
  d.torch(pit, 'north', 22);
  d.torch(pit, 'south', 30);
  // Each bowl hangs over the middle of a well: 21.8 is halfway between 19.4 and 24.2, 29.4 between
  // 27 and 31.8.
  for (const x of [21.8, 29.4]) hangFire(d, hall, x, MIDDLE);
  d.light(pit, 18.6, 22);
  d.light(pit, 32.6, 29.2);
  d.scatter(pit, [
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

  // South-east: the guards' quarters.
  const quarters = d.chamber([33.4, 43.4], [4, 13], { height: 3.2, foes: 2 });
  const passage = d.room([27.4, 32.7], [7.4, 9.6], { height: 2.6 });
  const closet = d.chamber([44, 50], [5, 12]);
  d.hang(south, passage, { at: 8.5 });
  d.hang(passage, quarters, { at: 8.5 });
  d.hang(quarters, closet, { lock: 4 });

  // North-west: a closet with a portal stone, the only way into the vault.
  const hidden = d.room([14, 21], [38, 44], { height: 3 });
  d.secretDoor(north, hidden, 41);
  const vault = d.room([36, 45], [37, 46], { height: 3.4, vault: 1.2 });
  // One stone leads into the vault, the other back. Both arrive well away from the slab in that
  // room, whose radius is 0.9; a player who landed on it would be sent off again.
  portalStone(d, 16, 41, [38.4, 0.1, 44]);
  portalStone(d, 43.4, 38.6, [19.4, 0.1, 39.4]);
  d.treasure(vault, 44, 45);
  d.treasure(vault, 42.4, 45.2, 'goldPile');
  d.light(vault, 37, 38);
  d.scatter(vault, [
    [37, 45],
    [44.2, 42],
  ]);

  // On the ledges in the west and east. Places in the hall have to avoid the wells, where there is
  // no floor.
  d.foes(hall, [
    [18.5, 30],
    [32.7, 21],
  ]);
  // The corners of the ledge, and the middle of the bridge.
  d.quests(
    hall,
    [
      [18.6, 18.6],
      [32.6, 32.6],
    ],
    [[25.6, 25.6]],
  );
  d.quests(pit, [[20, 20.6]], [[30.6, 31]]);
  d.quests(vault, [[40, 44]], [[44, 41]]);
}
