/** A great cave with a ravine between ledges. */

import type { DungeonBuilder } from '../dungeonBuilder';
import { MIDDLE } from '../dungeonBuilder';
import { chamber, dress, hollow, lavaPool, tunnel } from './caves';

/** A ravine winds through the cave. Paths lead along its edge and down to its bottom. */
export function hollowedChasm(d: DungeonBuilder): void {
  // Depth of the ravine's bed, from which the slopes are scaled. With water the path down runs
  // through 0, -1.96, -2.8, -1.68 and back to 0; without it the steps are -1.54, -2.2 and -1.32.
  const bed = d.theme.water ? -2.8 : -2.2;
  // The south and west tunnels meet at the ledge around 17, 17, the east and north ones at the
  // ledge around 35, 34. The sloping tunnel between those two centres joins them, so its end
  // points must stay equal to the chamber centres.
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
      // Down on one side and up on the other.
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
  d.scatter(cave, [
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
  // Things in this lower chamber stand more than 2.6 from the pool's middle: the foe at 17, 35 is
  // 2.83 away, the treasure about 4.3. Check this distance when moving one.
  lavaPool(d, cave, 15, 37, 2.6);
  d.treasure(cave, 12.4, 40.4);
  d.treasure(cave, 41.4, 13, 'sackLoot');
  // One foe for each area: both ledges, the ravine, the lava chamber and the raised chamber.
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
