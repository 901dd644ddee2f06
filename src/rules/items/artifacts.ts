/** Artifacts, and the powers that enchanted items can have. */

import artifactsSource from '../../../data/tables/artifacts.csv?raw';
import enchantmentsSource from '../../../data/tables/enchantments.csv?raw';
import {
  type Cell,
  list,
  number,
  oneOf,
  optional,
  type Row,
  readNumbered,
  readTable,
  text,
  whole,
} from '../../core/table';
import { DYE_NAMES, DYES } from './dyes';
import type { Enchantment, ItemRecord } from './item';
import { MATERIALS } from './materials';
import { templateNamed } from './templates';

const powerColumns = {
  number: whole,
  key: text,
  kind: oneOf(['cast', 'attribute', 'attributes', 'skill', 'value', 'flag']),
  points: number,
  price: optional(number),
  side: optional(text),
  words: text,
};
export type PowerRow = Row<typeof powerColumns>;

/** The index is the `type` of an enchantment. */
export const POWERS: readonly PowerRow[] = readNumbered('enchantments', enchantmentsSource, powerColumns);

export function powerType(key: string): number {
  const type = POWERS.findIndex((power) => power.key === key);
  if (type < 0) throw new Error(`there is no power "${key}"`);
  return type;
}

/** Reads a power with its strength, such as `Luck:10`. */
export const power: Cell<Enchantment> = (cell) => {
  const [key = '', strength = ''] = cell.split(':');
  return { type: powerType(key), param: whole(strength) };
};

const rows = readTable('artifacts', artifactsSource, {
  index: whole,
  name: text,
  like: optional(text),
  material: optional(oneOf(MATERIALS.map((material) => material.name))),
  dye: optional(oneOf(DYE_NAMES)),
  powers: list(power),
  about: text,
});

export interface Artifact {
  readonly index: number;
  /** Template of the ordinary item that it works like; its own if there is none. */
  readonly like: number;
  readonly material: string | null;
  /** Colour of the model that shows it on a body. */
  readonly dye: number;
  readonly powers: readonly Enchantment[];
  readonly about: string;
}

export const ARTIFACTS: readonly Artifact[] = rows.map((row) => ({
  index: row.index,
  like: row.like === null ? row.index : templateNamed(row.like).index,
  material: row.material,
  dye: DYES[row.dye ?? 'Unchanged'],
  powers: row.powers,
  about: row.about,
}));

export function artifactOf(item: ItemRecord): Artifact | undefined {
  return item.group === 'Artifacts'
    ? ARTIFACTS.find((artifact) => artifact.index === item.templateIndex)
    : undefined;
}

/** The template that decides how an item is used: for an artifact, that of the ordinary item it is like. */
export function usedAs(item: ItemRecord): number {
  return artifactOf(item)?.like ?? item.templateIndex;
}
