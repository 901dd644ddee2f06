/** The caves under a blue hole in the sea: a natural cave that is flooded, with air under its ceilings. */

import type { MapsFile } from '../../assets/classic/mapsFile';
import { coordinatesOf } from '../../assets/classic/mapTable';
import type { DungeonBlock, LocationRecord, PlacedFlat, PlacedLight, ScenePart } from '../../assets/records';
import { DUNGEON, LOCATION } from '../../core/codes/places';
import { SEA_BED } from '../../core/codes/seaBed';
import { LIGHTS_ARCHIVE, SEA_BED_ARCHIVE } from '../../core/codes/textures';
import type { MapPixel, Vec3 } from '../../core/units';
import { hashPoint } from '../../land/ground/noise';
import { t } from '../../text/textManager';
import type { InnerPlan } from '../innerScene';
import { dungeonPlan } from './dungeonPlan';

/** Key of these caves in saves. */
export const HOLE_KEY = -2;
/** Water level in metres: passages are flooded, higher rooms have air. */
const WATER = 3.3;
/** Map ids from here on are not used by other places. */
const FIRST_ID = 2_000_000;
const ROW = 4000;
/** Lights become glowing plants, because fires would be out. */
const GLOW: Vec3 = [0.2, 0.75, 0.7];

/** Visibility under water: both values from 0 to 1. */
export interface HoleLook {
  readonly darkness: number;
  readonly thickness: number;
}

/** The caves under a map pixel of the sea; null if the map has no natural cave to copy. */
export function holeOn(maps: MapsFile, { x, y }: MapPixel): LocationRecord | null {
  const caves = maps.regions.flatMap(({ index, mapTable }) =>
    mapTable.flatMap(({ dungeonType }, place) =>
      dungeonType === DUNGEON.NaturalCave ? [[index, place] as const] : [],
    ),
  );
  const found = caves[Math.floor(hashPoint(x, y, 95) * caves.length)];
  const like = found && maps.getLocation(...found);
  if (!like?.dungeon) return null;
  const mapId = FIRST_ID + y * ROW + x + ROW / 2;
  return {
    regionIndex: -1,
    locationIndex: -1,
    storedName: t('sea.hole'),
    mapPixel: { x, y },
    mapTableData: {
      mapId,
      locationId: mapId,
      ...coordinatesOf({ x, y }),
      locationType: LOCATION.Ruin,
      dungeonType: DUNGEON.NaturalCave,
      discovered: false,
    },
    exterior: { exteriorData: { width: 0, height: 0, blockNames: [], port: false, walled: false } },
    dungeon: { blocks: like.dungeon.blocks, waterLevel: WATER },
  };
}

const drown = (part: ScenePart): ScenePart => ({
  ...part,
  flats: part.flats.map(
    (flat): PlacedFlat =>
      flat.archive === LIGHTS_ARCHIVE
        ? { ...flat, archive: SEA_BED_ARCHIVE, record: SEA_BED.indexOf('sponge') }
        : flat,
  ),
  lights: part.lights.map((light): PlacedLight => ({ ...light, colour: GLOW, flickers: false })),
});

export function holePlan(
  location: LocationRecord,
  getBlock: (name: string) => DungeonBlock | null,
  { darkness, thickness }: HoleLook,
): InnerPlan {
  const plan = dungeonPlan(location, getBlock);
  const light = 0.2 * (1 - darkness);
  return {
    ...plan,
    savedAs: HOLE_KEY,
    parts: plan.parts.map((placed) => ({ ...placed, part: drown(placed.part) })),
    surroundings: {
      kind: 'indoors',
      ambient: [light * 0.5, light, light],
      visibility: 60,
      water: { light: [light * 0.15, light * 0.8, light * 0.95], sight: 26 - 20 * thickness },
    },
    exitName: 'sea.hole.up',
  };
}
