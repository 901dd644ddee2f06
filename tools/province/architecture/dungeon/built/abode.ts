/** The room of a person of the story who lives in a dungeon. `questRooms.csv` has the furniture. */

import { hangDoor } from '../../interiors/interiorBuilder';
import { type DungeonBuilder, MIDDLE } from '../dungeonBuilder';

/** Numbers of the markers for quests: on the rug in front of the person, and where the person is. */
const [RUG, PERSON] = [21, 20];

export function builtAbode(d: DungeonBuilder): void {
  const way = d.addPassage('south', 8);
  const room = d.room([MIDDLE - 4.2, MIDDLE + 4.2], [8.6, 16.4], { height: 3.4, vault: 1 });
  // Wide enough for the navigation mesh, wherever its cells begin.
  const door = d.hollow.join(way, room, { width: 1.5, height: 2.4 });
  hangDoor(d.stage, { ...door, length: Math.min(door.length, 0.3) }, d.theme.door);
  d.torch(way, 'west', 4);
  d.torch(room, 'south', MIDDLE - 2.6);
  d.torch(room, 'south', MIDDLE + 2.6);
  d.stage.marker('quest', [MIDDLE, 0, 10.7], 0, RUG);
  // The last one is the person's.
  d.stage.marker('quest', [MIDDLE, 0, 13], Math.PI, PERSON);
}
