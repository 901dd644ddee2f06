/** Lycanthropy: its start, bonuses, need to kill, and cure. */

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

/** Minimum game minutes between two voluntary transformations. */
export const ONCE_PER_DAY = MINUTES_PER_DAY;
/** Game minutes after a kill before the next one is needed. */
export const NEED_TO_KILL_PERIOD = 15 * MINUTES_PER_DAY;
/** Maximum health lost per minute while a kill is overdue, and its lower limit. */
export const NEED_TO_KILL_HEALTH_LOSS_PER_MINUTE = 0.01;
export const NEED_TO_KILL_HEALTH_LIMIT_MINIMUM = 4;
/** Game minutes between two reminders. The first one comes at once. */
export const NEED_TO_KILL_NOTIFY_ROUNDS = 120;

export const FRIGHTEN_BASE_CHANCE = 30;
export const FRIGHTEN_CHANCE_PER_LEVEL = 3;
export const FRIGHTEN_MIN_CHANCE = 5;
export const FRIGHTEN_MAX_CHANCE = 80;

export const MOVE_SOUND_MIN_SECONDS = 4;
export const MOVE_SOUND_MAX_SECONDS = 20;

/** The active curse; null without one. */
export function liveLycanthropy(character: Entity): RacialOverride | null {
  const override = character.racialOverride;
  return override && !override.ended && override.kind !== 'vampire' ? override : null;
}

export const isTransformedLycanthrope = (character: Entity): boolean =>
  liveLycanthropy(character)?.transformed === true;

/** The foe whose shape each curse gives. */
export const BEAST_FOES = { werewolf: FOE.Werewolf, wereboar: FOE.Wereboar } as const;
export type Beast = keyof typeof BEAST_FOES;

/** The beast whose shape the character has now; null in human form. */
export function beastOf(character: Entity): Beast | null {
  const curse = liveLycanthropy(character);
  return curse?.transformed && curse.kind !== 'vampire' ? curse.kind : null;
}

/** The ring removes the time limit on transformations and the need to kill. */
export const isWearingHircineRing = (character: Entity): boolean => isAffected(character, 'HuntersPeace');

/** Updates the bonuses of beast form. */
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

/** Diseases and infections end with the change into a vampire or lycanthrope. */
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

/** Whether the character can call the beast, once a day or at any time with the ring, or send it away. */
export function mayMorph(character: Entity, now: number): boolean {
  const curse = liveLycanthropy(character);
  if (!curse) return false;
  const rested = curse.changedAt === undefined || now - curse.changedAt >= ONCE_PER_DAY;
  return curse.transformed === true || rested || isWearingHircineRing(character);
}

/** Transforms the character, or back. At full moon always. False if it is not possible now. */
export function morphSelf(character: Entity, now: number, byMoon = false): boolean {
  const curse = liveLycanthropy(character);
  if (!curse || !(byMoon || mayMorph(character, now))) return false;
  if (!curse.transformed) curse.changedAt = now;
  curse.transformed = !curse.transformed;
  lycanthropeAdvantages(character);
  if (curse.transformed) morphHeals(character);
  return true;
}

/** A transformation heals fully. */
export function morphHeals(character: Entity): void {
  heal(character, character.maxHealth);
}

/** Resets the time until the next kill is needed. */
export function updateSatiation(character: Entity, now: number): void {
  const curse = liveLycanthropy(character);
  if (curse) curse.fedAt = now;
}

export const isHungry = (character: Entity, now: number): boolean => {
  const curse = liveLycanthropy(character);
  return curse !== null && !isWearingHircineRing(character) && now - curse.fedAt > NEED_TO_KILL_PERIOD;
};

/** Maximum health, which falls while a kill is overdue, except while the beast is out and hunts. */
export function currentMaxHealth(character: Entity, now: number): number {
  const curse = liveLycanthropy(character);
  if (!curse || curse.transformed || !isHungry(character, now)) return character.maxHealth;
  const lost = (now - curse.fedAt - NEED_TO_KILL_PERIOD) * NEED_TO_KILL_HEALTH_LOSS_PER_MINUTE;
  return Math.max(NEED_TO_KILL_HEALTH_LIMIT_MINIMUM, Math.floor(character.maxHealth - lost));
}

/** Applies the hunger of the time since `from`. Returns a message for the player, or null. */
export function lycanthropyMagicRound(character: Entity, from: number, now: number): string | null {
  const curse = liveLycanthropy(character);
  // Once the ring is taken off, hunger begins slowly instead of catching up.
  if (curse && isWearingHircineRing(character))
    curse.fedAt = Math.max(curse.fedAt, now - NEED_TO_KILL_PERIOD);
  if (!curse || !isHungry(character, now)) return null;
  const most = currentMaxHealth(character, now);
  if (character.health > most) hurt(character, character.health - most);
  const remindersAt = (minute: number) =>
    Math.ceil(Math.max(0, minute - curse.fedAt - NEED_TO_KILL_PERIOD) / NEED_TO_KILL_NOTIFY_ROUNDS);
  return remindersAt(now) > remindersAt(from) ? t('lycanthropy.hunt') : null;
}

export function frightenChance(character: Entity, foe: Entity): number {
  const chance = FRIGHTEN_BASE_CHANCE + (character.level - foe.level) * FRIGHTEN_CHANCE_PER_LEVEL;
  return Math.max(FRIGHTEN_MIN_CHANCE, Math.min(FRIGHTEN_MAX_CHANCE, chance));
}

/** A roar in beast form. Returns the foes that flee. */
export function frightenRoar(character: Entity, near: readonly Entity[], random: RandomSource): Entity[] {
  if (!isTransformedLycanthrope(character)) return [];
  return near.filter((foe) => random() * 100 < frightenChance(character, foe));
}

const FEROCITY = 1.25;
/** Damage of a blow with the bonus of beast form. */
export function onLycanthropeHit(character: Entity, damage: number): number {
  return isTransformedLycanthrope(character) ? Math.round(damage * FEROCITY) : damage;
}

/**
 * In beast form: no crimes are charged, the inventory and conversations are closed, and no people appear in
 * the streets.
 */
export const racialSuppressCrime = isTransformedLycanthrope;
export const racialSuppressInventory = isTransformedLycanthrope;
export const racialSuppressTalk = isTransformedLycanthrope;
export const racialSuppressPopulationSpawns = isTransformedLycanthrope;

const VOICES = 10_000;
const voiceOf = (curse: RacialOverride, which: number) =>
  VOICES + (curse.kind === 'wereboar' ? FOE.Wereboar : FOE.Werewolf) * 10 + which;

/** Sound id of an attack: the voices of the corresponding foes. */
export function lycanthropeAttackVoice(character: Entity): number | null {
  const curse = liveLycanthropy(character);
  return curse?.transformed ? voiceOf(curse, 2) : null;
}

/** The next growl and the seconds until then. */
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

/** Spell records of the data folder may call the name `spellName`. */
type StoredSpell = Partial<SpellRecord> & { readonly spellName?: string };

/** Gives a lycanthrope the transformation spell, unless it is known; false if the spell does not exist. */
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

/** Ends the curse; false if there was none. */
export function cureLycanthropy(character: Entity): boolean {
  const curse = liveLycanthropy(character);
  if (!curse) return false;
  curse.ended = true;
  curse.transformed = false;
  lycanthropeAdvantages(character);
  character.spells = character.spells.filter(({ tag }) => tag !== LYCANTHROPY_SPELL_TAG);
  return true;
}
