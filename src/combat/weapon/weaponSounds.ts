/** Sounds of swings, hits and parries. */

import { SOUND } from '../../core/codes/sounds';
import { weaponSkillOf } from '../../rules/combat/hitRules';
import type { Entity } from '../../rules/entity';
import { foeKind } from '../../rules/foes/foeTable';
import type { ItemRecord } from '../../rules/items/item';
import { isTwoHanded } from '../../rules/items/weapons';

const PARRIES = [SOUND.Parry1, SOUND.Parry2, SOUND.Parry3, SOUND.Parry4, SOUND.Parry5, SOUND.Parry6] as const;

export const parrySound = (roll: number): number =>
  PARRIES[Math.floor(roll * PARRIES.length)] ?? SOUND.Parry1;

/** Animals strike with claws and teeth, people without a weapon with their fists. */
const bites = (weapon: ItemRecord | null, by: Entity | null): boolean =>
  weapon === null && by !== null && foeKind(by) === 'animal';

/** Sound of a hit; null for a weapon means none. */
export function hitSoundFor(weapon: ItemRecord | null, by: Entity | null = null): number {
  if (bites(weapon, by)) return SOUND.BiteHit;
  switch (weaponSkillOf(weapon)) {
    case 'HandToHand':
      return SOUND.FistSmackHigh;
    case 'BluntWeapon':
      return SOUND.FistSmackDeep;
    case 'Archery':
      return SOUND.ArrowHit;
    default:
      return SOUND.SwordSmack;
  }
}

/** Sound of a swing: lower for heavy weapons. */
export function swingSoundFor(weapon: ItemRecord | null, by: Entity | null = null): number {
  if (bites(weapon, by)) return SOUND.BiteMiss;
  if (!weapon) return SOUND.SwingHighPitch;
  if (isTwoHanded(weapon)) return SOUND.SwingLowPitch;
  return weaponSkillOf(weapon) === 'ShortBlade' ? SOUND.SwingHighPitch : SOUND.SwingMediumPitch;
}
