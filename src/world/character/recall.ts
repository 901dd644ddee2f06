/** The spell of recall: it marks a place, and brings its caster back there from wherever he is. */

import { SOUND } from '../../core/codes/sounds';
import type { Json, SaveSection } from '../../core/saveSection';
import { effectType } from '../../rules/magic/effects';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import { pickFromList } from '../../ui/parts/pickFromList';
import { comeBack } from '../comeBack';
import { placeOf, readPlace, type SavedPlace, writePlace } from '../savedPlace';
import type { WorldRuntime } from '../worldRuntime';
import { type RecallBinding, recallRespawnReady } from './respawn';

const RECALL = effectType('recall');
const NOWHERE: RecallBinding = {
  TemplateMapX: -1,
  TemplateMapY: -1,
  TemplateRegionIndex: -1,
  TemplateLocationIndex: -1,
};

interface Mark {
  readonly place: SavedPlace;
  readonly name: string;
  /** The dungeon that it lies in; `NOWHERE` for any other place. */
  readonly binding: RecallBinding;
}

export class Recall {
  #mark: Mark | null = null;
  #returning = false;
  readonly #undo: () => void;

  constructor(private readonly world: WorldRuntime) {
    this.#undo = world.events.spellCast.on(({ effects }, target) => {
      if (effects.some(({ type }) => type === RECALL) && (target === null || target === world.player))
        this.#ask();
    });
  }

  #ask(): void {
    const mark = this.#mark;
    if (!mark) {
      this.#set();
      return;
    }
    const answers = [() => void this.#return(mark), () => this.#set()];
    const labels = [t('recall.return', { place: mark.name }), t('recall.markHere')];
    pickFromList(labels, (index) => answers[index]?.(), t('recall.title'));
  }

  #set(): void {
    const { world } = this;
    const place = placeOf(world);
    const dungeon = world.controller.dungeonLocation;
    this.#mark = {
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
    // Magic opens no cell: whoever is kept serves their time.
    if (this.#returning || world.changing || !world.mayLeave()) return;
    this.#returning = true;
    try {
      await comeBack(world, mark.place, mark.name);
      world.playAt(SOUND.SpellBlast, world.body.pos, 0.6);
      if (!this.#arrived(mark)) hudText(t('recall.closed'));
    } finally {
      this.#returning = false;
    }
  }

  /** A dungeon may have closed in the meantime: then one stands before it. */
  #arrived({ binding }: Mark): boolean {
    if (binding === NOWHERE) return true;
    const { controller, streamer } = this.world;
    const state = {
      isRespawning: () => this.#returning,
      loadInProgress: () => controller.changing,
      anchor: () => binding,
    };
    const here = { pixel: streamer.current, dungeon: controller.dungeonLocation };
    return recallRespawnReady(state, binding, (wanted, anchor) => wanted === anchor, here);
  }

  get section(): SaveSection {
    return {
      key: 'recall',
      moments: {},
      write: (): Json =>
        this.#mark && {
          place: writePlace(this.#mark.place),
          name: this.#mark.name,
          binding: { ...this.#mark.binding },
        },
      load: (raw) => {
        this.#mark = readMark(raw);
      },
    };
  }

  end(): void {
    this.#undo();
  }
}

function readMark(raw: Json | undefined): Mark | null {
  if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) return null;
  const { place: rawPlace, name, binding: rawBinding } = raw as Readonly<Record<string, Json>>;
  const place = readPlace(rawPlace);
  if (!place || typeof name !== 'string') return null;
  const known = (typeof rawBinding === 'object' && rawBinding !== null ? rawBinding : {}) as Readonly<
    Record<string, Json>
  >;
  const numberOf = (key: keyof RecallBinding) => (Number.isInteger(known[key]) ? (known[key] as number) : -1);
  const binding = {
    TemplateMapX: numberOf('TemplateMapX'),
    TemplateMapY: numberOf('TemplateMapY'),
    TemplateRegionIndex: numberOf('TemplateRegionIndex'),
    TemplateLocationIndex: numberOf('TemplateLocationIndex'),
  };
  return { place, name, binding: binding.TemplateLocationIndex < 0 ? NOWHERE : binding };
}
