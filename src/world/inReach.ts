/** Whether messengers, hunters and other people from elsewhere can come to the player now. */

import { isAfloat } from './underfoot';
import type { Uses } from './uses';

type World = Uses<'body' | 'combat' | 'controller' | 'doors' | 'groundHeight' | 'sea'>;

/** Not to the dead and to prisoners, and neither into dungeons nor over the water. */
export const isInReach = (world: World): boolean =>
  !world.combat.isPlayerDown() &&
  world.controller.mode !== 'dungeon' &&
  world.doors.barredIn.first() === null &&
  !isAfloat(world);

/** The same for those who meet the player outdoors, and who wait until a fight is over. */
export const canBeMet = (world: World): boolean =>
  world.controller.mode === 'exterior' && !world.combat.inBattle() && isInReach(world);
