/**
 * Gives the player another house in the same town, with everything in it, if the town has changed since the
 * save was written and their house no longer exists. It is the one nearest in price.
 */

import { BUILDING } from '../../core/codes/places';
import { isRecord, numberOf, recordOf, recordsOf, textOf, type UnknownRecord } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { mapIdOf, pixelOf } from '../../core/units';
import { housePrice } from '../../rules/property/homes';
import { housesOf } from '../../scenes/exterior/townPlaces';
import { planTown } from '../../scenes/exterior/townPlan';
import type { WorldData } from '../../scenes/worldData';
import type { Save } from '../../systems/saves/saveSlots';
import { movedTo } from '../landings';

interface Address {
  readonly mapId: number;
  readonly buildingKey: number;
}

interface House {
  readonly address: Address;
  readonly quality: number;
}

/** Quality of the house that stands in for one without a price, which the player was given. */
const USUAL_QUALITY = 10;

/** The houses of a town that are or were for sale. The town may have moved on the map. */
function housesIn(data: WorldData, name: string, mapId: number): readonly House[] {
  const pixel = pixelOf(mapId);
  const { x, y } = movedTo(data.maps, pixel, name) ?? pixel;
  const town = data.maps.placeOn(x, y);
  if (!town) return [];
  return housesOf(planTown(town, data.blocksOf(town)))
    .filter(({ building }) => building.data.buildingType === BUILDING.HouseForSale)
    .map(({ key, building }) => ({
      address: { mapId: town.mapTableData.mapId, buildingKey: key },
      quality: building.data.quality,
    }));
}

const isAt = (address: Address) => (other: Address) =>
  other.mapId === address.mapId && other.buildingKey === address.buildingKey;

export function rehouse(save: Save, data: WorldData): Save {
  let { sections } = save;
  for (const home of recordsOf(recordOf(sections['holdings'])['homes'])) {
    const from = { mapId: numberOf(home['mapId']), buildingKey: numberOf(home['buildingKey']) };
    const houses = housesIn(data, textOf(home['location']), from.mapId);
    const price = numberOf(home['price']) || housePrice(USUAL_QUALITY);
    const unlike = ({ quality }: House) => Math.abs(housePrice(quality) - price);
    const [to] = houses.toSorted((a, b) => unlike(a) - unlike(b)).map(({ address }) => address);
    if (!to || houses.some(({ address }) => isAt(from)(address))) continue;
    sections = moveHouse(sections, from, to) as Save['sections'];
  }
  return { ...save, sections };
}

/** Whether this is a saved position in the house: that of the player, or of a recall mark. */
function isPlaceIn({ pixel, inside }: UnknownRecord, { mapId, buildingKey }: Address): boolean {
  const { x, y } = recordOf(pixel);
  return (
    recordOf(inside)['buildingKey'] === buildingKey && mapIdOf({ x: numberOf(x), y: numberOf(y) }) === mapId
  );
}

/** Keys of rooms and yards contain the address of the house. Keys of chests continue with a number. */
const ROOMS = /^(in|yard):(\d+):(\d+)(?=$|\/)/;

/** Replaces the address of a house everywhere in a save. */
export function moveHouse(value: Json, from: Address, to: Address): Json {
  if (Array.isArray(value)) return value.map((entry: Json) => moveHouse(entry, from, to));
  if (!isRecord(value)) return value;
  const moved = Object.entries(value as { readonly [key: string]: Json }).map(([key, entry]) => {
    const [old, kind, mapId, building] = ROOMS.exec(key) ?? [];
    const isIts = Number(mapId) === from.mapId && Number(building) === from.buildingKey;
    const name = old && isIts ? `${kind}:${to.mapId}:${to.buildingKey}${key.slice(old.length)}` : key;
    return [name, moveHouse(entry, from, to)] as const;
  });
  const { mapId, buildingKey, town, door, key, inside } = value;
  return {
    ...Object.fromEntries(moved),
    ...(mapId === from.mapId && buildingKey === from.buildingKey ? to : {}),
    ...(town === from.mapId && door === from.buildingKey ? { town: to.mapId, door: to.buildingKey } : {}),
    ...(town === from.mapId && key === from.buildingKey ? { town: to.mapId, key: to.buildingKey } : {}),
    ...(isPlaceIn(value, from)
      ? { inside: { ...recordOf(inside), buildingKey: to.buildingKey } as Json }
      : {}),
  };
}
