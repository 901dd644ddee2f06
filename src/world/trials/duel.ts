/**
 * Sets up a fight to look at: `?place=crypt&duel=Orc&holds=Steel:Longsword,Kite Shield`, or `&duel=Orc,Giant
 * Rat` against two.
 */

import { createFoe } from '../../rules/foes/createFoe';
import { FOES } from '../../rules/foes/foeTable';
import { equipItem } from '../../rules/items/equip';
import { makeByName } from '../../rules/items/makeItem';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

const DISTANCE_M = 5;
/** Radians between two foes. */
const ASIDE = 0.35;
/** Player's health, so that the fight does not end at once. */
const HEALTH = 500;

/** Equips the player with the named items and places the named foes in front of them, ready to attack. */
export async function duel(world: WorldRuntime, fights: Fights, names: string, holds: string): Promise<void> {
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
  const [x, y, z] = body.pos;
  for (const [place, name] of names.split(',').entries()) {
    const row = FOES.find((one) => one.name === name);
    if (!row) throw new Error(`[trial] there is no foe called ${name}`);
    await stage.prepare([row.id]);
    const yaw = control.camera.yaw + Math.ceil(place / 2) * (place % 2 === 0 ? ASIDE : -ASIDE);
    const free = stage.collider.raycast([x, y + 1, z], [Math.sin(yaw), 0, Math.cos(yaw)], DISTANCE_M + 1) - 1;
    const away = Math.min(DISTANCE_M, free);
    const enemy = stage.add(createFoe(row.id, player.level, stage.random), {
      feet: [x + Math.sin(yaw) * away, y, z + Math.cos(yaw) * away],
      yaw: yaw + Math.PI,
      owner: 'place',
    });
    enemy.ai.struckBy(fights.player, 0, stage);
  }
}
