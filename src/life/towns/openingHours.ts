/** Opening hours of buildings and city gates. */

import hoursSource from '../../../data/tables/hours.csv?raw';
import { hourText } from '../../core/clock';
import { FACTION } from '../../core/codes/factions';
import type { PersonLook } from '../../core/codes/people';
import { BUILDING } from '../../core/codes/places';
import { readTable, whole } from '../../core/table';

/** Hours at which city gates are locked and opened. */
export const GATES = { locked: 22, opened: 6 } as const;

export const areGatesLocked = (hour: number): boolean => hour >= GATES.locked || hour < GATES.opened;

/** Street lamps, and the lanterns of ships. */
export const areLampsLit = (hour: number): boolean => hour < 6.5 || hour > 17.5;

/** Hours at which stallkeepers come to the market and leave it. */
const STALLS = { open: 7, closed: 19 } as const;

export const areStallsOpen = (hour: number): boolean => hour >= STALLS.open && hour < STALLS.closed;

/**
 * Whether somebody with a fixed place outdoors is there at this hour. Guards and sailors also stay at night, and the
 * witches of a coven have no house to go to.
 */
export const isAtPlace = (look: PersonLook, factionId: number, hour: number): boolean =>
  areStallsOpen(hour) || /^guard|^witch/.test(look) || factionId === FACTION.Seafarers;

export interface OpeningHours {
  readonly opens: number;
  readonly closes: number;
}

const HOURS = readTable('hours', hoursSource, { building: whole, opens: whole, closes: whole });

/** Null for buildings that never close. */
export const openingHours = (buildingType: number): OpeningHours | null =>
  HOURS.find(({ building }) => building === buildingType) ?? null;

export function isOpen(buildingType: number, hour: number): boolean {
  const hours = openingHours(buildingType);
  return !hours || (hour >= hours.opens && hour < hours.closes);
}

/** The hours on the door of a shop or hall, as 7:00–19:00. Null for houses, and for what never closes. */
export function hoursOnDoor(buildingType: number): string | null {
  const hours = buildingType < BUILDING.House1 ? openingHours(buildingType) : null;
  return hours && [hours.opens, hours.closes].map((hour) => hourText(hour * 60)).join('–');
}
