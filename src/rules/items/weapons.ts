/** Damage, speed and reach of each kind of weapon. */

import weaponsSource from '../../../data/tables/weapons.csv?raw';
import type { SoundName } from '../../core/codes/sounds';
import { number, oneOf, type Row, readTable, span, text, whole } from '../../core/table';
import { SKILLS, type Skill } from '../entity';
import { usedAs } from './artifacts';
import type { ItemRecord } from './item';

const columns = {
  index: whole,
  name: text,
  skill: oneOf(SKILLS),
  hands: oneOf(['Either', 'Both']),
  damage: span,
  tempo: number,
  reach: number,
  flags: text,
};
export type WeaponKind = Row<typeof columns>;

export const WEAPONS: readonly WeaponKind[] = readTable('weapons', weaponsSource, columns);

const ofMods = new Map<number, WeaponKind>();

/** Registers a mod's weapon. Its template must be registered as well. */
export const registerWeapon = (kind: WeaponKind): unknown => ofMods.set(kind.index, kind);

/** For entities without a weapon: fists, claws and teeth. */
export const BARE_HANDS: WeaponKind = {
  index: -1,
  name: 'Fists',
  skill: 'HandToHand',
  hands: 'Both',
  damage: { min: 1, max: 3 },
  tempo: 0.8,
  reach: 1.9,
  flags: '-',
};

export function weaponKind(item: ItemRecord | null | undefined): WeaponKind | undefined {
  if (!item) return undefined;
  const index = usedAs(item);
  return WEAPONS.find((weapon) => weapon.index === index) ?? ofMods.get(index);
}

/** All other weapons, such as swords, have the sound `DrawWeapon`. */
const READY_SOUNDS: Readonly<Partial<Record<Skill, SoundName>>> = {
  ShortBlade: 'DaggerReady',
  Axe: 'EquipMaceOrHammer',
  BluntWeapon: 'EquipMaceOrHammer',
  Archery: 'BowReady',
};

/** Sound of drawing a weapon. */
export const readySoundOf = (weapon: ItemRecord): SoundName =>
  READY_SOUNDS[weaponKind(weapon)?.skill ?? 'LongBlade'] ?? 'DrawWeapon';

/** By template: "Both" is two-handed. */
export const weaponHands: Readonly<Record<number, 'Either' | 'Both'>> = Object.freeze(
  Object.fromEntries(WEAPONS.map((weapon) => [weapon.index, weapon.hands])),
);

export const SHIELDS: readonly number[] = Object.freeze([109, 110, 111, 112]);

export const isTwoHanded = (item: ItemRecord): boolean => weaponKind(item)?.hands === 'Both';
export const isBow = (item: ItemRecord | null | undefined): boolean =>
  weaponKind(item)?.flags.includes('b') === true;
export const isShield = (item: ItemRecord | null | undefined): boolean =>
  item ? SHIELDS.includes(usedAs(item)) : false;
