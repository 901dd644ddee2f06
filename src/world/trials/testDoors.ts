/** Actions of the doors in the test room that do more than change the place. */

import { makeByName } from '../../rules/items/makeItem';
import type { TestDoor } from '../../systems/worldStart';
import type { Fights } from '../fights/fights';
import type { Sailing } from '../sailing/sailing';
import type { Riding } from '../travel/riding';
import type { WorldRuntime } from '../worldRuntime';
import { duel } from './duel';
import { putToSea } from './voyage';

/**
 * Carries out the test door that was chosen: a duel, a voyage or a ride. It first waits until the
 * land is complete and no scene change is running, since each action starts from the place the
 * player is in. Any other door does nothing after the wait.
 */
interface TestGround {
  readonly world: WorldRuntime;
  readonly fights: Fights;
  readonly sailing: Sailing;
  readonly riding: Riding;
}

const BOAT = 'LargeBoat';
const FOE = 'Orc';

export async function throughDoor(ground: TestGround, door: TestDoor): Promise<void> {
  const { world, fights, sailing, riding } = ground;
  world.landIsAwaited = true;
  await world.until(() => world.streamer.isComplete && !world.controller.changing);
  world.landIsAwaited = false;
  if (door === 'spawn') await duel(world, fights, FOE, '');
  else if (door === 'sail') await putToSea(world, sailing, BOAT);
  else if (door === 'ride') {
    // The horse is put among the player's items before riding is asked to take it by the same
    // name.
    world.player.items.push(makeByName('Horse'));
    riding.take('Horse');
  }
}
