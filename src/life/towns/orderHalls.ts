/** Halls of knights: the plans know only that there is one, and each land has an order of its own to hold it. */

import type { TownBlock, TownBuilding } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { GUILDS } from '../../rules/guilds/guilds';

const ORDERS = GUILDS.filter(({ kind }) => kind === 'order').map(({ faction }) => faction);

/** The faction of the order that rides in a region. */
export const orderOf = (region: number): number => ORDERS[region % ORDERS.length] ?? FACTION.KnightlyOrder;

const isHall = ({ data }: TownBuilding): boolean => data.factionId === FACTION.KnightlyOrder;

/** By the order, so that a block is the same one at every look. */
const held = new Map<number, WeakMap<TownBlock, TownBlock>>();

/** A block as it stands where an order has its halls. */
export function heldBy(order: number, block: TownBlock): TownBlock {
  if (!block.buildings.some(isHall)) return block;
  const known = held.get(order) ?? new WeakMap<TownBlock, TownBlock>();
  held.set(order, known);
  let own = known.get(block);
  if (!own) {
    const hall = { factionId: order, buildingType: BUILDING.GuildHall };
    const buildings = block.buildings.map((building) =>
      isHall(building) ? { ...building, data: { ...building.data, ...hall } } : building,
    );
    own = { ...block, buildings };
    known.set(block, own);
  }
  return own;
}
