/** The recall spell: marks a place and returns the caster to it. */

import * as v from 'valibot';
import { SOUND } from '../../core/codes/sounds';
import { savedForm, section } from '../../core/saveSection';
import { text } from '../../core/schema';
import { effectType } from '../../rules/magic/effects';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { pickFromList } from '../../ui/parts/pickFromList';
import { returnToPlace } from '../returnToPlace';
import type { Fleet } from '../sailing/fleet';
import { placeOf, SAVED_PLACE, type SavedPlace } from '../savedPlace';
import type { WorldRuntime } from '../worldRuntime';
import { type RecallBinding, recallRespawnReady } from './respawn';

const RECALL = effectType('recall');
/**
 * The negative location index tells `#arrived` that there is no dungeon to check.
 */
const NOWHERE: RecallBinding = {
  TemplateMapX: -1,
  TemplateMapY: -1,
  TemplateRegionIndex: -1,
  TemplateLocationIndex: -1,
};

interface Mark {
  readonly place: SavedPlace;
  readonly name: string;
  /** The dungeon of the mark; `NOWHERE` for any other place. */
  readonly binding: RecallBinding;
  /** Uid of the player's boat, if the mark was set on her deck. It moves with her. */
  readonly boat?: number;
}

/**
 * An index that a save lacks is read as -1, the same as in `NOWHERE`.
 */
const INDEX = v.optional(v.pipe(v.number(), v.integer()), -1);
const SAVED = savedForm(
  'recall',
  v.nullable(
    v.object({
      place: SAVED_PLACE,
      name: text(80),
      binding: v.object({
        TemplateMapX: INDEX,
        TemplateMapY: INDEX,
        TemplateRegionIndex: INDEX,
        TemplateLocationIndex: INDEX,
      }),
      boat: v.exactOptional(v.number()),
    }),
  ),
);

/**
 * Casting the spell leads to `#ask`, which sets a mark or returns to the one there is. There is
 * one mark at a time, and a new one replaces it as a whole.
 */
export class Recall {
  #mark: Mark | null = null;
  /**
   * True during a return. It blocks a second one, and `#arrived` also reads it.
   */
  #returning = false;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    fleet: Pick<Fleet, 'gone'>,
  ) {
    this.#undo = [
      world.events.spellCast.on(({ effects }, target) => {
        // Only a spell without a target or one on the player counts.
        if (effects.some(({ type }) => type === RECALL) && (target === null || target === world.player))
          this.#ask();
      }),
      fleet.gone.on(() => this.#forgetLostBoat()),
    ];
  }

  /** A mark ends with its boat. It would lead into the sea, or to the next boat that gets the same uid. */
  #forgetLostBoat(): void {
    const { boat } = this.#mark ?? {};
    // Asks about the mark's own boat instead of comparing uids with the event, so the same check
    // also serves after loading.
    if (boat !== undefined && !this.world.sea.wayAboard(boat)) this.#mark = null;
  }

  #ask(): void {
    const mark = this.#mark;
    // With no mark yet there is nothing to choose, so the first cast marks the place at once.
    if (!mark) {
      this.#set();
      return;
    }
    // The order must match `labels`, since the list gives back only an index. An index without an
    // answer does nothing.
    const answers = [() => void this.#return(mark), () => this.#set()];
    const labels = [t('recall.return', { place: mark.name }), t('recall.markHere')];
    pickFromList(labels, (index) => answers[index]?.(), t('recall.title'));
  }

  #set(): void {
    const { world } = this;
    const place = placeOf(world);
    const dungeon = world.controller.dungeonLocation;
    const boat = world.sea.aboard();
    // The boat is stored only for a mark under the open sky. Inside, the return goes by the saved
    // place alone.
    this.#mark = {
      ...(boat === null || place.inside ? {} : { boat }),
      place,
      name: world.placeName() || t('recall.wild'),
      binding: dungeon
        ? {
            TemplateMapX: place.pixel.x,
            TemplateMapY: place.pixel.y,
            TemplateRegionIndex: dungeon.regionIndex,
            TemplateLocationIndex: dungeon.locationIndex,
          }
        : NOWHERE,
    };
    hudText(t('recall.marked'));
  }

  async #return(mark: Mark): Promise<void> {
    const { world } = this;
    // Recall does not work in prison.
    if (this.#returning || world.changing || !world.mayLeave()) return;
    // Set before the first `await`, so that another call in the meantime ends at the test above.
    this.#returning = true;
    try {
      // Asked at the time of the return, because the boat may have sailed since the mark was set.
      // If there is no way aboard, the player goes to the saved place.
      const ship = mark.boat === undefined ? null : world.sea.wayAboard(mark.boat);
      if (ship) await world.moveTo(ship.landing, ship.onward);
      else await returnToPlace(world, mark.place, mark.name);
      world.playAt(SOUND.SpellBlast, world.body.pos, 0.6);
      // Must run before `finally` clears `#returning`: `recallRespawnReady` answers false when no
      // return is under way, and every dungeon mark would then be reported as closed.
      if (!this.#arrived(mark)) hudText(t('recall.closed'));
    } finally {
      this.#returning = false;
    }
  }

  /** False if the mark's dungeon could not be entered. The player is then outside it. */
  #arrived({ binding }: Mark): boolean {
    // Without this, a mark outside dungeons would count as failed, since `recallRespawnReady`
    // demands that the player is in one.
    if (binding.TemplateLocationIndex < 0) return true;
    const { controller, streamer } = this.world;
    // The anchor is the binding itself, so the comparison of the two is always true here. What
    // decides is whether the map pixel and the dungeon are those of the mark.
    const state = {
      isRespawning: () => this.#returning,
      loadInProgress: () => controller.changing,
      anchor: () => binding,
    };
    const here = { pixel: streamer.current, dungeon: controller.dungeonLocation };
    return recallRespawnReady(state, binding, (wanted, anchor) => wanted === anchor, here);
  }

  readonly section = section(SAVED, {
    write: () => this.#mark,
    load: (mark) => {
      this.#mark = mark;
    },
    // Not done in `load`, because the check needs an answer from the sea about the boat.
    loaded: () => this.#forgetLostBoat(),
  });

  /**
   * Stops listening for spells and lost boats. The mark itself stays.
   */
  end(): void {
    for (const undo of this.#undo) undo();
  }
}
