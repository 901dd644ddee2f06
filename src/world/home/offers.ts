import { FURNISHINGS, type Furnishing } from '../../rules/property/furnishings';
import { extentOf } from '../../scenes/interior/placedPieces';
import type { SceneArt } from '../../scenes/sceneArt';
import { t } from '../../text/textManager';
import type { Offer } from '../../ui/home/catalogue';

/**
 * Every piece that suits the place and that the data folder has a model for. Other data folders may lack
 * some.
 */
export function offersOf(
  art: SceneArt,
  goesThere: (piece: Furnishing) => boolean,
  terms: (piece: Furnishing) => Pick<Offer, 'price' | 'kept' | 'use'>,
): readonly Offer[] {
  return FURNISHINGS.filter(goesThere).flatMap((piece) => {
    const mesh = piece.model === null ? null : art.data.mesh(piece.model);
    if (mesh?.indices.length === 0) return [];
    const { radius, height } = extentOf(art, { ...piece, item: null, normal: [0, 1, 0] });
    const size = Math.max(radius * 2, height);
    return { piece, mesh, name: t(`decor.piece.${piece.key}`), size, ...terms(piece) };
  });
}
