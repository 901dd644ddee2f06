/** Which optional rules are on. Whoever reads the settings writes it, at the start and after every change. */

import type { CombatModule } from './combat/overhaul';

export const NEEDS_RULES = ['off', 'boons', 'casual', 'hard'] as const;
export type NeedsRule = (typeof NEEDS_RULES)[number];

export const switches = {
  /** Weapons, armour and jewellery may be magic, rare or legendary. */
  lootRarity: true,
  /** Bandages heal. */
  bandaging: true,
  /** Speed, strength and weight decide how fast a swing is. */
  swingSpeed: true,
  /** What comes of hunger, thirst, sleep and weather. */
  needs: 'boons' as NeedsRule,
  /** The dark is lit by what one carries, and that burns down. */
  torches: true,
  /** A bow is held in the left hand alone, beside a weapon in the right. */
  bowsLeft: false,
  /** Modules of the second set of combat rules; none are the classic rules. */
  combat: new Set() as ReadonlySet<CombatModule>,
};
