/** Whether messengers, hunters and other people from elsewhere can come to the player now. */

import { talkRefusal } from './character/refusals';
import { isAfloat } from './underfoot';
import type { Uses } from './uses';

type World = Uses<'body' | 'combat' | 'controller' | 'doors' | 'groundHeight' | 'player' | 'sea'>;

/** Not to the dead, to prisoners and to a beast, and neither into dungeons nor over the water. */
export const isInReach = (world: World): boolean =>
  !world.combat.isPlayerDown() &&
  talkRefusal(world.player) === null &&
  world.controller.mode !== 'dungeon' &&
  world.doors.barredIn.first() === null &&
  !isAfloat(world);

/** The same for those who meet the player outdoors, and who wait until a fight is over. */
export const canBeMet = (world: World): boolean =>
  world.controller.mode === 'exterior' && !world.combat.inBattle() && isInReach(world);
