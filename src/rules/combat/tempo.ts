/** How quickly blows follow each other. */

import { attributeOf } from '../character/attributes';
import type { Entity } from '../entity';
import { SLOT } from '../items/equipSlots';
import type { ItemRecord } from '../items/item';
import { templateOf } from '../items/templates';
import { BARE_HANDS, isTwoHanded, weaponKind } from '../items/weapons';
import { switches } from '../switches';
import { formula } from './registry';

/** What decides how fast a melee swing is. */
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

/** Reads off an attacker what the swing-speed rule needs; null without an attacker. */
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
/** Kilograms that an average arm swings without slowing down; a strong one swings more. */
const EASY_WEIGHT = 3;
const SLOWER_PER_KG = 0.05;

/** How fast a swing is against an average arm with a light weapon: 1 as fast, 1.5 half as fast again. */
export const swingSpeed = formula('swingSpeed', (inputs: SwingInputs): number => {
  const quick = 1 + (inputs.liveSpeed - AVERAGE) / 125;
  const easy = (EASY_WEIGHT * (inputs.twoHanded ? 1.6 : 1) * inputs.liveStrength) / AVERAGE;
  const burden = Math.max(0, (inputs.weaponWeight ?? 0) - easy);
  return Math.max(0.5, Math.min(2, quick - burden * SLOWER_PER_KG));
});

/** Seconds from one blow of an entity to its next with what it holds. */
export function secondsBetweenBlows(entity: Entity, weapon: ItemRecord | null): number {
  const kind = weaponKind(weapon) ?? BARE_HANDS;
  const inputs = weaponSwingInputs(attributeOf(entity, 'speed'), {
    entity,
    usingRightHand: entity.equip.slots[SLOT.LeftHand] !== weapon,
    weaponType: weapon ? 'Weapon' : 'Melee',
  });
  return kind.tempo / (inputs ? swingSpeed(inputs) : 1);
}

/** Foes leave a moment between their blows in which one can answer. */
const FOE_PAUSE = 1.6;
const FOE_PAUSE_PER_LEVEL = 0.02;
const FOE_LEAST_PAUSE = 1.1;

/** Seconds from one blow of a foe to its next. */
export const foeSecondsBetweenBlows = formula('foeSecondsBetweenBlows', (foe: Entity): number =>
  Math.max(FOE_LEAST_PAUSE, FOE_PAUSE - foe.level * FOE_PAUSE_PER_LEVEL),
);
