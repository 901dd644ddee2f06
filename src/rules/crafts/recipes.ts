/** Crafting recipes: the table's rows, with one recipe for each wood or metal. */

import recipesSource from '../../../data/tables/recipes.csv?raw';
import { oneOf, optional, type Row, readTable, text, whole } from '../../core/table';
import type { ItemRecord } from '../items/item';
import { makeByName } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { POTIONS } from '../magic/potions';
import { type StationId, station } from './stations';
import { STUFFS } from './stuffs';

export const ACTS = [
  'make',
  'smelt',
  'burn',
  'saw',
  'cure',
  'weave',
  'cut',
  'mix',
  'transmute',
  'cook',
  'brew',
] as const;
export type Act = (typeof ACTS)[number];

export const FAMILIES = [
  'materials',
  'tools',
  'weapons',
  'armour',
  'bows',
  'staves',
  'kits',
  'furniture',
  'furnishings',
  'clothing',
  'jewellery',
  'dishes',
  'potions',
  'sculptor',
  'transmuter',
] as const;
export type Family = (typeof FAMILIES)[number];

const columns = {
  station,
  act: oneOf(ACTS),
  family: oneOf(FAMILIES),
  of: optional(text),
  rank: whole,
  strokes: whole,
  makes: text,
  needs: text,
};

export interface Need {
  readonly index: number;
  readonly count: number;
}

export interface Recipe {
  /** Unique among all recipes, and used in saves. */
  readonly key: string;
  readonly station: StationId;
  readonly act: Act;
  readonly family: Family;
  readonly rank: number;
  readonly strokes: number;
  /** An item by its table name, a piece of furniture, or a potion. */
  readonly makes: {
    readonly kind: 'thing' | 'piece' | 'potion';
    readonly name: string;
    readonly called?: string;
  };
  readonly count: number;
  readonly needs: readonly Need[];
}

function split(cell: string): readonly [name: string, count: number] {
  const [name = '', count = '1'] = cell.trim().split('*');
  return [name, whole(count)];
}

function read(row: Row<typeof columns>, stuff: string, rank: number): Recipe {
  const written = (cell: string) => cell.replaceAll('@', stuff);
  const [made, count] = split(written(row.makes));
  const [name = '', called] = made.split(' as ');
  const isPiece = name.startsWith('piece:');
  return {
    key: `${row.station} ${written(row.makes)} ${written(row.needs)}`,
    station: row.station,
    act: row.act,
    family: row.family,
    rank: Math.max(row.rank, rank),
    strokes: row.strokes,
    makes: {
      kind: isPiece ? 'piece' : 'thing',
      name: isPiece ? name.slice('piece:'.length) : name,
      ...(called ? { called } : {}),
    },
    count,
    needs: written(row.needs)
      .split(';')
      .map((cell) => {
        const [need, needed] = split(cell);
        return { index: templateNamed(need).index, count: needed };
      }),
  };
}

const written = readTable('recipes', recipesSource, columns).flatMap((row) =>
  row.of === null
    ? [read(row, '', 1)]
    : STUFFS.filter(({ set }) => set === row.of).map(({ stuff, rank }) => read(row, stuff, rank)),
);

/** A potion's rank is the level at which it is found, at most 5. */
const potions = POTIONS.map(
  ({ key, level, recipe }): Recipe => ({
    key: `alchemy ${key}`,
    station: 'alchemy',
    act: 'brew',
    family: 'potions',
    rank: Math.min(5, level),
    strokes: 0,
    makes: { kind: 'potion', name: key },
    count: 1,
    needs: recipe.ingredients.map((index) => ({ index, count: 1 })),
  }),
);

export const RECIPES: readonly Recipe[] = [...written, ...potions];
export const recipesAt = (at: StationId): readonly Recipe[] =>
  RECIPES.filter((recipe) => recipe.station === at);

/** A plain sample of what a recipe makes; null for furniture and potions. */
export function sampleOf({ makes }: Recipe): ItemRecord | null {
  if (makes.kind !== 'thing') return null;
  const item = makeByName(makes.name);
  return makes.called ? { ...item, name: makes.called } : item;
}

const CRAFTED_NAMES: ReadonlySet<string> = new Set(RECIPES.flatMap((recipe) => sampleOf(recipe)?.name ?? []));

/**
 * Whether an item is what a recipe makes. Cuirasses of mail and of hardened leather are of one kind and material, and
 * only their names differ. An item with any other name was renamed, for example by a reforger.
 */
export function isMadeBy(recipe: Recipe, { templateIndex, material, name }: ItemRecord): boolean {
  const sample = sampleOf(recipe);
  return (
    sample?.templateIndex === templateIndex &&
    sample.material === material &&
    (sample.name === name || !CRAFTED_NAMES.has(name))
  );
}
