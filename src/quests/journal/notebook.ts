/** Texts about the places of a quest. */

import { addressText } from '../../text/compose';
import type { Quest } from '../machine/quest';
import { foundAt } from '../machine/whereabouts';
import type { QuestSite } from '../questHost';

export interface NotebookPlace {
  readonly buildingName?: string;
  readonly locationName?: string;
  readonly regionName?: string;
  /** The player is there now. */
  readonly here?: boolean;
  /** Whether the location is on the player's map. */
  readonly onMap?: boolean;
  /** Directions. */
  readonly find?: string | null;
}

export interface NotebookTexts {
  somewhere(region: string): string;
  located(location: string, region: string): string;
  here(where: string): string;
  readonly offMap: string;
}

export interface NotebookLine {
  readonly where: string;
  readonly note: string | null;
  readonly find: string | null;
  /**
   * Location and region without the building; null when only the building name is known.
   */
  readonly town: string | null;
}

export function notebookPlaceLine(
  place: NotebookPlace | null | undefined,
  texts: NotebookTexts,
): NotebookLine | null {
  if (!place) return null;
  const { buildingName, locationName, regionName, here, onMap, find } = place;
  // Empty names count as missing: a location alone stands bare, a region alone goes through
  // `somewhere`, and neither gives null.
  const town =
    locationName && regionName
      ? texts.located(locationName, regionName)
      : locationName || (regionName ? texts.somewhere(regionName) : null);
  if (!town && !buildingName) return null;
  const where = addressText(buildingName ?? '', town ?? '');
  // The note needs a location name and `onMap` strictly false, so an undefined `onMap` adds no
  // note.
  return {
    where: here ? texts.here(where) : where,
    note: locationName && onMap === false ? texts.offMap : null,
    find: find ?? null,
    town,
  };
}

/** The places that the player has been told about, without duplicates. */
export function placesOf(quest: Quest): readonly QuestSite[] {
  // Keyed by site, so a Place and a Person found there yield one entry; a later duplicate replaces
  // the value but keeps the first one's position.
  const places = new Map<string, QuestSite>();
  for (const resource of quest.resources.values()) {
    if (!quest.known.has(resource.symbol)) continue;
    // A Person whose `at` is null is skipped before `foundAt` is called, and kinds other than
    // Place and Person give no site.
    const site =
      resource.kind === 'Place'
        ? resource.siteDetails
        : resource.kind === 'Person' && resource.at !== null
          ? foundAt(quest, resource)
          : null;
    // The site type is part of the key, so one building can appear once per type.
    if (site) places.set(`${site.mapId}/${site.buildingKey}/${site.siteType}`, site);
  }
  return [...places.values()];
}
