/** Crafting stations: where they are, fees, and the goods sold there. */

import source from '../../../data/tables/workStations.csv?raw';
import { list, oneOf, optional, readTable, text, whole } from '../../core/table';
import { templateNamed } from '../items/templates';
import { profession } from './professions';

/**
 * Reads the table of stations once at load, and answers lookups by id, sprite or building type.
 * The ids declared here also check the station column of the recipe table, so a recipe and its
 * station are tied by the same name.
 */
export const STATION_IDS = [
  'forge',
  'anvil',
  'bench',
  'loom',
  'mason',
  'jewel',
  'alchemy',
  'enchant',
  'fire',
] as const;
export type StationId = (typeof STATION_IDS)[number];
export const station = oneOf(STATION_IDS);

/** The mini-game of a station. */
export const CONTROLS = ['heat', 'plane', 'stitch', 'chisel', 'facet', 'pans'] as const;
export type Control = (typeof CONTROLS)[number];

export const STATIONS = readTable('workStations', source, {
  station,
  profession,
  buildings: list(whole),
  pictures: list(text),
  piece: optional(text),
  fee: whole,
  control: optional(oneOf(CONTROLS)),
  counter: optional(text),
  // A dash means that nothing is sold. Otherwise the names between semicolons are trimmed and
  // turned into template indices.
  sells: (cell): readonly number[] =>
    cell === '-' ? [] : cell.split(';').map((name) => templateNamed(name.trim()).index),
});
export type Station = (typeof STATIONS)[number];

/**
 * Relies on the table having a row for every id; without one, the caller would get undefined
 * despite the type.
 */
export const stationOf = (id: StationId): Station => STATIONS.find((row) => row.station === id)!;

/** The station that a sprite shows. */
export const stationShown = (archive: number, record: number): Station | undefined =>
  STATIONS.find(({ pictures }) => pictures.includes(`${archive}.${record}`));

export const stationsIn = (buildingType: number): readonly Station[] =>
  STATIONS.filter(({ buildings }) => buildings.includes(buildingType));
