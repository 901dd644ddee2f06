/**
 * Travelling along the roads with time running faster. The player walks or rides automatically; any movement
 * key stops. The follow key continues an interrupted journey, or follows the road to the next crossing.
 */

import * as v from 'valibot';
import { GAME_SECONDS_PER_SECOND } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { yawBetween } from '../../core/maths/scalar';
import { savedForm, section } from '../../core/saveSection';
import { flag, text } from '../../core/schema';
import { facing, MAP_PIXEL_METRES, type MapPixel } from '../../core/units';
import { nameOfPlace } from '../../land/places/placeNames';
import { isCrossroads, roadsAlone, waysAt } from '../../land/roads/roadMasks';
import { RUN_SPEED, SWIM_DEPTH, WALK_SPEED } from '../../player/bodySizes';
import { travelMap } from '../../rules/travel/mapFilters';
import { roadAhead } from '../../rules/travel/roadWay';
import { AVOIDED_SECONDS, TravelOptions } from '../../rules/travel/travelOptions';
import { OfferedButtons } from '../../systems/input/handButtons';
import { type Device, input } from '../../systems/input/input';
import { keyOf } from '../../systems/input/keyOf';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import { KeyBar } from '../../ui/hud/keyBar';
import { JunctionMap } from '../../ui/map/junctionMap';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { hudText } from '../../ui/notify';
import { burdenRefusal } from '../character/playerLife';
import { type Fights, isNearTown } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import {
  FOLLOWS_BY_PAD,
  followKeyName,
  followKeys,
  goesOneself,
  type JourneySettings,
  journeySettings,
  junctionMapSettings,
  watchJourneySettings,
} from './journeySettings';
import { journeyHindrance } from './journeyTime';
import { wayOverLand } from './overland';
import { hideForJourney, TravelView } from './travelView';
import { WayAhead } from './wayAhead';

/** `world.haste` while travelling, and its limits. */
const DEFAULT_SPEED = 5;
const [MIN_SPEED, MAX_SPEED] = [1, 10];
const BY_JUMPING = { faster: 'jump', slower: 'crouch' } as const;
const PACE_KEYS = {
  keys: { faster: 'floatUp', slower: 'floatDown' },
  pad: BY_JUMPING,
  touch: BY_JUMPING,
} as const;
const NOTHING_SHOWN = { left: -1, haste: 0 } as const;
/** Length of a road compared with the straight line. */
const ROAD_LENGTH_FACTOR = 1.15;
/** Seconds without progress until a way around is tried, and until the journey stops. */
const BLOCKED_AFTER_S = 0.8;
const GIVE_UP_AFTER_S = 60;
/** Seconds for which one side of an obstacle is tried first. Each further try lasts twice as long as the one before. */
const FIRST_SIDE_S = 4;
/** Metres that must be free there, and how many they may rise. */
const [LOOKAHEAD_M, MAX_RISE_M] = [2.5, 2.8];
/** Metres to a wing of a gate, at which the player opens it. */
const GATE_REACH_M = 4;
const TURNS = [0.5, 0.9, 1.3, 1.8, 2.3] as const;
const TURN_SPEED = 3.5;
/** Hours between which a journey stops at an inn. */
const [DUSK, DAWN] = [20, 5];

interface InterruptedJourney {
  readonly place: MapPlace;
  readonly cautious: boolean;
}

/** Game minutes for `pixels` map pixels of road at a speed in metres per second. */
export const roadMinutes = (pixels: number, speed: number): number =>
  (pixels * MAP_PIXEL_METRES * ROAD_LENGTH_FACTOR * GAME_SECONDS_PER_SECOND) / speed / 60;

const spotNamed = (name: string, pixel: MapPixel): MapPlace => ({
  name,
  region: '',
  kind: 'spots',
  rank: 0,
  pixel,
});

/** Destination of the current or interrupted journey. */
const SAVED = savedForm(
  'journey',
  v.nullable(v.object({ name: text(80), x: v.number(), y: v.number(), cautious: flag() })),
);

