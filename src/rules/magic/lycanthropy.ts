/** The beast within: how the curse begins, what it gives, what it asks for, and how it ends. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { type RandomSource, rollBetween } from '../../core/random';
import { t } from '../../text/textManager';
import { isAffected } from '../character/attributes';
import { heal, hurt, refreshMaxima } from '../character/vitals';
import {
  type Attribute,
  type Entity,
  RANGE,
  type RacialOverride,
  type Skill,
  type SpellRecord,
} from '../entity';
import { endEffects } from './activeEffects';
import { copySpell, spellOf } from './spells';

export const LYCANTHROPY_CURSE_KEY = 'lycanthropy';
const LYCANTHROPY_SPELL_TAG = 'lycanthrope';
export const LYCANTHROPY_SPELL_ID = 92;

export const LYCANTHROPE_STATS: readonly Attribute[] = ['strength', 'agility', 'endurance', 'speed'];
export const LYCANTHROPE_STAT_MOD = 20;
export const LYCANTHROPE_SKILLS: readonly Skill[] = [
  'HandToHand',
  'Dodging',
  'Running',
  'Jumping',
  'Climbing',
];
export const LYCANTHROPE_SKILL_MOD = 20;

/** Game minutes between two changes of one's own will. */
export const ONCE_PER_DAY = MINUTES_PER_DAY;
/** Game minutes after a kill before the beast is hungry again. */
export const NEED_TO_KILL_PERIOD = 15 * MINUTES_PER_DAY;
/** Health that a hungry beast takes off the most one can have, every minute, and where it stops. */
export const NEED_TO_KILL_HEALTH_LOSS_PER_MINUTE = 0.01;
export const NEED_TO_KILL_HEALTH_LIMIT_MINIMUM = 4;
/** Magic rounds between two reminders. */
export const NEED_TO_KILL_NOTIFY_ROUNDS = 120;

export const FRIGHTEN_BASE_CHANCE = 30;
export const FRIGHTEN_CHANCE_PER_LEVEL = 3;
export const FRIGHTEN_MIN_CHANCE = 5;
export const FRIGHTEN_MAX_CHANCE = 80;

export const MOVE_SOUND_MIN_SECONDS = 4;
export const MOVE_SOUND_MAX_SECONDS = 20;

/** The curse, if it lives. */
export function liveLycanthropy(character: Entity): RacialOverride | null {
  const override = character.racialOverride;
  return override && !override.ended && override.kind !== 'vampire' ? override : null;
}

export const isTransformedLycanthrope = (character: Entity): boolean =>
  liveLycanthropy(character)?.transformed === true;

/** The foes whose shapes the curses give. */
export const BEAST_FOES = { werewolf: FOE.Werewolf, wereboar: FOE.Wereboar } as const;
export type Beast = keyof typeof BEAST_FOES;

/** The shape that a lycanthrope is in; null for whoever walks as what they were born. */
export function beastOf(character: Entity): Beast | null {
  const curse = liveLycanthropy(character);
  return curse?.transformed && curse.kind !== 'vampire' ? curse.kind : null;
}

/** The ring lets the beast's bearer choose its hour. */
export const isWearingHircineRing = (character: Entity): boolean => isAffected(character, 'HuntersPeace');

/** What the beast gives while it is out: claws, speed, strength. */
export function lycanthropeAdvantages(character: Entity): void {
  const source = LYCANTHROPY_CURSE_KEY;
  endEffects(character, (effect) => effect.source === source);
  if (!isTransformedLycanthrope(character)) return;
  const common = { source, name: 'Lycanthropy', minutesLeft: null };
  for (const stat of LYCANTHROPE_STATS) {
    character.activeEffects.push({ ...common, kind: 'fortify', stat, magnitude: LYCANTHROPE_STAT_MOD });
  }
  for (const target of LYCANTHROPE_SKILLS) {
    character.activeEffects.push({
      ...common,
      kind: 'fortifySkill',
      target,
      magnitude: LYCANTHROPE_SKILL_MOD,
    });
  }
  refreshMaxima(character);
}

/** Illnesses and infections stay with the life that has ended. */
export function endOldLifeEffects(character: Entity): void {
  endEffects(character, ({ kind }) => kind === 'disease' || kind === 'infection');
  character.timeToBecomeVampireOrWerebeast = 0;
}

export function createLycanthropyCurse(
  character: Entity,
  kind: 'werewolf' | 'wereboar',
  now: number,
): RacialOverride {
  endOldLifeEffects(character);
  const curse: RacialOverride = { kind, since: now, fedAt: now };
  character.racialOverride = curse;
  delete character.racialOverridePending;
  grantLycanthropySpell(character);
  return curse;
}

/**
 * Changes shape: by one's own will once a day, or at any time with the ring; the moon asks nobody. Answers whether it
 * happened.
 */
export function morphSelf(character: Entity, now: number, byMoon = false): boolean {
  const curse = liveLycanthropy(character);
  if (!curse) return false;
  const rested = curse.changedAt === undefined || now - curse.changedAt >= ONCE_PER_DAY;
  if (!curse.transformed && !rested && !byMoon && !isWearingHircineRing(character)) return false;
  if (!curse.transformed) curse.changedAt = now;
  curse.transformed = !curse.transformed;
  lycanthropeAdvantages(character);
  if (curse.transformed) morphHeals(character);
  return true;
}

/** The change closes wounds. */
export function morphHeals(character: Entity): void {
  heal(character, character.maxHealth);
}

