/** Extension points of the combat rules: formula overrides, listeners, hooks and the player's guard. */

import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import type { Blow } from './blow';

export type AnyFormula = (...args: never[]) => unknown;

const overrides = new Map<string, AnyFormula>();

/** A formula that can be overridden by its name. */
export function formula<A extends readonly unknown[], R>(
  name: string,
  body: (...args: A) => R,
): (...args: A) => R {
  return (...args) => ((formulaOverride(name) as ((...args: A) => R) | undefined) ?? body)(...args);
}

/** Overrides a formula; null restores the original. */
export function registerFormulaOverride(name: string, replacement: AnyFormula | null): void {
  if (replacement) overrides.set(name, replacement);
  else overrides.delete(name);
}

export function formulaOverride(name: string): AnyFormula | undefined {
  return overrides.get(name);
}

/** A resolved blow, of any attacker. */
export interface AttackResolution {
  readonly attacker: Entity;
  readonly target: Entity;
  readonly blow: Blow;
  /** 0 if it missed or did no damage. */
  readonly damage: number;
}
type AttackListener = (attack: AttackResolution) => void;
/** Receives the damage of a blow before it is final, and returns the new damage. */
export type AttackHook = (attack: AttackResolution) => number;

const resolutionListeners: AttackListener[] = [];
const strikeListeners: AttackListener[] = [];
const struckListeners: AttackListener[] = [];

/** Adds a listener and returns the unsubscribe function. */
const addTo = (list: AttackListener[]) => (listener: AttackListener) => {
  list.push(listener);
  return (): void => {
    const at = list.indexOf(listener);
    if (at >= 0) list.splice(at, 1);
  };
};

export const registerAttackResolutionListener = addTo(resolutionListeners);
export const registerPlayerStrikeListener = addTo(strikeListeners);
export const registerPlayerStruckListener = addTo(struckListeners);

function reportPlayerAttack(attack: AttackResolution): void {
  for (const listener of strikeListeners) listener(attack);
}

export function reportAttack(attack: AttackResolution): void {
  for (const listener of resolutionListeners) listener(attack);
  if (attack.attacker.isPlayer) reportPlayerAttack(attack);
  if (attack.target.isPlayer && attack.damage > 0) for (const listener of struckListeners) listener(attack);
}

const hooks: {
  playerAttack: AttackHook | null;
  playerStruck: AttackHook | null;
} = { playerAttack: null, playerStruck: null };

export function setPlayerAttackHook(hook: AttackHook | null): void {
  hooks.playerAttack = hook;
}

export function setPlayerStruckHook(hook: AttackHook | null): void {
  hooks.playerStruck = hook;
}

/** Passes the damage of a blow through the hooks that apply. */
export function throughHooks(attack: AttackResolution): number {
  let { damage } = attack;
  const run = (hook: AttackHook | null) => {
    if (hook) damage = hook({ ...attack, damage });
  };
  if (attack.attacker.isPlayer) run(hooks.playerAttack);
  if (attack.target.isPlayer && damage > 0) run(hooks.playerStruck);
  return Math.max(0, Math.round(damage));
}

/** A raised shield or weapon that blocks damage. */
export interface PlayerGuard {
  /** Returns the damage that gets through. */
  take(attacker: Entity, damage: number, blow: Blow): number;
}

let guard: PlayerGuard | null = null;

export function setPlayerGuard(next: PlayerGuard | null): void {
  guard = next;
}

/** The damage of a foe's blow on the player after the guard. */
export function throughGuard(attacker: Entity, damage: number, blow: Blow): number {
  return guard && damage > 0 ? Math.max(0, guard.take(attacker, damage, blow)) : damage;
}

type SilverVeto = (attacker: Entity, target: Entity, weapon: ItemRecord) => boolean;
const silverVetoes: SilverVeto[] = [];

/** Adds a test that can prevent the double damage of silver. */
export function registerSilverDoubleVeto(veto: SilverVeto): void {
  silverVetoes.push(veto);
}

export function silverForbidden(attacker: Entity, target: Entity, weapon: ItemRecord): boolean {
  return silverVetoes.some((veto) => veto(attacker, target, weapon));
}

/** Clears everything. Called with the end of the world that registered it. */
export function resetCombatRegistry(): void {
  overrides.clear();
  for (const list of [resolutionListeners, strikeListeners, struckListeners, silverVetoes]) list.length = 0;
  hooks.playerAttack = hooks.playerStruck = null;
  guard = null;
}
