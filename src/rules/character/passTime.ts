/**
 * Applies the passing of time to a character: effects end, diseases work, curses break out, crimes are forgotten. Every
 * clock uses this function.
 */

import type { ActiveEffect, Entity, RacialOverride } from '../entity';
import { forget } from '../law/law';
import { passMinutes } from '../magic/activeEffects';
import { applyDiseases, type Disease, outbreaks } from '../magic/diseases';
import { lycanthropyMagicRound } from '../magic/lycanthropy';
import { mendWorn } from '../magic/useItem';
import { consumeRacialOverridePending } from '../magic/vampirism';
import { reapplyHeldEnchantments } from '../magic/wornEffects';
import { isDead, loseExcess } from './vitals';

export interface Passed {
  /** Effects that ran out. */
  readonly over: readonly ActiveEffect[];
  /** Diseases whose incubation has ended. */
  readonly ill: readonly Disease[];
  /** What the character has turned into. */
  readonly became: RacialOverride | null;
  /** A message for the player. */
  readonly line: string | null;
  readonly died: boolean;
}

/** From one game minute to a later one. A single frame and a whole journey are handled alike. */
export function passTime(entity: Entity, from: number, to: number): Passed {
  const alive = !isDead(entity);
  const over = passMinutes(entity, from, to);
  if (entity.conflux && to >= entity.conflux.confluxUntil) delete entity.conflux;
  const ill = outbreaks(entity, from, to);
  applyDiseases(entity, from, to);
  forget(entity, from, to);
  mendWorn(entity, Math.floor(to) - Math.floor(from));
  // An attack ends the invisibility of a worn ring, and blows use up its shield: both return each hour.
  if (Math.floor(to / 60) > Math.floor(from / 60)) reapplyHeldEnchantments(entity);
  loseExcess(entity);
  const became = consumeRacialOverridePending(entity, to);
  const line = Math.floor(to) > Math.floor(from) ? lycanthropyMagicRound(entity, from, to) : null;
  return { over, ill, became, line, died: alive && isDead(entity) };
}
