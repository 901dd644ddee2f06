/** Fingers in other people's property. */

import { attributeOf, skillOf } from '../character/attributes';
import type { Entity } from '../entity';
import { formula } from './registry';

const within = (chance: number) => Math.round(Math.max(5, Math.min(95, chance)));

/** Chance in percent to empty a purse unnoticed. */
export const calculatePickpocketingChance = formula(
  'calculatePickpocketingChance',
  (player: Entity, target: Entity | null): number => {
    const luck = (attributeOf(player, 'luck') - 50) / 5;
    return within(30 + skillOf(player, 'Pickpocket') + luck - (target ? target.level * 4 : 0));
  },
);

/** Chance in percent to leave a shop with something unpaid; better shops (1 to 20) watch better. */
export const calculateShopliftingChance = formula(
  'calculateShopliftingChance',
  (player: Entity, shopQuality: number, kilograms: number): number =>
    within(45 + skillOf(player, 'Pickpocket') - shopQuality * 2.5 - kilograms * 5),
);
