/** Walking or riding to a place by oneself while time runs faster: the road leads, and any key takes over again. */

import { MAP_PIXEL_METRES, type MapPixel, WORLD_WIDTH } from '../../core/units';
import { roadWay } from '../../rules/travel/roadWay';
import { TravelOptions } from '../../rules/travel/travelOptions';
import { input } from '../../systems/input/input';
import { readModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import { type Fights, isNearTown } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** Moments of play in each frame. */
const HASTE = 5;
/** Metres from a turning at which one looks to the next. */
const TURNING = 14;
/** Seconds without a step forwards until one admits that there is no way. */
const STUCK_AFTER = 12;
const TURN_SPEED = 3.5;

export class RoadJourney {
  readonly #travel: TravelOptions<MapPlace>;
  #way: readonly MapPixel[] = [];
  #next = 0;
  #seconds = 0;
  #best = Infinity;
  #stuck = 0;
  /** One is still among the houses where one began. */
  #leaving = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const camera = world.control.camera;
    this.#travel = new TravelOptions<MapPlace>(
      {
        worldTimeNow: () => world.clock.minutes,
        setMouseLookEnabled: () => {},
        setFacing: (yaw) => world.control.face(yaw),
        entity: () => world.player,
        roll100: () => 1 + Math.floor(Math.random() * 100),
        setDestinationName: (name) => hudText(t('walk.begins', { place: name })),
        showMessage: (message) => hudText(t(`walk.${message}`)),
        seconds: () => this.#seconds,
        start: () => {
          this.#take();
          return camera;
        },
        stopped: () => this.#release(),
      },
      { maxAvoidChance: readModSetting('travelOptions', 'CautiousTravel.MaxChanceToAvoidEncounter', 90) },
    );
    this.#undo = [
      world.played.on((seconds) => this.#pass(seconds)),
      world.controller.entered.on(() => this.stop()),
      input.windowsChanged.on((open) => open && this.stop()),
    ];
  }

  /** Whether one could walk there at all. */
  begin(place: MapPlace): void {
    const { world, fights } = this;
    if (fights.enemiesNearby || world.controller.mode !== 'exterior') {
      hudText(t(fights.enemiesNearby ? 'travel.enemies' : 'travel.inside'));
      return;
    }
    const { maps } = world.data;
    const { roads, tracks } = maps.planes;
    const at = (plane: Uint8Array, x: number, y: number) => plane[y * WORLD_WIDTH + x] ?? 0;
    const way = roadWay(world.streamer.current, place.pixel, {
      climateAt: (x, y) => maps.getClimateIndex(x, y),
      roadsAt: (x, y) => at(roads, x, y) | at(tracks, x, y),
    });
    if (!way) {
      hudText(t('walk.noWay'));
      return;
    }
    this.#way = way;
    this.#next = Math.min(1, way.length - 1);
    this.#best = Infinity;
    this.#leaving = isNearTown(world);
    this.#travel.beginJourneyTo(place);
  }

  #take(): void {
    const { world } = this;
    world.haste = HASTE;
    this.#stuck = 0;
    world.control.pilot = (wish, camera, seconds) => {
      const yaw = this.#heading();
      const turn = Math.atan2(Math.sin(yaw - camera.yaw), Math.cos(yaw - camera.yaw));
      camera.yaw += turn * Math.min(1, seconds * TURN_SPEED);
      camera.pitch *= 1 - Math.min(1, seconds * 2);
      wish.x = Math.sin(camera.yaw);
      wish.z = Math.cos(camera.yaw);
      // A horse has breath for both; one's own lasts for a mile or two.
      wish.gait = world.hooks.pace() > 1 ? 'run' : 'walk';
      // What lies across the way is jumped.
      wish.jump = this.#stuck > 1 && Math.floor(this.#stuck * 2) % 2 === 0;
    };
  }

  #release(): void {
    this.world.haste = 0;
    this.world.control.pilot = null;
  }

  #middleOf({ x, y }: MapPixel): readonly [x: number, z: number] {
    const corner = this.world.streamer.pixelTranslation(x, y);
    return [corner[0] + MAP_PIXEL_METRES / 2, corner[2] + MAP_PIXEL_METRES / 2];
  }

  #heading(): number {
    const [x, z] = this.#middleOf(this.#way[this.#next]!);
    const { pos } = this.world.body;
    return Math.atan2(x - pos[0], z - pos[2]);
  }

  #pass(seconds: number): void {
    const { world, fights } = this;
    this.#seconds += seconds;
    if (!this.#travel.autopilot) return;
    const lean = input.move();
    if (lean.x !== 0 || lean.y !== 0 || world.body.isPlayerSwimming) {
      this.stop();
      return;
    }
    if (fights.enemiesNearby && this.#travel.mindsEncounters() && !this.#travel.tryAvoidEncounter()) {
      this.stop();
      return;
    }
    const [x, z] = this.#middleOf(this.#way[this.#next]!);
    const away = Math.hypot(x - world.body.pos[0], z - world.body.pos[2]);
    const isLast = this.#next === this.#way.length - 1;
    const comesByTown = isNearTown(world);
    if (!comesByTown) this.#leaving = false;
    if ((comesByTown && !this.#leaving) || (isLast && away < TURNING)) {
      // A town on the way is a place to look at, and its houses are no road.
      hudText(t('walk.arrived', { place: world.placeName() || this.#travel.destinationName }));
      this.stop();
    } else if (away < TURNING && !isLast) {
      this.#next++;
      this.#best = Infinity;
    } else if (away < this.#best - 0.5) {
      this.#best = away;
      this.#stuck = 0;
    } else {
      this.#stuck += seconds;
      if (this.#stuck < STUCK_AFTER) return;
      hudText(t('walk.stuck'));
      this.stop();
    }
  }

  stop(): void {
    if (this.#travel.autopilot) this.#travel.endJourney();
  }

  end(): void {
    this.stop();
    for (const undo of this.#undo) undo();
  }
}
