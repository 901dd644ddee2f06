/** Town blocks of a place, with the changes that quests made to buildings and ship decks. */

import buildingsSource from '../../../data/variants/buildings.csv?raw';
import decksSource from '../../../data/variants/decks.csv?raw';
import placesSource from '../../../data/variants/places.csv?raw';
import type { LocationRecord, PlacedFlat, ScenePart, TownBlock, TownBuilding } from '../../assets/records';
import { BUILDING, isTown } from '../../core/codes/places';
import { DECOR_ARCHIVE, PEOPLE_ARCHIVE } from '../../core/codes/textures';
import { number, oneOf, optional, readTable, text, whole } from '../../core/table';
import { withHouseType } from '../places/automap';
import {
  blockVariant,
  blockVariantKey,
  buildingVariant,
  buildingVariantKey,
  selectVariant,
} from './variants';

const TYPES = Object.keys(BUILDING) as (keyof typeof BUILDING)[];

const CHANGES = readTable('variants/buildings', buildingsSource, {
  block: text,
  index: whole,
  building: whole,
  variant: text,
  type: oneOf(TYPES),
  quality: whole,
  who: optional(whole),
});
const PLACES = readTable('variants/places', placesSource, { region: whole, row: whole, place: whole });

const DECKS = readTable('variants/decks', decksSource, {
  variant: text,
  thing: whole,
  right: number,
  ahead: number,
});

/** The variant name that restores the original. */
const ORIGINAL_VARIANT = 'NoVariant';

/** The blocks of a data folder. */
export interface BlockArchive {
  readonly townBlockNames: readonly string[];
  getTownBlock(name: string): TownBlock | null;
}

/** The places of a data folder. */
export interface PlaceArchive {
  getLocation(region: number, location: number): LocationRecord | null;
  findLocation(locationId: number): { readonly region: number; readonly location: number } | null;
}

/** Name of a changed block, such as `SHIPAA00.RMB_raid`. */
export const variantModuleName = (block: string, variant: string): string => `${block}${variant}`;

/** Name of a changed building, such as `ARMRAM03.RMB-765-building14_master`. */
export const buildingModuleName = (block: string, index: number, building: number, variant: string): string =>
  `${block}-${index}-building${building}${variant}`;

const changes = new Map(
  CHANGES.map((row) => [buildingModuleName(row.block, row.index, row.building, row.variant), row]),
);

export interface BlockChange {
  readonly block: string;
  /** Index of the changed building; null for the block itself. */
  readonly record: number | null;
  readonly location: number;
  readonly region: number;
  readonly variant: string;
}

/**
 * Changes a building or block of a place. Returns the place, or null if the data folder has none that matches. `aboard`
 * is the harbour of the player's ship: a change of a whole block is for its decks.
 */
export function changeBlock(
  { block, record, region, location, variant }: BlockChange,
  maps: PlaceArchive,
  blocks: BlockArchive,
  aboard: LocationRecord | null,
): LocationRecord | null {
  const named = maps.getLocation(region, location);
  // The fight takes place on the ship that the player is on.
  const ship = record === null ? aboard : null;
  const hasBlock = !ship && named?.exterior.exteriorData.blockNames.includes(block);
  const place = ship ?? (hasBlock ? named : record === null ? null : placeOf(region, location, maps));
  if (!place) return null;
  const { regionIndex, locationIndex } = place;
  if (record === null) {
    const names = hasBlock ? [block] : place.exterior.exteriorData.blockNames;
    const module = variant === ORIGINAL_VARIANT ? null : variantModuleName(block, variant);
    for (const name of names) {
      selectVariant('blocks', blockVariantKey(regionIndex, locationIndex, name), module);
    }
    return place;
  }
  const building = hasBlock ? { name: block, at: record } : anyHouse(place, blocks);
  if (!building) return null;
  const index = CHANGES.find((row) => row.block === block)?.index ?? blocks.townBlockNames.indexOf(block);
  const key = buildingVariantKey(regionIndex, locationIndex, building.name, building.at);
  const module = variant === ORIGINAL_VARIANT ? null : buildingModuleName(block, index, record, variant);
  selectVariant('buildings', key, module);
  return place;
}

function placeOf(region: number, location: number, maps: PlaceArchive): LocationRecord | null {
  const known = PLACES.find((row) => row.region === region && row.row === location);
  const found = known && maps.findLocation(known.place);
  return found ? maps.getLocation(found.region, found.location) : null;
}

/**
 * Finds a replacement for a building whose block the town lacks: a citizen's house in a block that the town has only
 * once.
 */
