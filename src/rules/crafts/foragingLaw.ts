/** Extra loot on shelves and in cupboards when foraging is on. */

import { BUILDING, CLIMATE } from '../../core/codes/places';
import type { RandomSource } from '../../core/random';
import type { ItemRecord } from '../items/item';
import { findWith } from './foraging';

export interface ContainerFill {
  readonly containerType: 'ShopShelves' | 'HouseContainers' | (string & {});
  readonly buildingType: number;
}

export interface ExtraLoot {
  readonly table: 'common';
  readonly count: number;
}

const PALACE_CHANCE = 0.3;
const HOUSE_CHANCE = 0.15;

/** An integer from 0 up to `bound` - 1. A bound of 1 still uses a random number and gives 0. */
const below = (random: RandomSource, bound: number) => Math.floor(random() * bound);

function countFor({ containerType, buildingType }: ContainerFill, random: RandomSource): number {
  if (containerType === 'ShopShelves') {
    if (buildingType === BUILDING.PawnShop) return below(random, 1);
    return buildingType === BUILDING.GeneralStore ? below(random, 2) : 0;
  }
  if (containerType !== 'HouseContainers') return 0;
  const palace = buildingType === BUILDING.Palace;
  if (random() >= (palace ? PALACE_CHANCE : HOUSE_CHANCE)) return 0;
  return below(random, palace ? 1 : 2);
}

export function extraLootCount(fill: ContainerFill, random: RandomSource): ExtraLoot {
  return { table: 'common', count: countFor(fill, random) };
}

/** The rows of the common table hold for all climates and seasons. */
const ANYWHERE = { climate: CLIMATE.Woodlands, winter: false } as const;

export function extraLoot(fill: ContainerFill, random: RandomSource): ItemRecord[] {
  const { table, count } = extraLootCount(fill, random);
  return Array.from({ length: count }, () => findWith(table, ANYWHERE, random) ?? []).flat();
}
