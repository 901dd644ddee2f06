/*
 * Checks that `LivingTowns` keeps one object per map id, and that a death abroad reaches the home
 * town. Towns are built from stubs with just the fields that loading reads.
 */
import { expect, it } from 'vitest';
import type { LocationRecord } from '../../assets/records';
import type { WorldClock } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { runToEnd } from '../../core/steps';
import type { Resident } from '../../life/towns/residents';
import type { TownPlan } from '../../scenes/exterior/townPlan';
import type { WorldData } from '../../scenes/worldData';
import { LivingTowns } from './livingTowns';

const place = (mapId: number) =>
  ({ mapTableData: { mapId }, mapPixel: { x: 0, y: 0 } }) as unknown as LocationRecord;

/**
 * `locationAt` finds nothing, so no neighbouring town sends visitors. Fifty shops give the
 * building enough work to pause at least once, which the first test needs.
 */
function someTowns(): LivingTowns {
  const shop = {
    data: { buildingType: BUILDING.GeneralStore, nameSeed: 1 },
    interior: { flats: [] },
    exterior: { portals: [] },
  };
  const block = { block: { buildings: Array(50).fill(shop) }, column: 0, row: 0, x: 0, z: 0 };
  return new LivingTowns(
    { maps: { getClimateIndex: () => 0, locationAt: () => null } } as unknown as WorldData,
    { worldMinutes: 0 } as WorldClock,
    () => ({ blocks: [block] }) as unknown as TownPlan,
  );
}

it('callers that build a town at the same time, or after others, get the same town', () => {
  const towns = someTowns();
  const inSteps = towns.loadTown(place(7));
  expect(inSteps.next().done).toBe(false);
  // Builds town 7 completely while `inSteps` is paused; when resumed, that one must find this
  // object and drop its own residents.
  const known = runToEnd(towns.loadTown(place(7)));
  expect(runToEnd(inSteps)).toBe(known);
  // Five towns push 7 out of the four cached ones. `known` still holds it, so the weak reference
  // finds it.
  for (const other of [1, 2, 3, 4, 5]) runToEnd(towns.loadTown(place(other)));
  expect(runToEnd(towns.loadTown(place(7)))).toBe(known);
});

it('a visitor who was killed is dead in the town that they came from', () => {
  const towns = someTowns();
  const [home, inn] = [7, 8].map((mapId) => runToEnd(towns.loadTown(place(mapId))));
  const carter = { id: '3.1', name: 'Carter' } as Resident;
  home!.join(carter);
  // The carter dies in town 8 under his visitor id, whose part before the slash names town 7 and
  // the rest his id there.
  inn!.slain({ feet: [0, 0, 0], living: { res: { ...carter, id: '7/3.1' }, town: inn! } });
  expect(home!.find('3.1')).toBeNull();
});