function anyHouse(place: LocationRecord, blocks: BlockArchive): { name: string; at: number } | null {
  if (!isTown(place.mapTableData.locationType)) return null;
  const { blockNames } = place.exterior.exteriorData;
  const isAlone = (name: string) => blockNames.indexOf(name) === blockNames.lastIndexOf(name);
  for (const name of blockNames.filter(isAlone)) {
    const at = (blocks.getTownBlock(name)?.buildings ?? []).findIndex(
      ({ data }) => data.buildingType >= BUILDING.House1 && data.factionId === 0,
    );
    if (at >= 0) return { name, at };
  }
  return null;
}

/** The outside of a town's first building of this type, with its sign. */
function frontOf(type: number, { exteriorData }: LocationRecord['exterior'], blocks: BlockArchive) {
  const buildings = exteriorData.blockNames.flatMap((name) => blocks.getTownBlock(name)?.buildings ?? []);
  return buildings.find(({ data }) => data.buildingType === type)?.exterior;
}

/** A block of a place with its changes. */
export function variedBlock(
  {
    regionIndex,
    locationIndex,
    exterior,
  }: Pick<LocationRecord, 'regionIndex' | 'locationIndex' | 'exterior'>,
  name: string,
  blocks: BlockArchive,
): TownBlock | null {
  const block = blocks.getTownBlock(name);
  if (!block) return null;
  const module = blockVariant(blockVariantKey(regionIndex, locationIndex, name));
  const change = (record: number) =>
    changes.get(buildingVariant(buildingVariantKey(regionIndex, locationIndex, name, record)) ?? '');
  if (module === null && !block.buildings.some((_, record) => change(record))) return block;
  let { autoMapData } = block.fldHeader;
  const buildings = block.buildings.map((building, record): TownBuilding => {
    const row = change(record);
    if (!row) return building;
    const { quality, type, who } = row;
    const buildingType = BUILDING[type];
    autoMapData = withHouseType(autoMapData, building.position, building.data.buildingType, buildingType);
    const interior = finest(buildingType, blocks)?.interior ?? building.interior;
    const data = { ...building.data, buildingType, quality, factionId: who ?? building.data.factionId };
    // A citizen's house has no sign.
    const front = row.block === name ? undefined : frontOf(buildingType, exterior, blocks);
    return {
      ...building,
      exterior: front ?? building.exterior,
      interior: who === null ? interior : livedIn(interior, who),
      data,
    };
  });
  const fldHeader = { ...block.fldHeader, autoMapData };
  return { ...block, fldHeader, buildings, scenery: dressed(block.scenery, module ?? '') };
}

/** Adds a known person where people of quests stand. The scene finds their look by the number, not by this picture. */
function livedIn(interior: ScenePart, factionId: number): ScenePart {
  const spot = interior.markers.find(({ kind }) => kind === 'quest');
  if (!spot) return interior;
  const { position, yaw } = spot;
  const somebody = { archive: PEOPLE_ARCHIVE, record: 0, position, person: { factionId, nameSeed: 0, yaw } };
  return { ...interior, flats: [...interior.flats, somebody] };
}

/** Adds the objects of a variant to the decks of the block's ships. */
function dressed(scenery: ScenePart, module: string): ScenePart {
  const things = DECKS.filter(({ variant }) => module.endsWith(`.RMB${variant}`));
  const decks = scenery.markers.filter(({ kind }) => kind === 'start');
  if (things.length === 0 || decks.length === 0) return scenery;
  const flats = decks.flatMap(({ position: [x, y, z], yaw }) => {
    const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
    return things.map(({ thing, right, ahead }): PlacedFlat => {
      const position = [x + right * cos + ahead * sin, y, z - right * sin + ahead * cos] as const;
      return { archive: DECOR_ARCHIVE, record: thing, position };
    });
  });
  return { ...scenery, flats: [...scenery.flats, ...flats] };
}

const rooms = new WeakMap<BlockArchive, Map<number, TownBuilding | null>>();

/** The building of this type with the best quality: its interior is used where a building becomes one of this type. */
function finest(type: number, blocks: BlockArchive): TownBuilding | null {
  const known = rooms.get(blocks) ?? new Map<number, TownBuilding | null>();
  rooms.set(blocks, known);
  let best = known.get(type);
  if (best !== undefined) return best;
  best = null;
  for (const name of blocks.townBlockNames) {
    for (const building of blocks.getTownBlock(name)?.buildings ?? []) {
      const { buildingType, quality } = building.data;
      if (buildingType === type && quality > (best?.data.quality ?? 0)) best = building;
    }
  }
  known.set(type, best);
  return best;
}
