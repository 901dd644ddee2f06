import { expect, it } from 'vitest';
import type { LocationRecord } from '../../assets/records';
import type { WorldClock } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { atOnce } from '../../core/steps';
import type { TownPlan } from '../../scenes/exterior/townPlan';
import type { WorldData } from '../../scenes/worldData';
import { LivingTowns } from './livingTowns';

it('two callers get the same town, even if it was built in between', () => {
  const shop = {
    data: { buildingType: BUILDING.GeneralStore, nameSeed: 1 },
    interior: { flats: [] },
    exterior: { portals: [] },
  };
  const block = { block: { buildings: Array(50).fill(shop) }, column: 0, row: 0, x: 0, z: 0 };
  const towns = new LivingTowns(
    { maps: { getClimateIndex: () => 0 } } as unknown as WorldData,
    { worldMinutes: 0 } as WorldClock,
    () => ({ blocks: [block] }) as unknown as TownPlan,
  );
  const place = { mapTableData: { mapId: 7 }, mapPixel: { x: 0, y: 0 } } as LocationRecord;
  const inSteps = towns.settle(place);
  expect(inSteps.next().done).toBe(false);
  const known = atOnce(towns.settle(place));
  expect(atOnce(inSteps)).toBe(known);
});
