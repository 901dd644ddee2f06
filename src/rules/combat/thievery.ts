/** Chances of stealing. */

import { attributeOf, skillOf } from '../character/attributes';
import type { Entity } from '../entity';
import { formula } from './registry';

const within = (chance: number) => Math.round(Math.max(5, Math.min(95, chance)));

/** Percent chance to pick a pocket unnoticed. */
export const calculatePickpocketingChance = formula(
  'calculatePickpocketingChance',
  (player: Entity, target: Entity | null): number => {
    const luck = (attributeOf(player, 'luck') - 50) / 5;
    return within(30 + skillOf(player, 'Pickpocket') + luck - (target ? target.level * 4 : 0));
  },
);

/** Percent chance to steal from a shop; it falls with the shop's quality (1 to 20). */
export const calculateShopliftingChance = formula(
  'calculateShopliftingChance',
  (player: Entity, shopQuality: number, kilograms: number): number =>
    within(45 + skillOf(player, 'Pickpocket') - shopQuality * 2.5 - kilograms * 5),
);
