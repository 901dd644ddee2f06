/**
 * Care of horse and wagon: feeding builds up the horse's bond; the wagon wears with the distance and can be
 * repaired.
 */

import { t } from '../../text/textManager';
import type { Entity } from '../entity';
import { hasWagon } from '../items/carry';
import type { ItemRecord } from '../items/item';
import { registerItemUse } from '../items/itemUses';
import { takeFromList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import type { Upkeep } from '../lifeRecords';

/** `off` has no effects, `boons` only bonuses, `hard` also penalties. */
export type UpkeepRule = 'off' | 'boons' | 'hard';

export const upkeepOf = (entity: Entity, now: number): Upkeep => {
  entity.upkeep ??= { fedAt: now, bond: 0, wear: 0 };
  return entity.upkeep;
};

/** Game minutes since the last feeding. */
const HUNGRY_AFTER = 36 * 60;
const STARVING_AFTER = 96 * 60;
const BOND_PER_MEAL = 4;
const MEAL_INTERVAL = 6 * 60;

export type HorseState = 'fed' | 'hungry' | 'starving';
export function horseState({ fedAt }: Upkeep, now: number): HorseState {
  const minutes = now - fedAt;
  if (minutes < HUNGRY_AFTER) return 'fed';
  return minutes < STARVING_AFTER ? 'hungry' : 'starving';
}

export type WagonState = 'sound' | 'worn' | 'rickety' | 'failing' | 'broken';
export function wagonState({ wear }: Upkeep): WagonState {
  if (wear < 20) return 'sound';
  if (wear < 55) return 'worn';
  if (wear < 85) return 'rickety';
  return wear < 100 ? 'failing' : 'broken';
}

/** Speed factor by the horse's care. Only the hard rule makes it slower than 1. */
export function horseFactor(upkeep: Upkeep, now: number, rule: UpkeepRule): number {
  if (rule === 'off') return 1;
  const state = horseState(upkeep, now);
  const fond = 1 + (upkeep.bond / 100) * 0.25;
  if (rule === 'boons') return state === 'fed' ? fond : 1;
  return state === 'fed' ? fond : state === 'hungry' ? 0.85 : 0.6;
}

export function wagonFactor(upkeep: Upkeep, rule: UpkeepRule): number {
  const state = wagonState(upkeep);
  if (rule === 'off') return 1;
  if (state === 'sound') return 1.1;
  if (rule === 'boons') return 1;
  return { worn: 1, rickety: 0.85, failing: 0.65, broken: 0 }[state];
}

/** Metres after which a new wagon is worn out. */
const WAGON_LIFE_M = 400_000;
export function rollWagon(upkeep: Upkeep, metres: number): void {
  upkeep.wear = Math.min(100, upkeep.wear + (metres / WAGON_LIFE_M) * 100);
}

// --- Oats and repair kit

export type UpkeepDeed = 'feed' | 'kit';
export interface UpkeepArguments {
  readonly from: ItemRecord[];
  readonly piece: ItemRecord;
  /** Whether a horse and a wagon are close enough. */
  readonly horse?: boolean;
  readonly wagon?: boolean;
}
/** Carries out the care. Returns a message. */
export type UpkeepEngine = (deed: UpkeepDeed, given: UpkeepArguments) => { readonly text: string };

export interface UpkeepHooks {
  reach(): Pick<UpkeepArguments, 'horse' | 'wagon'>;
  horseCare(): boolean;
  wagonUpkeep(): boolean;
}

/** Returns the function that removes the uses again. */
export function registerUpkeepItems(engine: UpkeepEngine, hooks: UpkeepHooks): () => void {
  const register = (name: string, deed: UpkeepDeed, isOn: () => boolean) =>
    registerItemUse(templateNamed(name).index, {
      isUsable: isOn,
      use: (piece, from) =>
        isOn() ? { kind: 'upkeep', text: engine(deed, { ...hooks.reach(), from, piece }).text } : null,
    });
  const undo = [
    register('Oats', 'feed', hooks.horseCare),
    register('Wagon Repair Kit', 'kit', hooks.wagonUpkeep),
  ];
  return () => {
    for (const remove of undo) remove();
  };
}

/** The default engine: feeds the owner's horse and repairs the owner's wagon. */
export function upkeepEngine(owner: () => Entity, now: () => number): UpkeepEngine {
  return (deed, { horse, wagon, from, piece }) => {
    const upkeep = upkeepOf(owner(), now());
    if (deed === 'feed') {
      if (!horse) return { text: t('upkeep.noHorse') };
      if (now() - upkeep.fedAt < MEAL_INTERVAL) return { text: t('upkeep.full') };
      takeFromList(from, piece, 1);
      upkeep.fedAt = now();
      upkeep.bond = Math.min(100, upkeep.bond + BOND_PER_MEAL);
      return { text: t('upkeep.fed') };
    }
    if (!wagon) return { text: t(hasWagon(owner()) ? 'ride.wagonFar' : 'upkeep.noWagon') };
    if (wagonState(upkeep) === 'sound') return { text: t('upkeep.sound') };
    takeFromList(from, piece, 1);
    upkeep.wear = 0;
    return { text: t('upkeep.mended') };
  };
}
