/** The block with the theme's great hall, and a room on each side of it. */

import { type DungeonBuilder, MIDDLE } from '../dungeonBuilder';
import { placeGreatRoom } from '../great/greatRoom';
import { GREAT_HALLS } from '../great/halls';

const WALL = 0.6;
/** Length of stairs for each metre that a hall is lower. */
const STAIRS = 1.7;

export function builtGreat(d: DungeonBuilder): void {
  const great = GREAT_HALLS[d.theme.code]!;
  const [w, h] = great.half;
  const floor = great.floor ?? 0;
  const way = d.addPassage('south', 7);
  const near = 7 + WALL - floor * STAIRS;
  const hall = d.room([MIDDLE - w, MIDDLE + w], [near, near + 2 * h], { floor, height: great.height ?? 4.4 });
  const middle = near + h;
  d.arch(way, hall, 2.4, MIDDLE);
  placeGreatRoom(d, hall, [MIDDLE, middle], great);
  const west = d.chamber([MIDDLE - w - WALL - 7, MIDDLE - w - WALL], [middle - 3.4, middle + 3.4], { floor });
  const east = d.chamber([MIDDLE + w + WALL, MIDDLE + w + WALL + 7.6], [middle - 3.4, middle + 3.4], {
    floor,
    foes: 1,
  });
  d.hang(hall, west, { lock: 5 });
  d.hang(hall, east);
  d.torch(way, 'west', 4);
  d.torch(hall, 'south', MIDDLE - 3);
  d.torch(hall, 'south', MIDDLE + 3);
  d.foes(hall, [
    [MIDDLE - w + 1.2, near + 1.4],
    [MIDDLE + w - 1.2, near + 1.4],
  ]);
  d.quests(hall, [[MIDDLE - 2.2, near + 1.2]], [[MIDDLE + 2.2, near + 1.2]]);
}
