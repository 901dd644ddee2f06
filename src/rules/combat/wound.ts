/** Applies a blow that has hit: magical shields, damage, and infections. */

import { FOE } from '../../core/codes/foes';
import type { RandomSource } from '../../core/random';
import { totalOf } from '../character/attributes';
import { hurt, isDead } from '../character/vitals';
import type { Entity } from '../entity';
import { foeRow } from '../foes/foeTable';
import { addEffect, endCalm, endEffects } from '../magic/activeEffects';
import type { SpellOutcome } from '../magic/cast';
import { contractDisease, contractLineage } from '../magic/diseases';
import { isParalysisImmune, toleranceFactor } from '../magic/immunities';
import { inflictPoison } from '../magic/poisons';
import { strikeSpells } from '../magic/useItem';
import type { Blow } from './blow';
import { throughGuard } from './registry';

/** Percent chance that a wound causes what the foe's row lists; diseases use `illness`. */
const INFLICT_CHANCE = { paralysis: 6, poison: 6, vampirism: 1, lycanthropy: 1, illness: 2 } as const;

const inflictChance = (what: string): number =>
  what in INFLICT_CHANCE ? INFLICT_CHANCE[what as keyof typeof INFLICT_CHANCE] : INFLICT_CHANCE.illness;

/** Game minutes, five seconds of real time. */
const BITE_HOLDS_MINUTES = 1;
/** Index of the poison that foes use. */
const VENOM = 0;

export interface Wound {
  /** Health lost, after guard and shields. */
  readonly lost: number;
  /** Health that the attacker lost through an enchantment of the target. */
  readonly returned: number;
  readonly killed: boolean;
  /** Infection of the wound: paralysis, poison, or a disease's number. */
  readonly inflicted?: string;
  /** What the weapon's spells have done. */
  readonly spells: readonly SpellOutcome[];
}

/** Magical shields absorb damage until they are used up. */
function throughShields(target: Entity, damage: number): number {
  let left = damage;
  for (const shield of target.activeEffects) {
    if (shield.kind !== 'shield' || shield.ended) continue;
    const taken = Math.min(shield.magnitude, left);
    shield.magnitude -= taken;
    left -= taken;
  }
  endEffects(target, ({ kind, magnitude }) => kind === 'shield' && magnitude <= 0);
  return left;
}

function inflict(attacker: Entity, target: Entity, now: number, random: RandomSource): string | undefined {
  if (attacker.race || attacker.careerIndex < 0) return undefined;
  const { inflicts } = foeRow(attacker.careerIndex);
  if (!inflicts || random() * 100 >= inflictChance(inflicts)) return undefined;
  if (inflicts === 'paralysis') {
    if (isParalysisImmune(target)) return undefined;
    addEffect(target, {
      kind: 'paralyze',
      source: `bite:${attacker.name}`,
      name: 'Paralysed',
      magnitude: 0,
      minutesLeft: BITE_HOLDS_MINUTES * toleranceFactor(target, 'Paralysis'),
      by: attacker.name,
    });
    return inflicts;
  }
  if (inflicts === 'poison') return inflictPoison(target, VENOM, random) ? inflicts : undefined;
  if (inflicts === 'vampirism' || inflicts === 'lycanthropy') {
    const kind =
      inflicts === 'vampirism' ? 'vampire' : attacker.careerIndex === FOE.Wereboar ? 'wereboar' : 'werewolf';
    return contractLineage(target, kind, now) ? inflicts : undefined;
  }
  return contractDisease(target, Number(inflicts), now, random) ? inflicts : undefined;
}

/** Applies the damage of a resolved blow to its target. */
export function wound(
  attacker: Entity,
  target: Entity,
  damage: number,
  blow: Blow,
  now = 0,
  random: RandomSource = Math.random,
): Wound {
  const met = target.isPlayer ? throughGuard(attacker, damage, blow) : damage;
  const lost = Math.round(throughShields(target, met));
  if (lost <= 0) return { lost: 0, returned: 0, killed: false, spells: [] };
  endCalm(target);
  const returned = Math.round((lost * totalOf(target, 'ReturnsHarm')) / 100);
  if (returned > 0) hurt(attacker, returned);
  const alive = !isDead(target);
  hurt(target, lost);
  const spells = blow.weapon ? strikeSpells(attacker, target, blow.weapon, random) : [];
  const killed = alive && isDead(target);
  const inflicted = target.isPlayer && !isDead(target) ? inflict(attacker, target, now, random) : undefined;
  return { lost, returned, killed, spells, ...(inflicted ? { inflicted } : {}) };
}
