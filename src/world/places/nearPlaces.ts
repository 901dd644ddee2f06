/** Adds the player's own places near them to the scene, with their portals, and removes those left behind. */

import type { Poi, PoiLight, PoiPart } from '../../rules/property/poi';
import type { WorldRuntime } from '../worldRuntime';
import { levelled, pixelsAway } from './poiLand';
import type { PortalRings } from './portalRings';
import { StandingPoi } from './standingPoi';

/** Seconds between checks. */
const CHECK_INTERVAL_S = 0.7;

interface Standing {
  readonly poi: Poi;
  /** The ground that it was placed on. If that is rebuilt, the place is as well. */
  readonly ground: unknown;
  scenery: StandingPoi | null;
}

export class NearPlaces {
  readonly #standing = new Map<string, Standing>();
  #untilLook = 0;
  /**
   * The piece that the player is moving is hidden in its old place. While the player builds, pieces cannot be
   * used.
   */
  #lifted: PoiPart | PoiLight | null = null;
  #arranging = false;

  constructor(
    private readonly world: WorldRuntime,
    private readonly rings: PortalRings,
  ) {}

  step(seconds: number, places: () => readonly Poi[]): void {
    if (this.rings.stands && this.world.controller.mode === 'exterior') this.rings.step();
    this.#untilLook -= seconds;
    if (this.#untilLook <= 0) this.#update(places());
  }

  #update(places: readonly Poi[]): void {
    this.#untilLook = CHECK_INTERVAL_S;
    const { streamer, controller } = this.world;
    if (controller.mode !== 'exterior' || (places.length === 0 && this.#standing.size === 0)) return;
    for (const poi of places) {
      const ground = streamer.at(poi.pixel.x, poi.pixel.y)?.ground;
      const isNear = pixelsAway(streamer, poi, [0, 0, 0]) <= 1;
      const standing = this.#standing.get(poi.id);
      if (standing && (!isNear || standing.ground !== ground)) this.remove(poi.id);
      if (ground && isNear && !this.#standing.has(poi.id) && this.#isLandThere(poi))
        void this.#addToScene(poi, ground);
    }
    void this.rings.update(places);
  }

  /** All land below the place must be loaded. It may reach into the next map pixel. */
  #isLandThere(poi: Poi): boolean {
    return [...poi.parts, ...poi.lights].every(({ at }) => levelled(this.world.streamer, poi, at) !== null);
  }

  async #addToScene(poi: Poi, ground: unknown): Promise<void> {
    const standing: Standing = { poi, ground, scenery: null };
    this.#standing.set(poi.id, standing);
    const stands = await StandingPoi.load(this.world, poi);
    if (this.#standing.get(poi.id) !== standing) stands?.release();
    else if (!stands) this.#standing.delete(poi.id);
    else {
      standing.scenery = stands;
      stands.show(this.#lifted, this.#arranging);
    }
  }

  /**
   * Removes a place from the scene. If it still exists, the next check adds it again in its current state.
   */
  remove(id: string): void {
    const standing = this.#standing.get(id);
    this.#standing.delete(id);
    standing?.scenery?.release();
    if (standing) this.rings.clear(standing.poi);
    this.#untilLook = 0;
  }

  show(lifted: PoiPart | PoiLight | null, arranging: boolean): void {
    this.#lifted = lifted;
    this.#arranging = arranging;
    for (const { scenery: stands } of this.#standing.values()) stands?.show(lifted, arranging);
  }

  draw(): void {
    for (const { scenery: stands } of this.#standing.values()) stands?.draw();
    this.rings.draw();
  }

  clear(): void {
    for (const { scenery: stands } of this.#standing.values()) stands?.release();
    this.#standing.clear();
    this.rings.clear();
  }
}
