/** The player's own mark on the travel map, with a compass mark until they arrive. */

import * as v from 'valibot';
import { savedForm, section } from '../../core/saveSection';
import { MAP_PIXEL_METRES, type MapPixel } from '../../core/units';
import { nameOfRegion } from '../../land/places/placeNames';
import { t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import { arrivalOn } from '../landings';
import type { Uses } from '../uses';

const HALF = MAP_PIXEL_METRES / 2;
/** Metres from the mark at which the player has arrived. */
const ARRIVED_M = 250;
/** Check interval in seconds. */
const CHECK_INTERVAL_S = 0.5;

const PIXEL = v.pipe(v.number(), v.safeInteger());
/** Both are absent if there is no mark. */
const SAVED = savedForm('ownMark', { x: v.optional(PIXEL), y: v.optional(PIXEL) });

export class OwnMark {
  #at: MapPixel | null = null;
  readonly #marks: CompassMark[] = [];
  #untilCheck = 0;
  readonly #unsubscribe: () => void;

  constructor(private readonly world: Uses<'body' | 'controller' | 'data' | 'hud' | 'played' | 'streamer'>) {
    world.hud.compassMarks.answer('ownMark', () => this.#marks);
    this.#unsubscribe = world.played.on((seconds) => {
      this.#untilCheck -= seconds;
      if (this.#untilCheck <= 0) this.#update();
    });
  }

  get place(): MapPlace | null {
    const { maps } = this.world.data;
    if (!this.#at) return null;
    const { x, y } = this.#at;
    const region = nameOfRegion(maps.getRegion(maps.getRegionIndex(x, y) ?? -1));
    return { name: t('travel.marked'), region, kind: 'spots', rank: 1, pixel: this.#at };
  }

  put(at: MapPixel | null): void {
    this.#at = at && { x: at.x, y: at.y };
    this.#untilCheck = 0;
  }

  #update(): void {
    const { controller, streamer, body } = this.world;
    this.#untilCheck = CHECK_INTERVAL_S;
    this.#marks.length = 0;
    if (!this.#at || controller.mode !== 'exterior') return;
    const [west, , south] = streamer.pixelTranslation(this.#at.x, this.#at.y);
    // Journeys end there, too, which can be far from the map pixel's middle.
    const [x, , z] = arrivalOn(streamer, this.#at, [west + HALF, 0, south + HALF]);
    if (Math.hypot(x - body.pos[0], z - body.pos[2]) > ARRIVED_M) {
      this.#marks.push({ xz: [x, z], mark: 'spot', a: 1 });
      return;
    }
    this.#at = null;
    hudText(t('travel.markReached'));
  }

  readonly section = section(SAVED, {
    write: () => this.#at ?? {},
    load: ({ x, y }) => {
      this.#at = x === undefined || y === undefined ? null : { x, y };
    },
  });

  end(): void {
    this.#unsubscribe();
  }
}
