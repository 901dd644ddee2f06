/** Sets up a fight to look at: `?place=crypt&duel=Orc&holds=Steel:Longsword,Kite Shield`. */

import { createFoe } from '../../rules/foes/createFoe';
import { FOES } from '../../rules/foes/foeTable';
import { equipItem } from '../../rules/items/equip';
import { makeByName } from '../../rules/items/makeItem';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

const APART = 5;
/** Nobody wants to look at a fight that is over at once. */
const HEALTH = 500;

/** Takes the named things in hand, and stands the named foe before the player, who has been seen. */
export async function duel(world: WorldRuntime, fights: Fights, foe: string, holds: string): Promise<void> {
  await world.until(() => fights.stage !== null);
  const stage = fights.stage!;
  const { player, body, control } = world;
  Object.assign(player, { health: HEALTH, maxHealth: HEALTH });
  for (const name of holds.split(',').filter(Boolean)) {
    const item = makeByName(name);
    player.items.push(item);
    equipItem(player, item);
  }
  for (const other of [...stage.foes]) stage.remove(other);
  const row = FOES.find(({ name }) => name === foe);
  if (!row) return;
  await stage.prepare([row.id]);
  const [x, y, z] = body.pos;
  const { yaw } = control.camera;
  const free = stage.collider.raycast([x, y + 1, z], [Math.sin(yaw), 0, Math.cos(yaw)], APART + 1) - 1;
  const away = Math.min(APART, free);
  const spot = [x + Math.sin(yaw) * away, y, z + Math.cos(yaw) * away] as const;
  const enemy = stage.add(createFoe(row.id, player.level, stage.random), {
    feet: spot,
    yaw: yaw + Math.PI,
    owner: 'place',
  });
  enemy.ai.struckBy(fights.player, 0, stage);
}
