/** Halls of knights: block data only marks them as such, and each region has its own order. */

import type { BuildingData, TownBlock, TownBuilding } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { GUILDS } from '../../rules/guilds/guilds';

const ORDERS = GUILDS.filter(({ kind }) => kind === 'order').map(({ faction }) => faction);

/** Faction of the order in a region. */
export const orderOf = (region: number): number => ORDERS[region % ORDERS.length] ?? FACTION.KnightlyOrder;

/** Whether a building belongs to any of the orders. */
export const isOrderHall = ({ factionId }: BuildingData): boolean => ORDERS.includes(factionId);

const isHall = ({ data }: TownBuilding): boolean => data.factionId === FACTION.KnightlyOrder;

/** Cache by order, so that the same block object is returned each time. */
const held = new Map<number, WeakMap<TownBlock, TownBlock>>();

/** A block whose halls belong to an order. */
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
