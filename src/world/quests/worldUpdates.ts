/** Changes that quests make to buildings and ships. They last until a quest changes them again. */

import * as v from 'valibot';
import type { LocationRecord } from '../../assets/records';
import { savedForm, section } from '../../core/saveSection';
import { book, list, text } from '../../core/schema';
import {
  getWorldDataVariants,
  setWorldDataVariants,
  type WorldDataVariants,
} from '../../land/blocks/variants';
import { changeBlock } from '../../land/blocks/variedBlocks';
import type { WorldChange } from '../../quests/questHost';
import type { Uses } from '../uses';

const NOTHING_CHANGED = {
  newLocationVariants: [],
  locationVariants: {},
  blockVariants: {},
  buildingVariants: {},
} satisfies WorldDataVariants;

const CHANGES = book(text(40), 500);
const SAVED = savedForm('worldVariants', {
  newLocationVariants: list(text(40), 500),
  locationVariants: CHANGES,
  blockVariants: CHANGES,
  buildingVariants: CHANGES,
  aboard: v.nullable(v.number()),
});

export class WorldUpdates {
  /** Harbour of the ship that the player is on. */
  aboard: LocationRecord | null = null;

  constructor(private readonly world: Uses<'data' | 'living' | 'streamer'>) {
    // Another character may have been played since the page was loaded.
    this.#replace(NOTHING_CHANGED);
  }

  /** Land that was loaded in the menu still has the old ones. */
  #replace(variants: WorldDataVariants): void {
    const before = JSON.stringify(getWorldDataVariants());
    setWorldDataVariants(variants);
    if (JSON.stringify(getWorldDataVariants()) !== before) this.world.streamer.rebuildAll();
  }

  update(change: WorldChange): void {
    const { data, living, streamer } = this.world;
    const place = changeBlock(change, data.maps, data.blocks, this.aboard);
    if (!place) {
      console.warn(`[quest] no location contains block ${change.block}, nothing changed`);
      return;
    }
    const { x, y } = place.mapPixel;
    const isHere = streamer.current.x === x && streamer.current.y === y;
    // The town around the player does not vanish for a few crates on a deck. They are gone at the next visit.
    if (change.record === null && isHere) return;
    if (change.record !== null) living.forget(place.mapTableData.mapId);
    streamer.rebuild(x, y);
  }

  readonly section = section(SAVED, {
    write: () => ({ ...getWorldDataVariants(), aboard: this.aboard?.mapTableData.mapId ?? null }),
    load: ({ aboard, ...variants }) => {
      const { maps } = this.world.data;
      const at = maps.atMapId(aboard ?? -1);
      this.aboard = at && maps.getLocation(at.region, at.location);
      this.#replace(variants);
    },
  });
}
