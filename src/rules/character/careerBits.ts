/**
 * A class stores its abilities, spell points and bonuses against foes in two bit fields. They are read and
 * written here.
 */

export const ABILITIES = [
  'RapidHealing',
  'AcuteHearing',
  'Athleticism',
  'AdrenalineRush',
  'SpellAbsorption',
  'StuntedMagicka',
] as const;
export type Ability = (typeof ABILITIES)[number];

/** Spell points per point of intelligence. The index is stored above the ability bits. */
const MULTIPLIERS: readonly number[] = [0.5, 1, 1.5, 1.75, 2, 3];
const MULTIPLIER_SHIFT = 12;
/** No abilities, and one spell point per point of intelligence. */
export const DEFAULT_ABILITY_BITS = 1 << MULTIPLIER_SHIFT;

export function abilityBits(abilities: readonly Ability[], multiplier: number): number {
  const code = MULTIPLIERS.indexOf(multiplier);
  if (code < 0) throw new Error(`no class has ${multiplier} spell points for each point of intelligence`);
  return abilities.reduce(
    (bits, ability) => bits | (1 << ABILITIES.indexOf(ability)),
    code << MULTIPLIER_SHIFT,
  );
}

export function spellPointMultiplier(bits: number = DEFAULT_ABILITY_BITS): number {
  return MULTIPLIERS[(bits >> MULTIPLIER_SHIFT) & 7] ?? 1;
}

export function hasAbility(
  career: { readonly abilityFlagsAndSpellPointsBitfield?: number },
  ability: Ability,
): boolean {
  const bits = career.abilityFlagsAndSpellPointsBitfield ?? DEFAULT_ABILITY_BITS;
  return (bits & (1 << ABILITIES.indexOf(ability))) !== 0;
}

export const ENEMY_GROUPS = { None: 0, Undead: 1, Daedra: 2, Animals: 3, Humanoid: 4 } as const;
export type EnemyGroup = (typeof ENEMY_GROUPS)[keyof typeof ENEMY_GROUPS];

/** Percent per level that a bonus or a phobia counts. */
const FAVOUR = 1;
const PENALTY_SHIFT = 8;

export function attackModifierBits(bonus: readonly EnemyGroup[], penalty: readonly EnemyGroup[]): number {
  let bits = 0;
  for (const group of bonus) bits |= 1 << group;
  for (const group of penalty) bits |= 1 << (group + PENALTY_SHIFT);
  return bits;
}

/** What a class's flags give against a group of foes: positive for a bonus, negative for a penalty. */
export function careerAttackModifier(flags: number, group: EnemyGroup): number {
  if (group === ENEMY_GROUPS.None) return 0;
  const bonus = flags & (1 << group) ? FAVOUR : 0;
  const penalty = flags & (1 << (group + PENALTY_SHIFT)) ? FAVOUR : 0;
  return bonus - penalty;
}
