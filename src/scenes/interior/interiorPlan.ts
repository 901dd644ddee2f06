/** Builds the scene of a building's interior. */

import type { ScenePart } from '../../assets/records';
import { DECOR_ARCHIVE, LIGHTS_ARCHIVE } from '../../core/codes/textures';
import { isFurniture } from '../../rules/property/furnishings';
import type { InnerPlan } from '../innerScene';
import { AT_ORIGIN } from '../placing';
import type { BuildingSite, HouseLook } from '../scene';

/** Records of lamps that stand on furniture. */
const ON_TABLES: readonly number[] = [0, 9];

/** The rooms without furniture. Chests stay with their contents. */
function emptied(part: ScenePart): ScenePart {
  // Of the lights only records 0 and 9 go, since their tables go too; other lamps stay.
  const goes = ({ archive, record }: ScenePart['flats'][number]) =>
    archive === DECOR_ARCHIVE || (archive === LIGHTS_ARCHIVE && ON_TABLES.includes(record));
  // Removed decor is left out here, so that only a removed lamp puts out the light at its exact x
  // and z; height is ignored.
  const lamps = part.flats.filter((flat) => flat.archive === LIGHTS_ARCHIVE && goes(flat));
  // Builds a copy, so the building's own record keeps its furniture. Seat markers must go too, or
  // `addFurniture` would still offer seats where no chair is left.
  return {
    ...part,
    models: part.models.filter(({ modelId }) => !isFurniture(modelId)),
    flats: part.flats.filter((flat) => !goes(flat)),
    lights: part.lights.filter(
      ({ position: [x, , z] }) => !lamps.some(({ position }) => position[0] === x && position[2] === z),
    ),
    markers: part.markers.filter(({ kind }) => kind !== 'seat' && kind !== 'rest'),
  };
}

/**
 * Without a look the rooms stay furnished, and `swaps`, `seats` and `beds` are left out. A bare
 * look strips the rooms, but the seats and beds it lists are still passed on.
 */
export function interiorPlan(site: BuildingSite, look: HouseLook | null = null): InnerPlan {
  const { building, location, key } = site;
  return {
    mode: 'interior',
    key: `in:${location.mapTableData.mapId}:${key}`,
    location,
    site,
    savedAs: key,
    parts: [
      { name: 'rooms', part: look?.bare ? emptied(building.interior) : building.interior, place: AT_ORIGIN },
    ],
    // Daylight comes in through the windows.
    surroundings: { kind: 'indoors', ambient: null, visibility: 120 },
    waterLevel: null,
    exitName: 'world.look.wayOut',
    ...(look?.swaps ? { swaps: look.swaps } : {}),
    ...(look ? { seats: look.seats, beds: look.beds } : {}),
  };
}
