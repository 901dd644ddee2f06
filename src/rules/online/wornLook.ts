/** The look of worn items: layers of a sprite or a body, each with its dye. */

import wornSource from '../../../data/tables/wornFigures.csv?raw';
import { PLAYER_LAYERS, type PlayerLayer } from '../../core/codes/players';
import { intUpTo } from '../../core/loose';
import { oneOf, readTable, text } from '../../core/table';
import { artifactOf, usedAs } from '../items/artifacts';
import { DYES } from '../items/dyes';
import { itemDyeColor } from '../items/equipRules';
import { DRAWING_ORDER } from '../items/equipSlots';
import { ITEM_GROUPS, type ItemRecord } from '../items/item';
import { drawnAs, templateOf } from '../items/templates';

export interface WornLayer {
  readonly layer: PlayerLayer;
  readonly dye: number;
}

const LAYER_OF = new Map(
  readTable('wornFigures', wornSource, {
    layer: oneOf(PLAYER_LAYERS),
    group: oneOf(ITEM_GROUPS),
    thing: text,
  }).map(({ layer, group, thing }) => [`${group}:${thing}`, layer]),
);

/** The layer that shows an item on a body; null if none does. */
export function layerOf(item: ItemRecord | null | undefined): PlayerLayer | null {
  const kind = item && templateOf(drawnAs({ templateIndex: usedAs(item) }));
  return (kind && LAYER_OF.get(`${kind.group}:${kind.name}`)) ?? null;
}

/** Layers from the skin outwards. Of two items in the same layer, only the last counts. */
export function wornLayers(worn: Iterable<ItemRecord | null | undefined>): readonly WornLayer[] {
  const dyes = new Map<PlayerLayer, number>();
  for (const item of worn) {
    const layer = layerOf(item);
    if (item && layer) dyes.set(layer, artifactOf(item)?.dye ?? itemDyeColor(item));
  }
  return PLAYER_LAYERS.flatMap((layer) => {
    const dye = dyes.get(layer);
    return dye === undefined ? [] : [{ layer, dye }];
  });
}

/** As they are sent: the layer's index and its dye, in turn. */
export const packLayers = (layers: readonly WornLayer[]): readonly number[] =>
  layers.flatMap(({ layer, dye }) => [PLAYER_LAYERS.indexOf(layer), dye]);

export function readLayers(raw: unknown): readonly WornLayer[] {
  const numbers = Array.isArray(raw) ? (raw as readonly unknown[]).slice(0, PLAYER_LAYERS.length * 2) : [];
  return numbers.flatMap((place, at): WornLayer[] => {
    const layer = at % 2 === 0 ? PLAYER_LAYERS[intUpTo(place, PLAYER_LAYERS.length - 1) ?? -1] : undefined;
    return layer ? [{ layer, dye: intUpTo(numbers[at + 1], 99) ?? DYES.Unchanged }] : [];
  });
}

/** An item on the paperdoll: its texture record, variant and dye. */
export interface DollPiece {
  readonly record: number;
  readonly frame: number;
  readonly dye: number;
}

/** As they are sent: three numbers for each piece, from the skin outwards. */
export const packDoll = (worn: readonly (ItemRecord | null | undefined)[]): readonly number[] =>
  DRAWING_ORDER.flatMap((slot) => {
    const item = worn[slot];
    return item ? [drawnAs(item), item.variant ?? 0, itemDyeColor(item)] : [];
  });

export function readDoll(raw: unknown): readonly DollPiece[] {
  const numbers = Array.isArray(raw) ? (raw as readonly unknown[]).slice(0, DRAWING_ORDER.length * 3) : [];
  return numbers.flatMap((picture, at): DollPiece[] => {
    const record = at % 3 === 0 ? intUpTo(picture, 4095) : null;
    if (record === null) return [];
    const [frame, dye] = [intUpTo(numbers[at + 1], 99), intUpTo(numbers[at + 2], 99)];
    return [{ record, frame: frame ?? 0, dye: dye ?? DYES.Unchanged }];
  });
}
