/** Walking or riding to a place by oneself while time runs faster: the road leads, and any key takes over again. */

import { yawBetween } from '../../core/maths/scalar';
import { type MapPixel, type MutableVec3, TILE_METRES, type Vec3, WORLD_HEIGHT } from '../../core/units';
import type { LocationRect } from '../../land/ground/flatten';
import { roadLine } from '../../land/roads/roadLine';
import { roadsAlone, waysAt } from '../../land/roads/roadMasks';
import { aroundPlace, type Point } from '../../rules/travel/aroundPlace';
import { roadWay } from '../../rules/travel/roadWay';
import { TravelOptions } from '../../rules/travel/travelOptions';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { JunctionMap } from '../../ui/map/junctionMap';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import { type Fights, isNearTown } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { type JourneySettings, journeySettings, junctionMapSettings } from './journeySettings';
import { TravelView } from './travelView';

/** Moments of play in each frame. */
const HASTE = 5;
const [SLOWEST, FASTEST] = [1, 10];
/** Metres of open green between the edge of a walled town's squares and its walls. */
const GREEN = 24;
/** Map pixels of road that are laid out at a time. */
const AHEAD = 8;
/** Metres from a point of the road at which one looks to the next. */
const TURNING = 6;
/** Seconds without a step forwards until one admits that there is no way. */
const STUCK_AFTER = 12;
const TURN_SPEED = 3.5;

