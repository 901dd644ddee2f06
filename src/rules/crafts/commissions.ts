/**
 * Commissions: items that the player orders on a region's boards. The pay is held for a week. A crafter of
 * the region may take the job, sooner for higher pay; otherwise the pay is returned.
 */

import { lwRng } from '../../core/maths/seed';
import { drawTownsperson } from '../character/names';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { ORDER_DAYS } from './guildOffice';
import { hasQuality, pieceOf } from './making';
import { RECIPES, type Recipe } from './recipes';
import { payInSilver } from './stores';
import type { OwnCommission, WorkRecord } from './workRecord';

export const MAX_COMMISSIONS = 3;
/** The fair pay as a factor of the item's value, so that reselling makes no profit. */
const FAIR_PAY_FACTOR = 1.25;
/**
 * Chance per day that somebody takes the job, by the offer as a fraction of the fair pay. Below the lowest
 * row, nobody does.
 */
const OFFERS = [
  { from: 1, chance: 0.6 },
  { from: 0.75, chance: 0.2 },
] as const;

/** What can be ordered: single items that have a quality. */
export const COMMISSIONED: readonly Recipe[] = RECIPES.filter(hasQuality);

export const recipeOf = ({ recipe }: Pick<OwnCommission, 'recipe'>): Recipe | undefined =>
  COMMISSIONED.find(({ key }) => key === recipe);

export const fairPay = (recipe: Recipe, quality: number): number =>
  Math.round((pieceOf(recipe, quality, '', undefined)?.value ?? 1) * FAIR_PAY_FACTOR);

export type CommissionRefusal = 'full' | 'short';

export function commission(
  work: WorkRecord,
  who: Entity,
  wish: Pick<OwnCommission, 'region' | 'quality' | 'pay' | 'day'> & { readonly recipe: Recipe },
): CommissionRefusal | null {
  const { commissions, goods } = work;
  if (commissions.filter(({ state }) => state === 'open' || state === 'filled').length >= MAX_COMMISSIONS)
    return 'full';
  if (!payInSilver(goods, who, wish.pay)) return 'short';
  const id = `${wish.day}.${1 + Math.max(0, ...commissions.map((row) => Number(row.id.split('.')[1])))}`;
  commissions.push({ ...wish, recipe: wish.recipe.key, id, state: 'open', crafter: '' });
  return null;
}

/** Updates the commissions to today. The pay for those that nobody took is returned. */
export function passCommissionDays(work: WorkRecord, today: number): void {
  for (const row of work.commissions) {
    const recipe = recipeOf(row);
    // A recipe that no longer exists in this version of the game: return the pay.
    if (!recipe && (row.state === 'open' || row.state === 'filled')) refund(work, row, 'withdrawn');
    if (!recipe || row.state !== 'open') continue;
    const until = row.day + ORDER_DAYS;
    const share = row.pay / fairPay(recipe, row.quality);
    const chance = OFFERS.find(({ from }) => share >= from)?.chance ?? 0;
    for (let day = row.day + 1; day <= Math.min(today, until) && row.state === 'open'; day++) {
      const random = lwRng('crafter', row.region, row.id, day);
      if (random() >= chance) continue;
      row.state = 'filled';
      row.crafter = drawTownsperson(random);
    }
    if (row.state === 'open' && today >= until) refund(work, row, 'expired');
  }
  work.commissions = work.commissions.filter(
    ({ state, day }) => state === 'open' || state === 'filled' || today < day + ORDER_DAYS * 2,
  );
}

function refund(work: WorkRecord, row: OwnCommission, state: 'withdrawn' | 'expired'): void {
  row.state = state;
  work.goods.silver += row.pay;
}

/** False if it is no longer open. */
export function withdrawCommission(work: WorkRecord, row: OwnCommission): boolean {
  if (row.state !== 'open' || !work.commissions.includes(row)) return false;
  refund(work, row, 'withdrawn');
  return true;
}

/** Hands over the finished item, once. */
export function collectCommission(work: WorkRecord, row: OwnCommission): ItemRecord | null {
  const recipe = recipeOf(row);
  if (row.state !== 'filled' || !recipe || !work.commissions.includes(row)) return null;
  work.commissions.splice(work.commissions.indexOf(row), 1);
  return pieceOf(recipe, row.quality, row.crafter, undefined);
}
