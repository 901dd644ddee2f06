/** Sounds of swings, hits and parries. */

import { SOUND } from '../../core/codes/sounds';
import { weaponSkillOf } from '../../rules/combat/hitRules';
import type { ItemRecord } from '../../rules/items/item';
import { isTwoHanded } from '../../rules/items/weapons';

const PARRIES = [SOUND.Parry1, SOUND.Parry2, SOUND.Parry3, SOUND.Parry4, SOUND.Parry5, SOUND.Parry6] as const;

export const parrySound = (roll: number): number =>
  PARRIES[Math.floor(roll * PARRIES.length)] ?? SOUND.Parry1;

/** Sound of a hit by weapon; null for bare hands, claws and teeth. */
export function hitSoundFor(weapon: ItemRecord | null): number {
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
export function swingSoundFor(weapon: ItemRecord | null): number {
  if (!weapon) return SOUND.SwingHighPitch;
  if (isTwoHanded(weapon)) return SOUND.SwingLowPitch;
  return weaponSkillOf(weapon) === 'ShortBlade' ? SOUND.SwingHighPitch : SOUND.SwingMediumPitch;
}