export class RoadJourney {
  readonly #travel: TravelOptions<MapPlace>;
  /** Map pixels of the way there, and how many of them have their road laid out. */
  #pixels: readonly MapPixel[] = [];
  #laid = 0;
  /** Points of the road as it lies on the ground, in metres of the land. */
  #way: readonly Point[] = [];
  readonly #corner: MutableVec3 = [0, 0, 0];
  #next = 0;
  #seconds = 0;
  #best = Infinity;
  #stuck = 0;
  /** One is still among the houses where one began. */
  #leaving = false;
  #haste = HASTE;
  /** The map of the roads stays after a journey. */
  #keepsMap = false;
  #settings: JourneySettings = journeySettings();
  readonly #junctions: JunctionMap;
  readonly #view: TravelView;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    stage: HTMLElement,
  ) {
    this.#junctions = new JunctionMap(stage);
    const camera = world.control.camera;
    this.#view = new TravelView(world);
    this.#travel = new TravelOptions<MapPlace>(
      {
        worldTimeNow: () => world.clock.ownMinutes,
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
      this.#settings,
    );
    this.#undo = [
      world.played.on((seconds) => this.#pass(seconds)),
      world.controller.entered.on(() => this.stop()),
      input.windowsChanged.on((open) => open && this.stop()),
    ];
  }

  /** The map pixels of the way there; null when there is water in it. */
  wayTo(pixel: MapPixel): readonly MapPixel[] | null {
    const { maps } = this.world.data;
    return roadWay(this.world.streamer.current, pixel, {
      climateAt: (x, y) => maps.getClimateIndex(x, y),
      roadsAt: (x, y) => (journeySettings().roads ? waysAt(maps.planes, x, y) : 0),
    });
  }

  begin(place: MapPlace, cautious = false): void {
    const { world, fights } = this;
    if (fights.enemiesNearby || world.controller.mode !== 'exterior') {
      hudText(t(fights.enemiesNearby ? 'travel.enemies' : 'travel.inside'));
      return;
    }
    this.#settings = journeySettings();
    this.#travel.settings = this.#settings;
    const way = this.wayTo(place.pixel);
    if (!way) {
      hudText(t('walk.noWay'));
      return;
    }
    this.#pixels = way;
    this.#laid = 0;
    this.#layAhead();
    const first = this.#nearest(this.#way);
    this.#way = [...this.#roundTown(this.#way[first]!), ...this.#way.slice(first)];
    this.#best = Infinity;
    this.#leaving = isNearTown(world);
    this.#haste = Math.round(HASTE * (cautious ? 1 - this.#settings.speedPenalty / 100 : 1));
    this.#travel.beginJourneyTo(place, cautious);
  }

  /** The next stretch of the road: to reckon a long way at once would hold up the picture. */
  #layAhead(): void {
    const { maps } = this.world.data;
    const end = this.#laid + AHEAD;
    // One more at either end tells how the road comes in and goes on.
    const stretch = this.#pixels.slice(Math.max(0, this.#laid - 1), end + 1);
    const line = roadLine(maps.planes, stretch, (x, y) => maps.locationAt(x, y) !== null);
    this.#way = line.slice(this.#laid > 0 ? 1 : 0, end < this.#pixels.length ? -1 : undefined);
    this.#laid = end;
    this.#next = 0;
  }

  /** From a gate one goes round the town to the road, and not along its wall. */
  #roundTown(to: Point): readonly Point[] {
    const { streamer, body } = this.world;
    const plan = this.world.townHere()?.plan;
    if (!plan) return [];
    const { rect, location } = plan;
    const green = location.exterior.exteriorData.walled ? GREEN : 0;
    const land = this.#land;
    const corner = streamer.pixelTranslation(streamer.current.x, streamer.current.y);
    const [x, z] = [corner[0] - land[0], corner[2] - land[2]];
    return aroundPlace([body.pos[0] - land[0], body.pos[2] - land[2]], to, {
      west: x + rect.xMin * TILE_METRES + green,
      south: z + rect.yMin * TILE_METRES + green,
      east: x + rect.xMax * TILE_METRES - green,
      north: z + rect.yMax * TILE_METRES - green,
    });
  }

  /** Where one comes onto the road: the point after the nearest one, so that nobody turns back first. */
  #nearest(road: readonly Point[]): number {
    const away = road.map((point) => this.#awayFrom(point));
    return Math.min(away.indexOf(Math.min(...away)) + 1, away.length - 1);
  }

  #take(): void {
    const { world } = this;
    world.haste = this.#haste;
    if (!this.#settings.firstPerson) void this.#view.begin();
    this.#stuck = 0;
    world.control.pilot = (wish, camera, seconds) => {
      const yaw = this.#heading();
      const turn = yawBetween(camera.yaw, yaw);
      camera.yaw += turn * Math.min(1, seconds * TURN_SPEED);
      camera.pitch *= 1 - Math.min(1, seconds * 2);
      wish.x = Math.sin(camera.yaw);
      wish.z = Math.cos(camera.yaw);
      // A horse has breath for both; one's own lasts for a mile or two.
      wish.gait = world.hooks.pace() > 1 ? 'run' : 'walk';
      // What lies across the way is jumped.
      wish.jump = this.#settings.avoidsObstacles && this.#stuck > 1 && Math.floor(this.#stuck * 2) % 2 === 0;
    };
  }

  #release(): void {
    this.world.haste = 0;
    this.world.control.pilot = null;
    this.#view.end();
    this.#keepsMap = junctionMapSettings().stays;
    if (!this.#keepsMap) this.#junctions.hide();
  }

  /** Scene position of the land's south-western corner, from which the way is counted. */
  get #land(): MutableVec3 {
    return this.world.streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#corner);
  }

  #awayFrom([x, z]: Point): number {
    const land = this.#land;
    const { pos } = this.world.body;
    return Math.hypot(land[0] + x - pos[0], land[2] + z - pos[2]);
  }

  #heading(): number {
    const [x, z] = this.#way[this.#next]!;
    const land = this.#land;
    const { pos } = this.world.body;
    return Math.atan2(land[0] + x - pos[0], land[2] + z - pos[2]);
  }

  #pass(seconds: number): void {
    const { world, fights } = this;
    this.#seconds += seconds;
    if (this.#travel.autopilot || this.#keepsMap) this.#showJunctions();
    if (!this.#travel.autopilot) return;
    this.#view.follow();
    this.#changePace();
    const lean = input.move();
    if (lean.x !== 0 || lean.y !== 0 || world.body.isPlayerSwimming) {
      if (world.body.isPlayerSwimming) hudText(t('walk.water'));
      this.stop();
      return;
    }
    if (fights.enemiesNearby && this.#travel.mindsEncounters() && !this.#travel.tryAvoidEncounter()) {
      this.stop();
      return;
    }
    if (this.#isSpent()) {
      hudText(t('walk.spent'));
      this.stop();
      return;
    }
    const isLast = this.#next === this.#way.length - 1 && this.#laid >= this.#pixels.length;
    const comesByTown = isNearTown(world);
    if (!comesByTown) this.#leaving = false;
    const halts = comesByTown && !this.#leaving && (isLast || !this.#passesBy());
    // Whoever goes round a town has another way before them now.
    const away = this.#awayFrom(this.#way[this.#next]!);
    if (halts || (isLast && away < TURNING)) {
      // A town on the way is a place to look at, and its houses are no road.
      hudText(t('walk.arrived', { place: world.placeName() || this.#travel.destinationName }));
      this.stop();
    } else if (away < TURNING && !isLast) {
      this.#next++;
      if (this.#next === this.#way.length) this.#layAhead();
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

  /** Whoever is careful rests before they drop. */
  #isSpent(): boolean {
    const { health, maxHealth, fatigue } = this.world.player;
    const { leastHealth, leastFatigue } = this.#settings;
    return (
      this.#travel.destinationCautious && (health * 100 < maxHealth * leastHealth || fatigue < leastFatigue)
    );
  }

  /** Round a town that is not where one goes, if the player wants no halt there; false to halt. */
  #passesBy(): boolean {
    const { pause } = this.#settings;
    const here = this.world.townHere()?.plan;
    const goal = this.#travel.destinationSummary?.pixel;
    const { x, y } = this.world.streamer.current;
    if (!here || pause === 'nearby' || (goal?.x === x && goal.y === y)) return false;
    if (pause === 'entered') return !this.#isInside(here.rect, this.world.body.pos);
    const corner = this.world.streamer.pixelTranslation(x, y);
    const land = this.#land;
    const beyond = this.#way.findIndex(
      ([east, north], place) =>
        place > this.#next && !this.#isInside(here.rect, [east + land[0], corner[1], north + land[2]]),
    );
    if (beyond < 0) return false;
    this.#way = [...this.#roundTown(this.#way[beyond]!), ...this.#way.slice(beyond)];
    this.#next = 0;
    this.#best = Infinity;
    this.#leaving = true;
    return true;
  }

  #isInside(rect: LocationRect, [x, , z]: Vec3): boolean {
    const { streamer } = this.world;
    const [west, , south] = streamer.pixelTranslation(streamer.current.x, streamer.current.y);
    return (
      x > west + rect.xMin * TILE_METRES &&
      x < west + rect.xMax * TILE_METRES &&
      z > south + rect.yMin * TILE_METRES &&
      z < south + rect.yMax * TILE_METRES
    );
  }

  /** Time runs faster or slower on the way, by the keys that rise and sink elsewhere. */
  #changePace(): void {
    const by = Number(input.pressed('floatUp')) - Number(input.pressed('floatDown'));
    if (by === 0) return;
    this.#haste = Math.min(FASTEST, Math.max(SLOWEST, this.#haste + by));
    this.world.haste = this.#haste;
    hudText(t('walk.pace', { n: this.#haste }));
  }

  #showJunctions(): void {
    const { controller, data, streamer } = this.world;
    const { maps } = data;
    const { current } = streamer;
    const look = junctionMapSettings();
    const isOffPaths = waysAt(maps.planes, current.x, current.y) === 0;
    if (!look.on || controller.mode !== 'exterior' || (isOffPaths && !look.offPaths)) {
      this.#junctions.hide();
      return;
    }
    this.#junctions.show(
      current,
      {
        roadsAt: (x, y) => ({ roads: roadsAlone(maps.planes, x, y), tracks: waysAt(maps.planes, x, y) }),
        placeAt: (x, y) => maps.locationAt(x, y) !== null,
      },
      look,
    );
  }

  stop(): void {
    if (this.#travel.autopilot) this.#travel.endJourney();
  }

  end(): void {
    this.stop();
    this.#junctions.end();
    for (const undo of this.#undo) undo();
  }
}
