/** Furnishes the small rooms of a block when all their doors are known. */

import type { ScenePart } from '../../../../../src/assets/records';
import type { Room, RoomWay } from '../../kit/rooms';
import type { DungeonBuilder } from '../dungeonBuilder';
import { type ChamberOptions, PURPOSES, type Purpose } from './chambers';
import { Fitting } from './fitting';
import { linePassages } from './passages';
import { PIECES, type Piece } from './pieces';

/** Furnishes a room between its doors. `turn` varies the result for equal rooms. */
function fillChamber(
  d: DungeonBuilder,
  room: Room,
  ways: readonly RoomWay[],
  { purpose, turn, foes, hoard }: Required<ChamberOptions> & { readonly turn: number },
): void {
  const { middle, along, things, holds }: Purpose = PURPOSES[purpose];
  const fitting = new Fitting(room, ways, turn);
  const put = (piece: Piece, free: boolean): void => {
    const stand = free ? fitting.middle(...piece.size) : fitting.along(...piece.size);
    if (stand) d.stage.within([stand.x, room.floor, stand.z], stand.yaw, () => piece.put(d));
  };
  const small = (place: (x: number, z: number) => void): void => {
    const stand = fitting.along(0.8, 0.7);
    if (stand) place(stand.x + Math.sin(stand.yaw) * 0.4, stand.z + Math.cos(stand.yaw) * 0.4);
  };
  // Place loot and lamps first: there may not be room for everything.
  if (hoard) small((x, z) => d.treasure(room, x, z));
  if (middle) put(PIECES[middle], true);
  small((x, z) => d.light(room, x, z));
  const [first, ...others] = along;
  if (first) put(PIECES[first], false);
  small((x, z) => d.treasure(room, x, z, hoard ? 'goldPile' : holds));
  for (const name of others) put(PIECES[name], false);
  for (const thing of things) small((x, z) => d.scatter(room, [[x, z]], thing));
  d.quests(room, [fitting.spot()], [fitting.spot()]);
  d.foes(
    room,
    Array.from({ length: foes }, () => fitting.spot()),
  );
}

/** Finishes a block. Each one starts with another purpose, so that all of them occur. */
export function furnished(d: DungeonBuilder): ScenePart {
  const { chambers = ['stores'] } = d.theme;
  let turn = [...d.name].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  for (const { room, ways, purpose, foes = 0, hoard = false } of d.chambers()) {
    fillChamber(d, room, ways, { purpose: purpose ?? chambers[turn % chambers.length]!, turn, foes, hoard });
    turn += 1;
  }
  linePassages(d);
  return d.finish();
}
