/** New walls, floors and ceilings for houses, and covers for wagons: which texture replaces which. */

import stylesSource from '../../../data/tables/roomStyles.csv?raw';
import { number, oneOf, readTable, text } from '../../core/table';

export const CLIMATES = ['temperate', 'mountain', 'desert', 'any'] as const;

export const ROOM_STYLES = readTable('roomStyles', stylesSource, {
  style: text,
  climate: oneOf(CLIMATES),
  walls: text,
  floors: text,
  ceilings: text,
  price: number,
});

export const SURFACES = ['walls', 'floors', 'ceilings'] as const;
export type Surface = (typeof SURFACES)[number];

/** The style of each surface by its first letter, and `o` for a wagon; an empty one keeps the original. */
export interface Style {
  readonly o?: string;
  readonly w?: string;
  readonly f?: string;
  readonly c?: string;
}

export const letterOf = (surface: Surface) => surface.charAt(0) as 'w' | 'f' | 'c';

/** Textures of the original buildings, which a style replaces. */
const BUILT_WITH: Readonly<Record<string, readonly string[]>> = {
  walls: ['10_11', '10_1', '10_12'],
  floors: ['10_20', '10_21', '10_22', '10_24'],
  ceilings: ['10_6', '13_14'],
  cart: ['12_26'],
};

export const CART_COVERS = { red: '11_14', blue: '11_15', green: '11_16' } as const;

function variantOf(kind: string, style: string): string | undefined {
  if (kind === 'cart') return CART_COVERS[style as keyof typeof CART_COVERS];
  return ROOM_STYLES.find((row) => row.style === style)?.[kind as Surface];
}

const known = new Map<string, ReadonlyMap<string, string>>();

/** Null if the style changes nothing. Rooms with the same style share one map. */
export function retextureSets(
  kind: string | null,
  style: Style,
  isRoom: boolean,
): ReadonlyMap<string, string> | null {
  const parts: readonly (readonly [kind: string, style: string])[] = isRoom
    ? SURFACES.map((surface) => [surface, style[letterOf(surface)] ?? ''])
    : [[kind ?? 'cart', style.o ?? '']];
  if (parts.every(([, wished]) => wished === '')) return null;
  const key = isRoom ? `room:${parts.map(([, wished]) => wished).join('.')}` : parts[0]!.join(':');
  let swaps = known.get(key);
  if (!swaps) {
    swaps = new Map(
      parts.flatMap(([part, wished]) => {
        const worn = wished && variantOf(part, wished);
        return worn ? (BUILT_WITH[part] ?? []).map((built) => [built, worn] as const) : [];
      }),
    );
    known.set(key, swaps);
  }
  return swaps;
}
