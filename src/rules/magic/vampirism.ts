/** Vampirism: bonuses, damage in sunlight, and the need to feed. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { pick } from '../../core/random';
import { hurt, refreshMaxima } from '../character/vitals';
import type { Attribute, Entity, RacialOverride, Skill } from '../entity';
import { FACTIONS, type Faction } from '../guilds/factions';
import { endEffects } from './activeEffects';
import { createLycanthropyCurse, endOldLifeEffects } from './lycanthropy';

const SOURCE = 'vampirism';
const GIFTS: readonly Attribute[] = [
  'strength',
  'willpower',
  'agility',
  'endurance',
  'personality',
  'speed',
  'luck',
];
const GIFT = 20;
const SKILLS: readonly Skill[] = [
  'Jumping',
  'Running',
  'Stealth',
  'CriticalStrike',
  'Climbing',
  'HandToHand',
];
const SKILL_GIFT = 30;
/** Fraction of the maximum health that a minute of sunlight costs. */
const SUN_PER_MINUTE = 1 / 20;

export function liveVampirism(character: Entity): RacialOverride | null {
  const override = character.racialOverride;
  return override?.kind === 'vampire' && !override.ended ? override : null;
}

const CLANS = FACTIONS.filter(({ kind }) => kind === 'clan');

/** The vampire's clan, chosen at random. Also after a cure, as the texts of running quests still name it. */
export function clanOf({ racialOverride: curse }: Entity): Faction | null {
  if (curse?.kind !== 'vampire') return null;
  const known = CLANS.find(({ id }) => id === curse.clan);
  // Vampires of older saves have no stored clan.
  return known ?? CLANS[Math.floor(curse.since ?? 0) % CLANS.length] ?? null;
}

export function createVampirism(character: Entity, now: number): RacialOverride {
  endOldLifeEffects(character);
  const clan = pick(Math.random, CLANS).id;
  const curse: RacialOverride = { kind: 'vampire', immuneParalysis: true, since: now, fedAt: now, clan };
  character.racialOverride = curse;
  delete character.racialOverridePending;
  const common = { source: SOURCE, name: 'Vampirism', minutesLeft: null };
  for (const stat of GIFTS)
    character.activeEffects.push({ ...common, kind: 'fortify', stat, magnitude: GIFT });
  for (const target of SKILLS) {
    character.activeEffects.push({ ...common, kind: 'fortifySkill', target, magnitude: SKILL_GIFT });
  }
  refreshMaxima(character);
  return curse;
}

/** A vampire who has not fed for a day cannot rest. */
export const isThirsty = (character: Entity, now: number): boolean => {
  const curse = liveVampirism(character);
  return curse !== null && now - curse.fedAt > MINUTES_PER_DAY;
};

export function feed(character: Entity, now: number): void {
  const curse = liveVampirism(character);
  if (curse) curse.fedAt = now;
}

/** Applies minutes of sunlight; true if they killed the vampire. */
export function standInSun(character: Entity, minutes: number): boolean {
  const lost = Math.max(1, Math.round(character.maxHealth * SUN_PER_MINUTE * minutes));
  return liveVampirism(character) !== null && hurt(character, lost);
}

export function cureVampirism(character: Entity): boolean {
  const curse = liveVampirism(character);
  if (!curse) return false;
  curse.ended = true;
  endEffects(character, ({ source }) => source === SOURCE);
  return true;
}

/**
 * Turns the character into a vampire or lycanthrope if the infection is due. Returns the new state, or null.
 * A timer of 0 means that there is no infection.
 */
export function consumeRacialOverridePending(character: Entity, now: number): RacialOverride | null {
  const due = character.timeToBecomeVampireOrWerebeast;
  if (due <= 0 || now < due) return null;
  const kind = character.racialOverridePending;
  character.timeToBecomeVampireOrWerebeast = 0;
  if (!kind) return null;
  return kind === 'vampire' ? createVampirism(character, now) : createLycanthropyCurse(character, kind, now);
}
