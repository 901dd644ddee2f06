/** What quests change of the land until they change it again: a building, or the deck of a ship. */

import type { LocationRecord } from '../../assets/records';
import { numberOf, recordOf } from '../../core/loose';
import type { SaveSection } from '../../core/saveSection';
import {
  getWorldDataVariants,
  setWorldDataVariants,
  type WorldDataVariants,
} from '../../land/blocks/variants';
import { changeBlock } from '../../land/blocks/variedBlocks';
import type { WorldChange } from '../../quests/questHost';
import type { WorldRuntime } from '../worldRuntime';

const NOTHING_CHANGED = {
  newLocationVariants: [],
  locationVariants: {},
  blockVariants: {},
  buildingVariants: {},
} satisfies WorldDataVariants;

export class WorldUpdates {
  /** The harbour in which the ship lies that the player is on. */
  aboard: LocationRecord | null = null;

  constructor(private readonly world: WorldRuntime) {
    // The page may have played another life before.
    setWorldDataVariants(NOTHING_CHANGED);
  }

  update(change: WorldChange): void {
    const { data, streamer } = this.world;
    const place = changeBlock(change, data.maps, data.blocks, this.aboard);
    if (place) streamer.rebuild(place.mapPixel.x, place.mapPixel.y);
    else console.warn(`[quest] no place of this land has ${change.block} to change`);
  }

  readonly section: SaveSection = {
    key: 'worldVariants',
    moments: {},
    write: () =>
      JSON.parse(
        JSON.stringify({ ...getWorldDataVariants(), aboard: this.aboard?.mapTableData.mapId ?? null }),
      ),
    load: (raw) => {
      const { maps } = this.world.data;
      const at = maps.atMapId(numberOf(recordOf(raw)['aboard'], -1));
      this.aboard = at && maps.getLocation(at.region, at.location);
      const before = JSON.stringify(getWorldDataVariants());
      setWorldDataVariants({ ...NOTHING_CHANGED, ...recordOf(raw) });
      if (JSON.stringify(getWorldDataVariants()) !== before) this.world.streamer.rebuildAll();
    },
  };
}
