/** What the travel map hides, and the player's travel options. */

import type { JourneyChoices } from './journey';

/**
 * These names also form the keys of stored settings, so renaming one loses its stored value.
 */
export const MAP_FILTERS = [
  'dungeons',
  'temples',
  'homes',
  'towns',
  'roads',
  'tracks',
  'rivers',
  'streams',
] as const;
export type MapFilter = (typeof MAP_FILTERS)[number];

export interface TravelMapState {
  filters: Record<MapFilter, boolean>;
  options: JourneyChoices;
}

/**
 * Shared by all importers. Applying settings replaces both inner objects, so read them through
 * `travelMap` each time instead of keeping a reference.
 */
export const travelMap: TravelMapState = {
  filters: Object.fromEntries(MAP_FILTERS.map((filter) => [filter, false])) as Record<MapFilter, boolean>,
  options: { speedCautious: true, sleepModeInn: true, travelShip: true },
};

/**
 * For example, `towns` becomes `filterTowns`.
 */
const keyOf = (filter: MapFilter) => `filter${filter[0]!.toUpperCase()}${filter.slice(1)}`;

/** The settings in their stored form. */
export function storedTravelSettings(): Record<string, boolean> {
  const { speedCautious, sleepModeInn, travelShip } = travelMap.options;
  const filters = MAP_FILTERS.map((filter) => [keyOf(filter), travelMap.filters[filter]] as const);
  // `sleepModeInn` is stored as `sleepInn`, the key that applyTravelMapFilters reads back.
  return { ...Object.fromEntries(filters), speedCautious, sleepInn: sleepModeInn, travelShip };
}

/** Applies stored travel settings. Returns the filters. */
export function applyTravelMapFilters(
  stored: Readonly<Record<string, unknown>> | null | undefined,
): TravelMapState['filters'] {
  const settings = stored ?? {};
  const isOn = (key: string) => Boolean(settings[key]);
  // Filters default to off but options to on, so the two need separate readers. Only a missing
  // option counts as on: a stored null or 0 turns it off.
  const orTrue = (key: string) => (settings[key] === undefined ? true : Boolean(settings[key]));
  travelMap.filters = Object.fromEntries(
    MAP_FILTERS.map((filter) => [filter, isOn(keyOf(filter))]),
  ) as Record<MapFilter, boolean>;
  travelMap.options = {
    speedCautious: orTrue('speedCautious'),
    sleepModeInn: orTrue('sleepInn'),
    travelShip: orTrue('travelShip'),
  };
  return travelMap.filters;
}
