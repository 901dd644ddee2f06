/** Furniture that the player can use: seats, notice boards and card tables. */

import type { Marker } from '../assets/records';
import { SEAT_BEHIND_FEET } from '../core/codes/textures';
import { facing, type Vec3 } from '../core/units';
import { t } from '../text/textManager';
import type { Stage } from './stage';
import type { Found } from './stagedGroup';
import { type Thing, USE_REACH } from './things';

/** Metres within which a person makes a seat taken. */
const TAKEN_WITHIN_M = 0.45;
/** Minimum height difference in metres between two floors of a house. */
export const FLOOR_HEIGHT_M = 2;

export function addFurniture(stage: Stage, markers: Iterable<Found<Marker>>): (() => void)[] {
  return [...markers].flatMap(({ what, position, yaw }) => {
    if (what.kind === 'notice') return stage.things.add(board(stage, position));
    if (what.kind === 'cards') return stage.things.add(cardTable(stage, position));
    return what.kind === 'seat' ? stage.things.add(seat(stage, position, yaw, what.value / 100)) : [];
  });
}

/** The height of a seat tells what it is. */
const seatName = (top: number): string =>
  t(top > 0.5 ? 'chair.throne' : Math.round(top * 100) === 46 ? 'chair.chair' : 'chair.bench');

export function seat(stage: Stage, position: Vec3, yaw: number, top: number): Thing {
  const [sin, , cos] = facing(yaw);
  const thing: Thing = {
    kind: 'seat',
    position: [...position],
    radius: 0.28,
    height: top + 0.15,
    solid: null,
    reach: USE_REACH,
    name: () => (isTaken(stage, thing.position) ? t('chair.taken') : seatName(top)),
    use: () => {
      const [x, y, z] = thing.position;
      const feet: Vec3 = [x + sin * SEAT_BEHIND_FEET, y, z + cos * SEAT_BEHIND_FEET];
      if (!isTaken(stage, thing.position)) stage.services.sitDown({ feet, yaw, top });
    },
  };
  return thing;
}

const isTaken = ({ creatures }: Stage, [x, y, z]: Vec3): boolean =>
  creatures.all.some(
    ({ feet, dead }) =>
      !dead &&
      Math.hypot(feet[0] - x, feet[2] - z) < TAKEN_WITHIN_M &&
      Math.abs(feet[1] - y) < FLOOR_HEIGHT_M,
  );

/** Only the table top, because there are seats below it. */
function cardTable(stage: Stage, [x, y, z]: Vec3): Thing {
  const thing: Thing = {
    kind: 'thing',
    position: [x, y, z],
    radius: 0.5,
    height: 0.25,
    solid: null,
    reach: USE_REACH,
    forCards: true,
    name: () => t('world.look.cardTable'),
    use: () => stage.services.playCards(thing.position),
  };
  return thing;
}

const board = (stage: Stage, position: Vec3): Thing => ({
  kind: 'sign',
  position: [...position],
  radius: 0.85,
  height: 2,
  solid: null,
  reach: USE_REACH,
  name: () => t('world.look.noticeBoard'),
  use: () => stage.services.readNotices(),
});