/** The beast is quiet again for a while. */
export function updateSatiation(character: Entity, now: number): void {
  const curse = liveLycanthropy(character);
  if (curse) curse.fedAt = now;
}

export const isHungry = (character: Entity, now: number): boolean => {
  const curse = liveLycanthropy(character);
  return curse !== null && !isWearingHircineRing(character) && now - curse.fedAt > NEED_TO_KILL_PERIOD;
};

/** The most health that a hungry beast leaves its bearer. */
export function currentMaxHealth(character: Entity, now: number): number {
  const curse = liveLycanthropy(character);
  if (!curse || !isHungry(character, now)) return character.maxHealth;
  const lost = (now - curse.fedAt - NEED_TO_KILL_PERIOD) * NEED_TO_KILL_HEALTH_LOSS_PER_MINUTE;
  return Math.max(NEED_TO_KILL_HEALTH_LIMIT_MINIMUM, Math.floor(character.maxHealth - lost));
}

/** One round of the curse; answers a line for the player, if there is one. */
export function lycanthropyMagicRound(character: Entity, now: number): string | null {
  if (!isHungry(character, now)) return null;
  const most = currentMaxHealth(character, now);
  if (character.health > most) hurt(character, character.health - most);
  return Math.floor(now) % NEED_TO_KILL_NOTIFY_ROUNDS === 0 ? t('lycanthropy.hunt') : null;
}

export function frightenChance(character: Entity, foe: Entity): number {
  const chance = FRIGHTEN_BASE_CHANCE + (character.level - foe.level) * FRIGHTEN_CHANCE_PER_LEVEL;
  return Math.max(FRIGHTEN_MIN_CHANCE, Math.min(FRIGHTEN_MAX_CHANCE, chance));
}

/** A roar; answers the foes that run from it. */
export function frightenRoar(character: Entity, near: readonly Entity[], random: RandomSource): Entity[] {
  if (!isTransformedLycanthrope(character)) return [];
  return near.filter((foe) => random() * 100 < frightenChance(character, foe));
}

const FEROCITY = 1.25;
/** What the beast makes of a blow of its bearer's. */
export function onLycanthropeHit(character: Entity, damage: number): number {
  return isTransformedLycanthrope(character) ? Math.round(damage * FEROCITY) : damage;
}

/** Nobody charges the beast with a crime, talks to it, or stays in the street. */
export const racialSuppressCrime = isTransformedLycanthrope;
export const racialSuppressInventory = isTransformedLycanthrope;
export const racialSuppressTalk = isTransformedLycanthrope;
export const racialSuppressPopulationSpawns = isTransformedLycanthrope;

const VOICES = 10_000;
const voiceOf = (curse: RacialOverride, which: number) =>
  VOICES + (curse.kind === 'wereboar' ? FOE.Wereboar : FOE.Werewolf) * 10 + which;

/** Sounds of the beast, by the numbers of the creatures' voices. */
export function lycanthropeAttackVoice(character: Entity): number | null {
  const curse = liveLycanthropy(character);
  return curse?.transformed ? voiceOf(curse, 2) : null;
}

/** The next growl under way and the seconds until it comes. */
export function lycanthropeMoveSound(
  character: Entity,
  random: RandomSource,
): { readonly sound: number; readonly seconds: number } | null {
  const curse = liveLycanthropy(character);
  if (!curse?.transformed) return null;
  return {
    sound: voiceOf(curse, 1),
    seconds: rollBetween(random, MOVE_SOUND_MIN_SECONDS, MOVE_SOUND_MAX_SECONDS),
  };
}

/** How a spell record of the data folder names itself. */
type StoredSpell = Partial<SpellRecord> & { readonly spellName?: string };

/** Gives a lycanthrope the spell that changes shape, once; false when there is no such spell to give. */
export function grantLycanthropySpell(
  character: Entity,
  recordOf: (id: number) => StoredSpell | undefined = spellOf,
): boolean {
  character.spells ??= [];
  if (character.spells.some(({ tag }) => tag === LYCANTHROPY_SPELL_TAG)) return true;
  const record = recordOf(LYCANTHROPY_SPELL_ID);
  if (!record) {
    console.warn('[lycanthropy] SPELLS.STD 92 unavailable - the free spell is not granted');
    return false;
  }
  const name = (record.name ?? record.spellName ?? 'Lycanthropy').replace(/^!/, '');
  const spell = { element: 4, rangeType: RANGE.self, icon: 0, effects: [], ...record, name };
  character.spells.push({
    ...copySpell(spell),
    tag: LYCANTHROPY_SPELL_TAG,
    custom: true,
    minimumCastingCost: true,
  });
  return true;
}

export interface CureOptions {
  readonly nowMinutes?: number;
  /** Lets time pass while the cured one sleeps it off. */
  readonly advanceMinutes?: (minutes: number) => void;
  /** Draws the face anew. */
  readonly refreshHead?: () => void;
}

const SLEEPS_IT_OFF = 8 * 60;

/** Ends the curse; answers whether there was one. */
export function cureLycanthropy(character: Entity, options: CureOptions = {}): boolean {
  const curse = liveLycanthropy(character);
  if (!curse) return false;
  const wasOut = curse.transformed === true;
  curse.ended = true;
  curse.transformed = false;
  lycanthropeAdvantages(character);
  character.spells = character.spells.filter(({ tag }) => tag !== LYCANTHROPY_SPELL_TAG);
  if (wasOut) options.advanceMinutes?.(SLEEPS_IT_OFF);
  options.refreshHead?.();
  return true;
}
