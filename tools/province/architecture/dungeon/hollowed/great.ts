/** The theme's great cave, with a smaller one behind it. */

import { type DungeonBuilder, MIDDLE } from '../dungeonBuilder';
import { GREAT_CAVES } from '../great/caves';
import { placeGreatRoom } from '../great/greatRoom';
import { fillDen } from '../rooms/fillDen';
import { chamber, dress, hollow, tunnel } from './caves';

export function hollowedGreat(d: DungeonBuilder): void {
  // The theme's code must have an entry in the table. Without one, reading the size on the next
  // line throws.
  const great = GREAT_CAVES[d.theme.code]!;
  const [radius] = great.half;
  const floor = great.floor ?? 0;
  // Keeps the cave's southern rim at z = 10 for every radius: a radius of 12 puts the middle at
  // 22. The entrance tunnel can therefore use fixed points at 6 and 11.
  const middle = 10 + radius;
  const behind = { at: [11, middle + 8] as const, radius: 3.8, hoard: true, foes: 1 };
  const cave = hollow(
    d,
    113,
    ['south'],
    [
      chamber(MIDDLE, middle, radius, floor, great.height),
      ...tunnel([
        [MIDDLE, 6],
        [MIDDLE, 11, floor * 0.5],
        [MIDDLE, middle, floor],
      ]),
      chamber(...behind.at, behind.radius, 0, 4.2),
      ...tunnel([[MIDDLE, middle, floor], [MIDDLE - radius, middle + 3, floor * 0.7], behind.at]),
    ],
  );
  placeGreatRoom(d, cave, [MIDDLE, middle], great);
  fillDen(d, cave, behind, (d.theme.dens ?? ['grove'])[0]!, 0);
  dress(d, cave, [[MIDDLE, 8, 0]]);
  // A circle 1.9 inside the rim. The factors 0.8 and 0.6 form a unit vector, so both foes stand
  // exactly on it, whatever the radius.
  const side = radius - 1.9;
  d.foes(cave, [
    [MIDDLE + side * 0.8, middle - side * 0.6],
    [MIDDLE + side * 0.6, middle + side * 0.8],
  ]);
  d.quests(cave, [[MIDDLE - side * 0.5, middle - side * 0.86]], [[MIDDLE + side, middle]]);
}
