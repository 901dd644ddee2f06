/** What a piece of craft work teaches, in the words of the craft page and of the message after it. */

import { t } from '../../text/textManager';

export interface CraftPiece {
  readonly tier: number;
  /** Made of nothing but cloth from the Weavers: the first of its kind teaches no more than the next. */
  readonly shopClothOnly?: boolean;
  /** Only made ready for more work: sawn, smelted or tanned. */
  readonly refined?: boolean;
}

export interface CraftResult {
  readonly xp?: unknown;
  /** The first piece of its kind at its tier. */
  readonly first?: boolean;
}

const XP_PER_TIER = 20;
const FIRST_TIME = 2;
const REFINED = 0.35;

/** Experience for a piece; whoever is far above its tier learns less from it. */
export function pieceXp({ tier, refined }: CraftPiece, standing: number, first: boolean): number {
  const stale = Math.max(0.25, 1 - Math.max(0, standing - tier) * 0.15);
  return Math.round(
    XP_PER_TIER * Math.max(1, tier) * stale * (first ? FIRST_TIME : 1) * (refined ? REFINED : 1),
  );
}

/** Before it is made. */
export function craftXpText(piece: CraftPiece, standing: number, profession: string): string {
  const xp = pieceXp(piece, standing, false);
  if (piece.shopClothOnly) return t('prof.page.craft.xpShop', { xp, profession });
  return t('prof.page.craft.xpFirst', { xp, profession, more: pieceXp(piece, standing, true) - xp });
}

/** After it was made. */
export function craftResultText(piece: CraftPiece | null, result: CraftResult, profession: string): string {
  const xp = typeof result.xp === 'number' && Number.isFinite(result.xp) ? result.xp : 0;
  if (!piece || !result.first) return t('prof.craft.xp', { xp, profession });
  return t(piece.shopClothOnly ? 'prof.craft.xpFirstShop' : 'prof.craft.xpFirst', { xp, profession });
}
