/** Cures vampirism, lycanthropy and their infections at every stage. */

import type { ActiveEffect, Entity } from '../entity';
import { endEffects } from './activeEffects';
import { cureLycanthropy } from './lycanthropy';
import { cureVampirism } from './vampirism';

export interface CureResult {
  /** The character was a vampire. */
  readonly vampire: boolean;
  readonly were: boolean;
  /** Number of infections that had not broken out yet. */
  readonly blood: number;
}

const BLOOD = /vamp|lycan|were/i;

const isBloodInfection = ({ kind, source, name }: ActiveEffect) =>
  kind === 'infection' && (BLOOD.test(source) || BLOOD.test(name));

/** Ends blood infections that have not broken out yet. Returns their number. */
export function cleanseBlood(character: Entity): number {
  const blood = endEffects(character, isBloodInfection);
  if (blood > 0) {
    character.timeToBecomeVampireOrWerebeast = 0;
    delete character.racialOverridePending;
  }
  return blood;
}

export const hasBloodInfection = ({ activeEffects }: Entity): boolean =>
  activeEffects.some((effect) => !effect.ended && isBloodInfection(effect));

export function cureInfections(character: Entity): CureResult {
  const blood = cleanseBlood(character);
  return { blood, were: cureLycanthropy(character), vampire: cureVampirism(character) };
}
