/** Time between blows. */

import { attributeOf } from '../character/attributes';
import type { Entity } from '../entity';
import { SLOT } from '../items/equipSlots';
import type { ItemRecord } from '../items/item';
import { templateOf } from '../items/templates';
import { BARE_HANDS, isTwoHanded, weaponKind } from '../items/weapons';
import { switches } from '../switches';
import { formula } from './registry';

/** Input of the swing speed formula. */
export interface SwingInputs {
  readonly liveSpeed: number;
  readonly liveStrength: number;
  /** Kilograms; null for bare hands. */
  readonly weaponWeight: number | null;
  readonly melee: boolean;
  readonly weaponType: string;
  readonly twoHanded: boolean;
}

export interface SwingQuestion {
  readonly entity: Entity | null;
  /** False for the left hand. */
  readonly usingRightHand: boolean;
  /** "Melee" for bare hands. */
  readonly weaponType: string;
}

/** The input for an attacker; null without one, or if the rule is off. */
export function weaponSwingInputs(liveSpeed: number, question: SwingQuestion): SwingInputs | null {
  const { entity, usingRightHand, weaponType } = question;
  if (!switches.swingSpeed || !entity) return null;
  const hand = usingRightHand === false ? SLOT.LeftHand : SLOT.RightHand;
  const weapon = weaponType === 'Melee' ? null : (entity.equip.slots[hand] ?? null);
  return {
    liveSpeed,
    liveStrength: attributeOf(entity, 'strength'),
    weaponWeight: weapon ? (templateOf(weapon.templateIndex)?.baseWeight ?? 0) : null,
    melee: weapon === null,
    weaponType,
    twoHanded: weapon !== null && isTwoHanded(weapon),
  };
}

const AVERAGE = 50;
/** Kilograms that a character of average strength swings without slowing down. */
const EASY_WEIGHT_KG = 3;
const SLOWER_PER_KG = 0.05;

/** Swing speed as a factor of an average character's with a light weapon. */
export const swingSpeed = formula('swingSpeed', (inputs: SwingInputs): number => {
  const quick = 1 + (inputs.liveSpeed - AVERAGE) / 125;
  const easy = (EASY_WEIGHT_KG * (inputs.twoHanded ? 1.6 : 1) * inputs.liveStrength) / AVERAGE;
  const burden = Math.max(0, (inputs.weaponWeight ?? 0) - easy);
  return Math.max(0.5, Math.min(2, quick - burden * SLOWER_PER_KG));
});

/** Seconds between an entity's blows with a weapon. */
export function secondsBetweenBlows(entity: Entity, weapon: ItemRecord | null): number {
  const kind = weaponKind(weapon) ?? BARE_HANDS;
  const inputs = weaponSwingInputs(attributeOf(entity, 'speed'), {
    entity,
    usingRightHand: entity.equip.slots[SLOT.LeftHand] !== weapon,
    weaponType: weapon ? 'Weapon' : 'Melee',
  });
  return kind.tempo / (inputs ? swingSpeed(inputs) : 1);
}

/** Foes pause between blows, so that the player can react. */
const FOE_PAUSE = 1.6;
const FOE_PAUSE_PER_LEVEL = 0.02;
const FOE_MIN_PAUSE = 1.1;

/** Seconds between a foe's blows. */
export const foeSecondsBetweenBlows = formula('foeSecondsBetweenBlows', (foe: Entity): number =>
  Math.max(FOE_MIN_PAUSE, FOE_PAUSE - foe.level * FOE_PAUSE_PER_LEVEL),
);
