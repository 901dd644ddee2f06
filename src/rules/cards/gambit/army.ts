/** Units of the army game, their costs, and armies. */

import crownsCsv from '../../../../data/tables/gambitCrowns.csv?raw';
import unitsCsv from '../../../../data/tables/gambitUnits.csv?raw';
import { pick, type RandomSource } from '../../../core/random';
import { oneOf, readTable, text, whole } from '../../../core/table';
import { translate } from '../../../text/textManager';

const ROWS = readTable('gambitUnits', unitsCsv, {
  id: text,
  level: whole,
  health: whole,
  attack: whole,
  reach: oneOf(['melee', 'ranged']),
});

/** Price increase of ranged units, as a fraction. */
export const RANGED_SURCHARGE = 0.3;
export const MAX_UNITS = 6;
/** Points for the player's army, and number of potions. */
export const OWN_ARMY = { points: 30, potions: 2 } as const;

export type Unit = (typeof ROWS)[number] & { readonly cost: number };

const UNITS: readonly Unit[] = ROWS.map((row) => ({
  ...row,
  cost: Math.max(
    1,
    Math.round(((row.health + row.attack * 3) / 15) * (row.reach === 'ranged' ? 1 + RANGED_SURCHARGE : 1)),
  ),
}));

export const KING = UNITS[0]!;
export const RECRUITS = UNITS.slice(1);

/** Names and portraits of kings. All of them play alike. */
export const CROWNS = readTable('gambitCrowns', crownsCsv, {
  king: text,
  land: text,
  race: text,
  face: whole,
});
export type Crown = (typeof CROWNS)[number];

const landKey = ({ king }: Crown): string => `cards.kingsGambit.land.${king}`;

/** The kings' countries by their text keys. */
export const crownLands = CROWNS.map((crown) => [landKey(crown), crown.land] as const);

export const landName = (crown: Crown): string => translate(landKey(crown), crown.land);
/** Default kings. */
export const DEFAULT_CROWNS = [CROWNS[3]!, CROWNS[0]!] as const;

export function unitOf(id: string): Unit {
  const unit = UNITS.find((one) => one.id === id);
  if (!unit) throw new Error(`[cards] there is no unit called ${id}`);
  return unit;
}

export const costOf = (army: readonly string[]): number => army.reduce((sum, id) => sum + unitOf(id).cost, 0);

export type ArmyRefusal = 'empty' | 'units' | 'points';

export function armyRefusal(army: readonly string[], points: number): ArmyRefusal | null {
  if (army.length === 0) return 'empty';
  if (army.length > MAX_UNITS) return 'units';
  return costOf(army) > points ? 'points' : null;
}

/** Fills an army with random units that cost about as much as is left for each place, so that few points remain. */
export function autoFill(army: readonly string[], points: number, random: RandomSource): string[] {
  const full = [...army];
  while (full.length < MAX_UNITS) {
    const left = points - costOf(full);
    const fair = left / (MAX_UNITS - full.length);
    const fitting = RECRUITS.filter(({ cost }) => cost <= Math.min(left, Math.max(3, fair * 1.7)));
    if (fitting.length === 0) break;
    const strong = fitting.filter(({ cost }) => cost >= fair * 0.7);
    full.push(pick(random, strong.length > 0 ? strong : fitting).id);
  }
  return full;
}
