/** Experience for crafting an item, with its texts on the craft page and after the work. */

import { t } from '../../text/textManager';

export interface CraftPiece {
  readonly tier: number;
  /** Made only of bought cloth: there is no bonus for the first one. */
  readonly shopClothOnly?: boolean;
  /** An intermediate product: sawn, smelted or tanned. */
  readonly refined?: boolean;
  /** The craft has no harder work before mastery: this teaches the same at every rank. */
  readonly isOnlyWork?: boolean;
  /** Factor from the help of the town's apothecary. */
  readonly helped?: number;
}

export interface CraftResult {
  readonly xp?: unknown;
  /** The first item of its kind and tier. */
  readonly first?: boolean;
}

const XP_PER_TIER = 20;
const FIRST_TIME_FACTOR = 2;
const REFINED_FACTOR = 0.35;

/** Experience for an item. It falls with the levels that the crafter is above its tier. */
export function pieceXp(
  { tier, refined, isOnlyWork, helped = 1 }: CraftPiece,
  standing: number,
  first: boolean,
): number {
  const stale = isOnlyWork ? 1 : Math.max(0.25, 1 - Math.max(0, standing - tier) * 0.15);
  return Math.round(
    XP_PER_TIER *
      Math.max(1, tier) *
      stale *
      (first ? FIRST_TIME_FACTOR : 1) *
      (refined ? REFINED_FACTOR : 1) *
      helped,
  );
}

/** Text before the work. */
export function craftXpText(piece: CraftPiece, standing: number, profession: string): string {
  const xp = pieceXp(piece, standing, false);
  if (piece.shopClothOnly) return t('prof.page.craft.xpShop', { xp, profession });
  return t('prof.page.craft.xpFirst', { xp, profession, more: pieceXp(piece, standing, true) - xp });
}

/** Text after the work. */
export function craftResultText(piece: CraftPiece | null, result: CraftResult, profession: string): string {
  const xp = typeof result.xp === 'number' && Number.isFinite(result.xp) ? result.xp : 0;
  if (!piece || !result.first) return t('prof.craft.xp', { xp, profession });
  return t(piece.shopClothOnly ? 'prof.craft.xpFirstShop' : 'prof.craft.xpFirst', { xp, profession });
}
