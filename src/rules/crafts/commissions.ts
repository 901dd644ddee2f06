/**
 * Pieces that the player asks for on a region's boards. The pay is held for a week meanwhile; a crafter of the region takes
 * the work on, the sooner the better it is paid, and whatever nobody wants to make is paid back.
 */

import { lwRng, pickOf } from '../../core/maths/seed';
import { drawName } from '../character/names';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { HELD_DAYS } from './guildOffice';
import { hasQuality, pieceOf } from './making';
import { RECIPES, type Recipe } from './recipes';
import { payInSilver } from './stores';
import type { OwnCommission, WorkRecord } from './workRecord';

export const MOST_COMMISSIONS = 3;
/** What crafters find fair, beside what the piece is worth: nobody lives by selling on what others make. */
const FAIR = 1.25;
/** Of a fair pay: who offers less than the second finds nobody; and the chance of a day that somebody takes it on. */
const OFFERS = [
  { from: 1, chance: 0.6 },
  { from: 0.75, chance: 0.2 },
] as const;
const RACES = ['breton', 'nord', 'redguard'] as const;

/** What may be commissioned: whole pieces, and nothing that is counted by the dozen. */
export const COMMISSIONED: readonly Recipe[] = RECIPES.filter(hasQuality);

export const recipeOf = ({ recipe }: Pick<OwnCommission, 'recipe'>): Recipe | undefined =>
  COMMISSIONED.find(({ key }) => key === recipe);

export const fairPay = (recipe: Recipe, quality: number): number =>
  Math.round((pieceOf(recipe, quality, '', undefined)?.value ?? 1) * FAIR);

export type CommissionRefusal = 'full' | 'short';

export function commission(
  work: WorkRecord,
  who: Entity,
  wish: Pick<OwnCommission, 'region' | 'quality' | 'pay' | 'day'> & { readonly recipe: Recipe },
): CommissionRefusal | null {
  const { commissions, goods } = work;
  if (commissions.filter(({ state }) => state === 'open' || state === 'filled').length >= MOST_COMMISSIONS)
    return 'full';
  if (!payInSilver(goods, who, wish.pay)) return 'short';
  const id = `${wish.day}.${1 + Math.max(0, ...commissions.map((row) => Number(row.id.split('.')[1])))}`;
  commissions.push({ ...wish, recipe: wish.recipe.key, id, state: 'open', crafter: '' });
  return null;
}

/** What has become of them since one last looked; silver of what nobody took on is back. */
export function passCommissionDays(work: WorkRecord, today: number): void {
  for (const row of work.commissions) {
    const recipe = recipeOf(row);
    // What nobody can make any more, by a later version of the game, is paid back.
    if (!recipe && (row.state === 'open' || row.state === 'filled')) giveBack(work, row, 'withdrawn');
    if (!recipe || row.state !== 'open') continue;
    const until = row.day + HELD_DAYS;
    const share = row.pay / fairPay(recipe, row.quality);
    const chance = OFFERS.find(({ from }) => share >= from)?.chance ?? 0;
    for (let day = row.day + 1; day <= Math.min(today, until) && row.state === 'open'; day++) {
      const random = lwRng('crafter', row.region, row.id, day);
      if (random() >= chance) continue;
      row.state = 'filled';
      row.crafter = drawName(pickOf(random, RACES), random() < 0.5 ? 'female' : 'male', random);
    }
    if (row.state === 'open' && today >= until) giveBack(work, row, 'expired');
  }
  work.commissions = work.commissions.filter(
    ({ state, day }) => state === 'open' || state === 'filled' || today < day + HELD_DAYS * 2,
  );
}

function giveBack(work: WorkRecord, row: OwnCommission, state: 'withdrawn' | 'expired'): void {
  row.state = state;
  work.goods.silver += row.pay;
}

/** False when it was too late. */
export function withdrawCommission(work: WorkRecord, row: OwnCommission): boolean {
  if (row.state !== 'open' || !work.commissions.includes(row)) return false;
  giveBack(work, row, 'withdrawn');
  return true;
}

/** The piece that was made; it can be fetched once. */
export function collectCommission(work: WorkRecord, row: OwnCommission): ItemRecord | null {
  const recipe = recipeOf(row);
  if (row.state !== 'filled' || !recipe || !work.commissions.includes(row)) return null;
  work.commissions.splice(work.commissions.indexOf(row), 1);
  return pieceOf(recipe, row.quality, row.crafter, undefined);
}
