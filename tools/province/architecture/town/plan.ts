/** Lays a place above the ground out of blocks. */

import type { PlacePlan, PlaceRequest } from '../../parts';

export function planTown(request: PlaceRequest): PlacePlan['exterior']['exteriorData'] {
  const blockNames = Array.from({ length: request.size ** 2 }, () => 'STREET01.RMB');
  return {
    width: request.size,
    height: request.size,
    blockNames,
    port: request.port,
    walled: request.walled,
  };
}
