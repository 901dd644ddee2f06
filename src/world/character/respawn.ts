/** Moves the player into the dungeon of a quest, and checks the arrival of a recall. */

import { mapPixelOf } from '../../assets/classic/mapTable';
import type { LocationRecord } from '../../assets/records';
import type { MapPixel } from '../../core/units';
import { inMiddle, type Landing } from '../landings';

/** Map pixel and dungeon of a recall mark. The names are those of saved games. */
export interface RecallBinding {
  /** Negative for none. */
  readonly TemplateMapX: number;
  readonly TemplateMapY: number;
  readonly TemplateRegionIndex: number;
  readonly TemplateLocationIndex: number;
}

export interface RespawnWorld {
  moveTo(there: Landing, onward: () => Promise<unknown>): Promise<void>;
  /** False if the place has no dungeon that can be entered. */
  startInDungeon(): Promise<boolean>;
}

/**
 * Moves the player into a quest's dungeon. If it has no entrance, they stay outside and the move still
 * completes.
 */
export function questRespawn(world: RespawnWorld, site: Pick<LocationRecord, 'mapTableData'>): Promise<void> {
  return world.moveTo(inMiddle(mapPixelOf(site.mapTableData)), async () => {
    if (!(await world.startInDungeon()))
      console.warn('[quest] respawn: no dungeon entrance at site - exterior landing');
  });
}

export interface RecallState<Anchor> {
  isRespawning(): boolean;
  loadInProgress(): boolean;
  anchor(): Anchor;
}

/** Whether a recall has arrived in the dungeon of its mark. */
export function recallRespawnReady<Anchor>(
  state: RecallState<Anchor>,
  binding: RecallBinding | null,
  matches: (binding: RecallBinding, anchor: Anchor) => boolean,
  here: {
    readonly pixel: MapPixel;
    readonly dungeon: Pick<LocationRecord, 'regionIndex' | 'locationIndex'> | null;
  },
): boolean {
  if (!state.isRespawning() || state.loadInProgress() || !binding || !here.dungeon) return false;
  if (!matches(binding, state.anchor())) return false;
  const { TemplateMapX: x, TemplateMapY: y } = binding;
  if (x >= 0 && y >= 0 && (here.pixel.x !== x || here.pixel.y !== y)) return false;
  return (
    here.dungeon.regionIndex === binding.TemplateRegionIndex &&
    here.dungeon.locationIndex === binding.TemplateLocationIndex
  );
}
