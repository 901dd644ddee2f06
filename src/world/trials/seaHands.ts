/** A bot for the live tests that steers a boat from port to port by key presses. */

import { CLIMATE } from '../../core/codes/places';
import { yawBetween } from '../../core/maths/scalar';
import {
  isOnMap,
  MAP_PIXEL_METRES,
  mapIdOf,
  middleOfPixel,
  pixelOf,
  type Vec3,
  WORLD_HEIGHT,
} from '../../core/units';
import { RANGE, rangeOfLook } from '../../life/sea/gunnery';
import { bestTrim, sailDrive } from '../../life/sea/handling';
import { input } from '../../systems/input/input';
import { writeSetting } from '../../systems/settings/settings';
import { onQuay } from '../landings';
import type { Boat } from '../sailing/boat';
import type { Port } from '../sailing/harbour/seaPorts';
import type { Sailing } from '../sailing/sailing';
import type { SeaShip } from '../sailing/ships/seaShip';
import type { WorldRuntime } from '../worldRuntime';
import { PIXELS_PER_RADIAN } from './keyHands';

/** `world.haste`, and seconds of play until it gives up. */
const HASTE = 20;
const TIMEOUT_S = 6000;
/** Metres from a waypoint at which it steers for the next, and from the quay at which it stops. */
const [PASSED_M, ARRIVED_M] = [260, 210];
/** Metres that it looks ahead for obstacles, and the turns in radians that it tries. */
const AHEAD_M = 60;
const TURNS = [0, 0.5, -0.5, 1, -1, 1.6, -1.6, 2.4, -2.4] as const;
const STRAIGHT = 0.06;
/** Time steps without movement after which it rows backwards, and for how many. */
const CORNERED_STEPS = 100;

type Place = readonly [x: number, z: number];

export class SeaHands {
  constructor(
    private readonly world: WorldRuntime,
    private readonly sailing: Sailing,
  ) {}

  /** The state of the voyage. */
  look(): Readonly<Record<string, unknown>> {
    const { boarding, desk, fleet, ships } = this.sailing;
    const boat = fleet.playersBoat();
    return {
      boat: boat?.hull.name ?? '',
      crew: boat?.crew ?? 0,
      speed: boat?.motion.speed ?? 0,
      condition: { ...boat?.condition },
      hold: { ...boat?.hold },
      contracts: desk.contracts.map((contract) => ({
        ...contract,
        port: desk.ports.all.get(contract.to)?.name ?? '',
      })),
      log: desk.log.map(({ text }) => text),
      fight: boarding.boardingFightStatus(),
      ships: ships.ships.map((ship) => ({
        name: ship.record.name,
        away: Math.round(fleet.distanceTo(ship.boat)),
        mood: ship.mood,
        hostile: ships.hostile(ship),
        hull: Math.round(ship.boat.condition.hull),
      })),
    };
  }

  /** The quay of this town, for the bot on land. */
  quay(): Vec3 {
    const { data, streamer, body } = this.world;
    const { x, y } = streamer.current;
    const [east, , north] = onQuay(data, streamer.current).outside;
    const corner = streamer.pixelTranslation(x, y);
    return [corner[0] + east, body.pos[1], corner[2] + north];
  }

  /** Turns pirates off. */
  calmSea(): void {
    writeSetting('Naval', 'NavalCombat', false);
  }