export class RoadJourney {
  readonly #travel: TravelOptions<MapPlace>;
  readonly #way: WayAhead;
  #seconds = 0;
  #nearest = Infinity;
  #stuck = 0;
  /** Still in the town where the journey began. */
  #leaving = false;
  #haste = DEFAULT_SPEED;
  readonly #buttons = new OfferedButtons(Object.values(PACE_KEYS.touch));
  /** What the key bar shows now. */
  #shownKeys: { readonly left: number; readonly haste: number; readonly device?: Device } = NOTHING_SHOWN;
  /** The minimap stays visible after the journey. */
  #keepsMap = false;
  /** Restores the grass and weather that the journey turned off. */
  #restoreView: (() => void) | null = null;
  /** An interrupted journey that can be continued. */
  #interrupted: InterruptedJourney | null = null;
  /** Whether those whom the player guards were in a fight in the last step. */
  #wereAttacked = false;
  #settings: JourneySettings = journeySettings();
  #followKeys = followKeys();
  readonly #junctions: JunctionMap;
  readonly #keys: KeyBar;
  readonly #view: TravelView;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    stage: HTMLElement,
  ) {
    this.#way = new WayAhead(world);
    this.#junctions = new JunctionMap(stage);
    this.#keys = new KeyBar(stage);
    const camera = world.control.camera;
    this.#view = new TravelView(world, fights);
    this.#travel = new TravelOptions<MapPlace>(
      {
        worldTimeNow: () => world.clock.ownMinutes,
        setMouseLookEnabled: () => {},
        setFacing: (yaw) => world.control.face(yaw),
        entity: () => world.player,
        roll100: () => 1 + Math.floor(Math.random() * 100),
        setDestinationName: (name) => hudText(t('walk.begins', { place: name })),
        showMessage: (message) => {
          hudText(t(`walk.${message}`));
          if (message === 'MsgAvoidSuccess') this.#slipPast();
        },
        seconds: () => this.#seconds,
        start: () => {
          this.#started();
          return camera;
        },
        stopped: () => this.#stopped(),
      },
      this.#settings,
    );
    world.journeys.isWalking.answer('journey', () => this.isOn);
    world.mount.stepsHeard.answer('journey', () => this.#travel.autopilot === null || this.#settings.steps);
    this.#undo = [
      watchJourneySettings(() => {
        this.#followKeys = followKeys();
        // Drawn again if it stays, as its look may have changed.
        this.#keepsMap &&= goesOneself() && junctionMapSettings().stays;
        this.#junctions.hide();
      }),
      world.played.on((seconds) => this.#update(seconds)),
      world.controller.entered.on(() => this.stop()),
      // At this pace, a foe or the morning sun would kill the player within seconds.
      fights.struck.on((lost) => {
        if (this.isOn && lost > 0) this.#interrupt();
      }),
      world.departing.on(() => {
        this.#interrupted = null;
      }),
      world.events.campNoticed.on((x, z) => {
        this.#way.avoidCamp(x, z);
        if (this.isOn) this.#interrupt(t('walk.camp'));
      }),
      input.windowsChanged.on((open) => open && this.#travel.autopilot && this.#interrupt()),
    ];
  }

  get isOn(): boolean {
    return this.#travel.autopilot !== null;
  }

  /** Map pixels of the route. Null if water blocks it. */
  wayTo(pixel: MapPixel): readonly MapPixel[] | null {
    const { data, streamer } = this.world;
    return wayOverLand(data, streamer.current, pixel, journeySettings().roads);
  }

  begin(place: MapPlace, cautious = false, way = this.wayTo(place.pixel)): void {
    const { world } = this;
    const hindrance = journeyHindrance(world) ?? burdenRefusal(world.player);
    // From a deck, the way would lead over the side.
    if (!way || hindrance || world.sea.afloat.first()) {
      hudText(hindrance ?? t('walk.noWay'));
      return;
    }
    this.#settings = journeySettings();
    this.#travel.settings = this.#settings;
    this.#way.begin(way);
    this.#nearest = Infinity;
    this.#leaving = isNearTown(world);
    this.#haste = Math.round(DEFAULT_SPEED * (cautious ? 1 - this.#settings.speedPenalty / 100 : 1));
    this.#travel.beginJourneyTo(place, cautious, this.#minutesFor(way.length - 1));
  }

  /** Game minutes for `pixels` map pixels of road at the current speed. */
  #minutesFor(pixels: number): number {
    const guarded = this.world.journeys.guarded.first();
    if (guarded) return roadMinutes(pixels, guarded.speed);
    const { body, mount } = this.world;
    return roadMinutes(pixels, (mount.pace() > 1 ? RUN_SPEED : WALK_SPEED) * body.pace);
  }

  /** Share of the player's speed at which they walk. */
  get #share(): number {
    return this.world.journeys.guarded.first()?.share ?? 1;
  }

  /** Walks with a party that the player guards, continues the interrupted journey, or follows the road here. */
  #follow(): void {
    const { world } = this;
    // The same key takes all from a heap, which may be gone by now. Beside people, companions and horses it is free.
    const aim = world.target === '' ? null : world.lookedAt();
    const isBesideLoot = world.hands.wheelTaken();
    const isFree =
      !isBesideLoot && (aim === null || aim.thing.kind === 'person' || aim.thing.kind === 'creature');
    if (!goesOneself() || world.controller.mode !== 'exterior' || !isFree || world.hands.keysTaken) return;
    const { current } = world.streamer;
    const guarded = world.journeys.guarded.first();
    if (guarded) {
      this.begin(spotNamed(guarded.name, guarded.pixel));
      return;
    }
    if (this.#interrupted) {
      this.begin(this.#interrupted.place, this.#interrupted.cautious);
      return;
    }
    const { maps } = world.data;
    const isPlace = (x: number, y: number) => maps.placeOn(x, y) !== null;
    const way = roadAhead(current, world.control.camera.yaw, {
      roadsAt: (x, y) => waysAt(maps.planes, x, y),
      isPlace,
    });
    const pixel = way?.at(-1);
    if (!way || !pixel) {
      hudText(t('walk.noRoad'));
      return;
    }
    const name = nameOfPlace(maps.placeOn(pixel.x, pixel.y)) || t('walk.crossroads');
    this.begin(spotNamed(name, pixel), false, way);
  }

  #started(): void {
    const { world } = this;
    this.#buttons.show(true);
    world.haste = this.#haste;
    if (!this.#settings.firstPerson) this.#view.begin();
    this.#restoreView ??= hideForJourney(world, this.#settings);
    this.#stuck = 0;
    this.#interrupted = null;
    world.control.pilot = (wish, camera, seconds) => {
      const yaw = this.#pastObstacles(this.#way.heading);
      const turn = yawBetween(camera.yaw, yaw);
      camera.yaw += turn * Math.min(1, seconds * TURN_SPEED);
      camera.pitch *= 1 - Math.min(1, seconds * 2);
      const share = this.#share;
      wish.x = Math.sin(camera.yaw) * share;
      wish.z = Math.cos(camera.yaw) * share;
      // A horse can run all the way; a player on foot would tire after a mile or two.
      wish.gait = world.mount.pace() > 1 ? 'run' : 'walk';
      wish.crouch = false;
      // Jumps over low obstacles.
      wish.jump = this.#settings.avoidsObstacles && this.#stuck > 1 && Math.floor(this.#stuck * 2) % 2 === 0;
    };
  }

  /** Steers around an obstacle: first to the right, then farther to the left, and so on. */
  #pastObstacles(yaw: number): number {
    if (!this.#settings.avoidsObstacles || this.#stuck < BLOCKED_AFTER_S) return yaw;
    const { body, controller } = this.world;
    const [x, y, z] = body.pos;
    const side = Math.floor(Math.log2(this.#stuck / FIRST_SIDE_S + 1)) % 2 === 0 ? 1 : -1;
    const { scene } = controller;
    const { collider } = scene.stage;
    const free = TURNS.find((turn) => {
      const [sin, , cos] = facing(yaw + turn * side);
      const [toX, toZ] = [x + sin * LOOKAHEAD_M, z + cos * LOOKAHEAD_M];
      const ground = collider.groundHeight(toX, toZ);
      const isWet = (scene.waterAt(toX, toZ) ?? -Infinity) - ground > SWIM_DEPTH;
      return (
        !isWet &&
        ground - y < MAX_RISE_M &&
        collider.raycast([x, y + 1, z], [sin, 0, cos], LOOKAHEAD_M) >= LOOKAHEAD_M
      );
    });
    return yaw + (free ?? Math.PI / 2) * side;
  }

  #stopped(): void {
    this.#buttons.show(false);
    this.world.haste = 0;
    this.world.control.pilot = null;
    // Foes notice a player who stops.
    this.fights.player.hide(0);
    this.#view.end();
    this.#restoreView?.();
    this.#restoreView = null;
    this.#keys.hide();
    this.#shownKeys = NOTHING_SHOWN;
    this.#keepsMap = junctionMapSettings().stays;
    if (!this.#keepsMap) this.#junctions.hide();
  }

  /** Foes lose the player. Otherwise they would run after them, and strike somebody who walks on. */
  #slipPast(): void {
    const { player, stage } = this.fights;
    player.hide(AVOIDED_SECONDS);
    stage?.endFight(stage.player);
  }

  #update(seconds: number): void {
    const { world } = this;
    this.#seconds += seconds;
    if (this.#travel.autopilot || this.#keepsMap) this.#showJunctions();
    if (!this.#travel.autopilot) {
      // The player has gone the rest of the way themselves.
      if (this.#interrupted && this.#isAt(this.#interrupted)) this.#interrupted = null;
      const codes = input.device === 'pad' ? input.handsOf(FOLLOWS_BY_PAD) : this.#followKeys;
      if (codes.some((code) => input.pressedKey(code))) this.#follow();
      return;
    }
    this.#view.follow(seconds);
    this.#changePace();
    // Merchants in a shared world camp until its sun rises, however fast the player's own time passes.
    world.haste = world.sharesLand && this.#share === 0 ? 0 : this.#haste;
    this.#showKeys();
    const lean = input.move();
    if (lean.x !== 0 || lean.y !== 0 || world.body.isPlayerSwimming) {
      this.#interrupt(world.body.isPlayerSwimming ? t('walk.water') : '');
      return;
    }
    const why = this.#whyStop();
    if (why !== null) this.#interrupt(why);
    else if (this.#isExhausted()) this.#interrupt(t('walk.spent'));
    else this.#walk(seconds);
  }

  /**
   * What to say of foes who end the journey, or of merchants who camp; null if it goes on. A guard stops for all foes:
   * one who passed unseen would leave the others to the robbers.
   */
  #whyStop(): string | null {
    const { world, fights } = this;
    const guarded = world.journeys.guarded.first();
    const callsForHelp = guarded?.fights === true && !this.#wereAttacked;
    this.#wereAttacked = guarded?.fights ?? false;
    if (callsForHelp)
      return t('lw.voice.said', { who: t('road.who.merchants'), line: t('lw.voice.help.out1') });
    if (guarded) {
      if (fights.enemiesNearby) return t('walk.MsgAvoidFail');
      // Sleep does not change the hour of a shared world.
      return guarded.rests && !world.sharesLand ? t('road.camps') : null;
    }
    const isMet = fights.enemiesNearby && this.#travel.stopsForEncounters();
    return isMet && !this.#travel.tryAvoidEncounter() ? '' : null;
  }

  /** City gates are shut at night, and open from inside. */
  #openGate(): void {
    const { doors, things } = this.world.controller.scene.stage;
    const { pos } = this.world.body;
    for (const [key, { entry, position }] of doors) {
      const away = Math.hypot(position[0] - pos[0], position[2] - pos[2]);
      if (entry.state === 'start' && away < GATE_REACH_M) things.bySolid(key)?.use();
    }
  }

  #walk(seconds: number): void {
    const { world } = this;
    if (this.#way.isInStreets && this.#stuck > 0) this.#openGate();
    const comesByTown = isNearTown(world);
    if (!comesByTown) this.#leaving = false;
    const isLast = this.#way.isLast;
    if (comesByTown && !this.#leaving) {
      // Any building of the destination counts as arrival. Inside a town there is no road to follow.
      const goal = this.#goal?.place.pixel;
      if (isLast || (goal && this.#isOn(goal))) {
        this.#arrive();
        return;
      }
      const sleeps = this.#wantsBed();
      if (sleeps || !this.#passesBy()) {
        this.#interrupt(t(sleeps ? 'walk.inn' : 'walk.passes', { place: world.placeName() }));
        return;
      }
    }
    // Read only now: passing around a town has changed the next point.
    const { away } = this.#way;
    if (this.#way.isAtPoint) {
      if (isLast) {
        this.#arrive();
        return;
      }
      this.#way.next();
      this.#nearest = Infinity;
    } else if (away < this.#nearest - 0.5) {
      this.#nearest = away;
      this.#stuck = 0;
    } else {
      this.#stuck += seconds * this.#share;
      if (this.#stuck >= GIVE_UP_AFTER_S) this.#interrupt(t('walk.stuck'));
    }
  }

  get #goal(): InterruptedJourney | null {
    const { destinationSummary: place, destinationCautious: cautious } = this.#travel;
    return place && { place, cautious };
  }

  /** Whether the player is on this map pixel. */
  #isOn({ x, y }: MapPixel): boolean {
    const { current } = this.world.streamer;
    return current.x === x && current.y === y;
  }

  /** It is night and there is an inn here. */
  #wantsBed(): boolean {
    const { clock } = this.world;
    const { hour } = clock;
    return (
      this.#settings.sleepsAtInns &&
      travelMap.options.sleepModeInn &&
      (hour >= DUSK || hour < DAWN) &&
      (this.world.townHere()?.sites ?? []).some(
        ({ building }) => building.data.buildingType === BUILDING.Tavern,
      )
    );
  }

  #arrive(): void {
    const { world } = this;
    const { maps } = world.data;
    const { x, y } = world.streamer.current;
    const place = maps.placeOn(x, y) ? world.placeName() : '';
    const hours = Math.round((world.clock.ownMinutes - this.#travel.beginTime) / 60);
    const meets = !place && isCrossroads(maps.planes, x, y);
    this.stop();
    const key = followKeyName();
    hudText(
      meets && key
        ? t('walk.atCrossroads', { ways: world.readSignpost({ x, y }), key })
        : t('walk.arrived', { place: place || this.#travel.destinationName, hours }),
    );
  }

  /** Whether the player is at a goal: among its houses or, if it has none, on its map pixel. */
  #isAt({ place }: InterruptedJourney): boolean {
    return this.#isOn(place.pixel) && (isNearTown(this.world) || !this.world.location());
  }

  /** Interrupts the journey, and shows how to continue it. */
  #interrupt(why = ''): void {
    const { destinationName } = this.#travel;
    this.stop();
    const goal = this.#goal;
    this.#interrupted = goal && !this.#isAt(goal) ? goal : null;
    const key = this.#interrupted && followKeyName();
    const on = key && t('walk.goOn', { key, place: destinationName });
    const told = sentences(why, on);
    if (told) hudText(told);
  }

  /** Careful travellers stop before they are exhausted. */
  #isExhausted(): boolean {
    const { health, maxHealth, fatigue } = this.world.player;
    const { leastHealth, leastFatigue } = this.#settings;
    return (
      this.#travel.destinationCautious && (health * 100 < maxHealth * leastHealth || fatigue < leastFatigue)
    );
  }

  /** Leads the journey around or past a town. Returns false if it should stop there. */
  #passesBy(): boolean {
    const { pause } = this.#settings;
    const here = this.world.townHere()?.plan;
    if (!here || pause === 'nearby') return false;
    if (pause === 'entered') return !this.#way.isInside(here.rect, this.world.body.pos);
    if (!this.#way.passRound()) return false;
    this.#nearest = Infinity;
    this.#leaving = true;
    return true;
  }

  /** Changes the speed of time with the keys that otherwise move up and down. */
  #changePace(): void {
    const { faster, slower } = PACE_KEYS[input.device];
    const by = Number(input.pressed(faster)) - Number(input.pressed(slower));
    if (by === 0) return;
    this.#haste = Math.min(MAX_SPEED, Math.max(MIN_SPEED, this.#haste + by));
  }

  #showKeys(): void {
    const { pixelsLeft: left } = this.#way;
    const { device } = input;
    const told = this.#shownKeys;
    if (told.left === left && told.haste === this.#haste && told.device === device) return;
    this.#shownKeys = { left, haste: this.#haste, device };
    const { faster, slower } = PACE_KEYS[device];
    const km = Math.round((left * MAP_PIXEL_METRES) / 1000);
    const hours = Math.round(this.#minutesFor(left) / 60);
    this.#keys.show([
      [this.#travel.destinationName, km < 1 ? t('walk.leftNear') : t('walk.left', { km, hours })],
      [
        t('walk.pace', { n: this.#haste }),
        t('walk.paceKeys', { faster: keyOf(faster), slower: keyOf(slower) }),
      ],
      [t('walk.halt'), t('walk.haltKeys')],
    ]);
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

  /** A journey can be continued after loading. */
  readonly section = section(SAVED, {
    write: () => {
      const goal = this.#travel.autopilot ? this.#goal : this.#interrupted;
      return goal && { name: goal.place.name, ...goal.place.pixel, cautious: goal.cautious };
    },
    load: (goal) => {
      this.#interrupted = goal && {
        place: spotNamed(goal.name, { x: goal.x, y: goal.y }),
        cautious: goal.cautious,
      };
      const key = followKeyName();
      if (!goal || !key) return;
      this.world.deferWork(() => {
        if (this.#interrupted) hudText(t('walk.goOn', { key, place: goal.name }));
      });
    },
  });

  end(): void {
    this.stop();
    this.#junctions.end();
    this.#keys.end();
    for (const undo of this.#undo) undo();
  }
}
