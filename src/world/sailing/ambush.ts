/** Pirates on the way of a journey by map. A player who steers to the port meets them as well. */

import { CLIMATE } from '../../core/codes/places';
import { type MapPixel, mapPixelAt, unitsFromMetres } from '../../core/units';
import { robberFor } from '../../life/sea/ships';
import type { Uses } from '../uses';
import type { Boat } from './boat';
import type { PrivateerDesk } from './harbour/privateerDesk';
import { doShipsFight } from './seaMod';

export interface Ambush {
  readonly at: MapPixel;
  /** Fraction of the way. */
  readonly share: number;
}

/** Where they wait on the open sea between a boat and a harbour. Null if none are after her cargo. */
export function ambushOn(
  { data }: Uses<'data'>,
  desk: Pick<PrivateerDesk, 'contractToRaid' | 'hunted'>,
  boat: Boat,
  harbour: MapPixel,
): Ambush | null {
  // Pirates with a bounty do not come for a cargo.
  const robber = robberFor(boat.hull, ({ name }) => !desk.hunted.includes(name));
  if (!doShipsFight() || !robber) return null;
  const isOpen = ({ x, y }: MapPixel) =>
    [-1, 0, 1].every((dx) =>
      [-1, 0, 1].every((dy) => data.maps.getClimateIndex(x + dx, y + dy) === CLIMATE.Sea),
    );
  const from = mapPixelAt(unitsFromMetres(boat.x), unitsFromMetres(boat.z));
  const [east, south] = [harbour.x - from.x, harbour.y - from.y];
  const steps = Math.max(Math.abs(east), Math.abs(south));
  for (let step = 1; step < steps; step++) {
    const share = step / steps;
    const at = { x: Math.round(from.x + east * share), y: Math.round(from.y + south * share) };
    if (isOpen(at) && desk.contractToRaid(boat, at)) return { at, share };
  }
  return null;
}