  /** A ship that hunts or boards the player. */
  get #hunter(): SeaShip | undefined {
    return this.sailing.ships.ships.find(({ chases }) => chases);
  }

  /**
   * Steers to a port until the boat reaches its quay or is hunted, or until it is `enough` metres from its start. With
   * `goesOn` it does not stop for hunters: in the shared world there always are some.
   */
  async sail(
    name: string,
    enough = Infinity,
    goesOn = false,
  ): Promise<'arrived' | 'hunted' | 'ended' | 'out'> {
    const { world, sailing } = this;
    const port = [...sailing.desk.ports.all.values()].find((one) => one.name === name);
    const boat = sailing.helm.boat;
    if (!port || !boat) return 'ended';
    const way = this.#wayTo(port, boat);
    const { x: fromX, z: fromZ } = boat;
    const isHunted = () => !goesOn && this.#hunter !== undefined;
    const isOut = () => Math.hypot(boat.x - fromX, boat.z - fromZ) > enough;
    // Nothing is drawn, so the voyage runs as fast as the processor allows.
    world.skipsDrawing = world.windowsPause;
    await new Promise<void>((resolve) => {
      let left = TIMEOUT_S;
      world.haste = HASTE;
      const stop = world.played.on((seconds) => {
        left -= seconds;
        const [x, z] = way[0]!;
        const away = Math.hypot(x - boat.x, z - boat.z);
        if (away < (way.length > 1 ? PASSED_M : ARRIVED_M)) way.shift();
        const isOver = way.length === 0 || left <= 0 || sailing.helm.boat !== boat || isHunted() || isOut();
        if (!isOver) {
          this.#steer(boat, way[0]!);
          if (!sailing.helm.canvas.isAnySet && boat.hull.sailing > 0) this.#press('KeyF');
          world.haste = HASTE;
          return;
        }
        stop();
        resolve();
      });
    });
    world.haste = 0;
    world.skipsDrawing = false;
    this.#letGo();
    if (way.length > 0) return isHunted() ? 'hunted' : isOut() ? 'out' : 'ended';
    if (sailing.helm.canvas.isAnySet) this.#press('KeyF');
    return 'arrived';
  }

  #letGo(): void {
    for (const key of ['KeyA', 'KeyD', 'KeyW', 'KeyS']) this.#hold(key, false);
  }

  /** Route through map pixels of sea, ending at the quay. */
  #wayTo({ pixel, key }: Port, boat: Boat): Place[] {
    const { maps } = this.world.data;
    const from = mapIdOf(this.sailing.fleet.pixelOf(boat));
    const before = new Map<number, number>([[from, from]]);
    let edge = [from];
    while (edge.length > 0 && !before.has(key)) {
      const next: number[] = [];
      for (const at of edge) {
        const { x, y } = pixelOf(at);
        for (const [dx, dy] of [
          [1, 0],
          [-1, 0],
          [0, 1],
          [0, -1],
        ] as const) {
          const to = mapIdOf({ x: x + dx, y: y + dy });
          const isSea = maps.getClimateIndex(x + dx, y + dy) === CLIMATE.Sea;
          if (!isOnMap(x + dx, y + dy) || before.has(to) || !(isSea || to === key)) continue;
          before.set(to, at);
          next.push(to);
        }
      }
      edge = next;
    }
    const way: Place[] = [];
    for (let at = before.get(key) ?? from; at !== from; at = before.get(at)!)
      way.unshift(middleOfPixel(pixelOf(at)));
    const { outside } = onQuay(this.world.data, pixel);
    way.push([
      pixel.x * MAP_PIXEL_METRES + outside[0],
      (WORLD_HEIGHT - 1 - pixel.y) * MAP_PIXEL_METRES + outside[2],
    ]);
    return way;
  }

  #steer(boat: Boat, [x, z]: Place): void {
    const { fleet } = this.sailing;
    const bearing = Math.atan2(x - boat.x, z - boat.z);
    const isFree = (yaw: number) =>
      [0.4, 1].every((share) => {
        const far = boat.hull.length / 2 + AHEAD_M * share;
        return (
          fleet.obstacle(boat.hull, boat.x + Math.sin(yaw) * far, boat.z + Math.cos(yaw) * far, yaw) === null
        );
      });
    const turn = TURNS.find((one) => isFree(bearing + one)) ?? 0;
    const right = yawBetween(boat.motion.yaw, bearing + turn);
    this.#hold('KeyD', right > STRAIGHT);
    this.#hold('KeyA', right < -STRAIGHT);
    // Rows if the wind gives too little speed, and backwards to leave a corner.
    this.#stuck = Math.abs(boat.motion.speed) < 0.3 ? this.#stuck + 1 : Math.max(0, this.#stuck - 1);
    if (this.#stuck > CORNERED_STEPS) this.#backs = CORNERED_STEPS;
    this.#backs = Math.max(0, this.#backs - 1);
    this.#hold('KeyS', this.#backs > 0);
    this.#hold('KeyW', this.#backs === 0 && Math.abs(boat.motion.speed) < 2.5);
  }

  /**
   * Fights a hunting ship with the guns, as a player would: turns the side to it, aims at the right height,
   * holds and releases the button. `beaten`: it has surrendered, sunk or fled.
   */
  async fight(seconds = 600): Promise<'beaten' | 'boarded' | 'lost'> {
    const { world, sailing } = this;
    const { fleet, helm, ships } = sailing;
    let left = seconds;
    let held = 0;
    const isOver = await new Promise<boolean>((resolve) => {
      const stop = world.played.on((passed) => {
        left -= passed;
        const { boat } = helm;
        const ship = this.#hunter;
        if (!boat || !ship || left <= 0) {
          stop();
          this.#fire(false);
          this.#letGo();
          resolve(boat !== null && !ship);
          return;
        }
        const bearing = Math.atan2(ship.boat.x - boat.x, ship.boat.z - boat.z);
        const abeam = yawBetween(boat.motion.yaw, bearing);
        const off = abeam - (Math.sign(abeam) * Math.PI) / 2;
        this.#hold('KeyD', off > 0.25);
        this.#hold('KeyA', off < -0.25);
        this.#hold('KeyW', Math.abs(off) > 0.25);
        const { camera } = world.control;
        const away = fleet.distanceTo(ship.boat);
        const turn = yawBetween(camera.yaw, bearing);
        const lift = (Math.min(away, RANGE.most) - rangeOfLook(camera.pitch)) / 900;
        input.drag(turn * 0.6 * PIXELS_PER_RADIAN, -lift * PIXELS_PER_RADIAN);
        const isLaid =
          away < RANGE.most && Math.abs(turn) < 0.04 && Math.abs(lift) < 0.02 && Math.abs(off) < 0.6;
        const side = abeam > 0 ? 1 : -1;
        held = isLaid && ships.guns.loaded(boat, side) >= 1 ? held + 1 : 0;
        this.#fire(held > 0 && held < 4);
      });
    });
    if (isOver) return 'beaten';
    return sailing.boarding.on ? 'boarded' : 'lost';
  }

  /** Waits for a hunting ship and sails away on the fastest course. Resolves to true once it gives up. */
  async flee(seconds = 900): Promise<boolean> {
    const { world, sailing } = this;
    const { fleet, helm } = sailing;
    let left = seconds;
    let isHunted = false;
    world.skipsDrawing = world.windowsPause;
    const hasEscaped = await new Promise<boolean>((resolve) => {
      const stop = world.played.on((passed) => {
        left -= passed;
        world.haste = HASTE;
        const { boat } = helm;
        const ship = this.#hunter;
        if (!boat || (isHunted && !ship) || left <= 0) {
          stop();
          resolve(boat !== null && isHunted && !ship);
          return;
        }
        if (!ship) return;
        isHunted = true;
        if (!helm.canvas.isAnySet) this.#press('KeyF');
        const from = Math.atan2(boat.x - ship.boat.x, boat.z - ship.boat.z);
        const gains = (yaw: number) =>
          sailDrive(boat.hull, yaw, fleet.wind, bestTrim(yaw, fleet.wind)) * Math.cos(yaw - from);
        const courses = Array.from({ length: 24 }, (_, turn) => (turn / 24) * Math.PI * 2);
        const course = courses.reduce((best, yaw) => (gains(yaw) > gains(best) ? yaw : best));
        this.#steer(boat, [boat.x + Math.sin(course) * 400, boat.z + Math.cos(course) * 400]);
      });
    });
    world.haste = 0;
    world.skipsDrawing = false;
    this.#letGo();
    return hasEscaped;
  }

  #stuck = 0;
  #backs = 0;
  #fires = false;

  #fire(down: boolean): void {
    if (this.#fires === down) return;
    this.#fires = down;
    window.dispatchEvent(new MouseEvent(down ? 'mousedown' : 'mouseup', { button: 2 }));
  }

  readonly #held = new Set<string>();

  #hold(code: string, down: boolean): void {
    if (this.#held.has(code) === down) return;
    if (down) this.#held.add(code);
    else this.#held.delete(code);
    window.dispatchEvent(new KeyboardEvent(down ? 'keydown' : 'keyup', { code, cancelable: true }));
  }

  #press(code: string): void {
    this.#hold(code, true);
    setTimeout(() => this.#hold(code, false), 120);
  }
}
