/**
 * A bot that plays through key presses and view changes only, and sees what a player can see. `?hands` makes
 * it available to the live tests. While it acts, time runs fast in equal steps and nothing is drawn, so that
 * slow and fast machines play the same game.
 */

import type { TimePaths } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import type { NavWays } from '../../physics/navWays';
import { RANGE } from '../../rules/entity';
import { isBow } from '../../rules/items/weapons';
import { castRefusal } from '../../rules/magic/cast';
import type { Foe } from '../../scenes/foes/foe';
import { InnerScene } from '../../scenes/innerScene';
import type { Thing } from '../../scenes/things';
import type { Action } from '../../systems/input/actions';
import { input } from '../../systems/input/input';
import { saveGame } from '../../systems/saves/saveGame';
import { saveSections } from '../../systems/saves/saveSections';
import type { Fights } from '../fights/fights';
import { Navigation } from '../navigation';
import type { WorldQuests } from '../quests/worldQuests';
import type { WorldRuntime } from '../worldRuntime';
import { StreetWay } from './streetWay';
import { GIVER } from './trialGiver';

/** `world.haste` while the bot acts. */
const HASTE = 20;
/** Pixels of a drag gesture per radian. */
export const PIXELS_PER_RADIAN = 1 / (0.0022 * 2.4);
/** Metres within which it uses things, reaches over a counter, and attacks. */
const REACH_M = 1.6;
const COUNTER_REACH_M = 2.7;
/** Indoors, a thing this far above or below is on another floor. */
const OTHER_FLOOR_M = 2.2;
const ATTACK_REACH_M = 2.1;
/** Metres that it looks ahead for obstacles, and the step in radians for a way around them. */
const LOOKAHEAD_M = 5;
/**
 * Shorter in streets: the planned path already avoids obstacles, and between two houses it must not look for
 * a wider way.
 */
const STREET_LOOKAHEAD_M = 1.2;
const NEAR_M = 30;
/** Height of doors in metres. */
const DOOR_M = 2.1;
/** Shooting range in metres, and time steps for which the bow is drawn. */
const SHOT_RANGE_M = 12;
const DRAW_STEPS = 24;
const TURN_STEP = 0.35;
const MIN_TURN = 0.03;
/** After being stuck this many times it walks in a random direction for STRAYS seconds. */
const STUCK_LIMIT = 4;
const STRAY_S = 1.5;
/** Time steps after which a button is released, and pixels within which two rings count as aligned. */
const LONG_PRESS_STEPS = 12;
const ALIGNED_PX = 9;
/** Seconds of trying to aim at a thing. For the last PUSHES of them it walks on, past people in the way. */
const AIM_S = 1.5;
const PUSH_S = 0.5;

/** Time steps for which the thing must stay the target before it is used. */
const STEADY_STEPS = 4;

export interface Surroundings {
  readonly place: string;
  readonly mode: string;
  readonly health: number;
  readonly gold: number;
  readonly carried: readonly string[];
  readonly foes: number;
  readonly things: readonly string[];
}

export class KeyHands {
  readonly #held = new Set<string>();
  readonly #navigation = new Navigation();
  #scene: unknown = null;
  #ways: NavWays | null = null;
  readonly #corners = new Float32Array(192);
  readonly #streets: StreetWay;
  /** The side on which it passes obstacles. */
  #side = 1;
  #detour = 0;
  #feeler = LOOKAHEAD_M;
  #stuck = 0;
  /** How often it was stuck, and seconds left of walking in a random direction. */
  #timesStuck = 0;
  #strayLeft = 0;
  #strayYaw = 0;
  #swings = false;
  /** Time steps since the bow was drawn. */
  #drawn = 0;
  /** Seconds played since the start, and up to the last save. */
  played = 0;
  kept = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly quests: Pick<WorldQuests, 'engine'>,
  ) {
    this.#streets = new StreetWay(world);
    let { lastSave } = saveGame;
    world.played.on((seconds) => {
      this.played += seconds;
      if (lastSave === saveGame.lastSave) return;
      lastSave = saveGame.lastSave;
      this.kept = this.played;
    });
  }

  /** Paths of time values in the saved game, by section. */
  moments(): Readonly<Record<string, TimePaths>> {
    return Object.fromEntries(saveSections.moments());
  }

  /** What a player knows of the situation. */
  look(): Surroundings {
    const { world } = this;
    const { player, controller } = world;
    return {
      place: world.placeName(),
      mode: controller.mode,
      health: player.health,
      gold: player.gold,
      carried: player.items.map(({ name }) => name),
      foes: this.#foes().length,
      things: this.#things()
        .filter(({ position }) => this.#away(position) < NEAR_M)
        .map((thing) => `${thing.kind}: ${thing.name() ?? ''}`),
    };
  }

  /** No journey can begin before it is over. */
  isInBattle(): boolean {
    return this.world.combat.inBattle();
  }

  /** The player falls, as after a blow that kills. */
  fall(): void {
    this.fights.harmPlayer(this.world.player.maxHealth * 2, 'fall');
  }

  /** Begins a quest as if somebody had offered it. Returns whether that was possible. */
  takeQuest(key: string): boolean {
    const { engine } = this.quests;
    const quest = engine.setUp(key, GIVER);
    if (quest) engine.startQuestImmediate(quest, true);
    return quest !== null;
  }

  /** Map pixels to a mark on the travel map; null if it has no mark of this name. */
  markedAt(name: string): number | null {
    const { hud, streamer } = this.world;
    const mark = hud.mapMarks
      .all()
      .flat()
      .find((place) => place.name === name);
    const { x, y } = streamer.current;
    return mark ? Math.max(Math.abs(mark.pixel.x - x), Math.abs(mark.pixel.y - y)) : null;
  }

  /** Metres to the nearest thing of this kind and name. */
  distance(kind: string, name: string): number {
    const [thing] = this.#named(kind, name);
    return thing ? this.#away(thing.position) : Infinity;
  }

  /** Whether such a thing exists. Distant ones are created only some time after the player comes outdoors. */
  stands(kind: string, name = ''): boolean {
    return this.#named(kind, name).length > 0;
  }

  /** Triggers an action, whatever its key is now. */
  trigger(action: Action): void {
    input.trigger(action);
  }

  /** Whether a closed gate is near. */
  isShutOut(): boolean {
    const { doors } = this.world.controller.scene.stage;
    return [...doors.values()].some(
      ({ entry, position }) => entry.state === 'start' && this.#away(position) < NEAR_M,
    );
  }

  #named(kind: string, name: string): Thing[] {
    const wanted = new RegExp(name, 'i');
    return this.#things().filter((thing) => thing.kind === kind && wanted.test(thing.name() ?? ''));
  }

  /** Walks to the nearest thing of this kind and name and uses it. False if none can be reached. */
  async use(kind: string, name = ''): Promise<boolean> {
    for (const thing of this.#named(kind, name).slice(0, 4)) {
      if ((await this.#walkTo(thing)) && (await this.#touch(thing))) return true;
    }
    return false;
  }

  /** Walks until the place is within `reach` metres. */
  go(position: Vec3, reach = REACH_M): Promise<boolean> {
    return this.#walkTo({ position: [...position], height: 1 }, reach);
  }

  /** Plays the gathering mini-game by the marks around the crosshair. False if it does not end. */
  async work(): Promise<boolean> {
    let moments = 0;
    return this.#act(90, () => {
      this.#hold('KeyE', this.#wants(moments++));
      return !this.world.hands.atWork();
    });
  }

  /** Whether the button must be held now. */
  #wants(moments: number): boolean {
    const at = (mark: string, name: string): number =>
      Number(document.querySelector(`.reticle-hand ${mark}`)?.getAttribute(name) ?? Number.NaN);
    const weight = at('.weight', 'y1');
    if (weight) return weight < at('.band', 'y') + at('.band', 'height') / 2;
    const ring = at('.ring', 'r');
    if (ring) return Math.abs(ring - at('.notch', 'r')) < ALIGNED_PX;
    // Plain holding goes on until the end. A net is cast with a short press.
    return (
      at('.notch', 'r') > 0 || moments % LONG_PRESS_STEPS < (at('.done', 'r') ? LONG_PRESS_STEPS - 2 : 2)
    );
  }

  /**
   * Attacks the nearest foe of this name until it dies, or with 'blood' until it is hurt. True if it is dead
   * already. False if the player dies, or if there was no such foe.
   */
  async fight(name: string, enough: 'death' | 'blood' = 'death'): Promise<boolean> {
    await this.#learnWay();
    const isMeant = ({ entity }: Foe): boolean => entity.name.includes(name);
    const foe = this.#foes().find(isMeant);
    if (!foe) return this.fights.stage?.foes.some(isMeant) ?? false;
    const isDone = (): boolean =>
      foe.dead || (enough === 'blood' && foe.entity.health < foe.entity.maxHealth);
    return this.#act(180, (seconds) => {
      if (!isDone() && !this.#strike(foe)) this.#stride(foe.feet, seconds);
      return isDone();
    });
  }

  /**
   * Casts, shoots or strikes at the nearest foe in range, whatever the character can do. False if there is
   * none. Leaves peaceful ones alone, except `wanted`.
   */
  #strike(wanted?: Foe): boolean {
    const foe = this.#foes().find((one) => one.isHostile || one === wanted);
    if (foe && this.#away(foe.feet) < SHOT_RANGE_M && this.#sees(foe.feet, foe.height)) {
      const { arm } = this.fights.weapon;
      const throws = this.#throwsSpell;
      if (throws || isBow(arm.weapon)) {
        this.#hold('KeyW', false);
        this.#face([foe.feet[0], foe.feet[1] + foe.height * 0.6, foe.feet[2]]);
        if (throws) this.#press('KeyQ');
        else this.#mouse(2, ++this.#drawn % DRAW_STEPS > 0);
        return true;
      }
    }
    const near =
      foe !== undefined && this.#away(foe.feet) < ATTACK_REACH_M && this.#sees(foe.feet, foe.height);
    if (near) {
      this.#face([foe.feet[0], foe.feet[1] + foe.height * 0.6, foe.feet[2]]);
      this.#hold('KeyW', this.#away(foe.feet) > REACH_M);
    }
    this.#swings = near && !this.#swings;
    this.#mouse(2, this.#swings);
    return near;
  }

  /** Whether the bot attacks with its first spell. */
  get #throwsSpell(): boolean {
    const { player } = this.world;
    const [spell] = player.spells;
    return spell?.rangeType === RANGE.target && !castRefusal(player, spell);
  }

  #sees([x, y, z]: Vec3, height: number): boolean {
    const { eye } = this.world.body;
    const way: Vec3 = [x - eye[0], y + height * 0.7 - eye[1], z - eye[2]];
    const far = Math.hypot(...way);
    const { collider } = this.world.controller.scene.stage;
    return collider.raycast(eye, [way[0] / far, way[1] / far, way[2] / far], far) >= far;
  }

  #foes(): Foe[] {
    return this.#nearestFirst(
      this.fights.stage?.foes.filter(({ dead, ai }) => !dead && !ai.companion) ?? [],
      ({ feet }) => feet,
    );
  }

  #things(): Thing[] {
    return this.#nearestFirst([...this.world.controller.scene.stage.things], ({ position }) => position);
  }

  #nearestFirst<T>(all: T[], where: (one: T) => Vec3): T[] {
    return all.sort((a, b) => this.#away(where(a)) - this.#away(where(b)));
  }

  #away([x, , z]: Vec3): number {
    const { pos } = this.world.body;
    return Math.hypot(x - pos[0], z - pos[2]);
  }

  #isOnOtherFloor([, y]: Vec3): boolean {
    return this.#ways !== null && Math.abs(y - this.world.body.pos[1]) > OTHER_FLOOR_M;
  }

  async #touch(thing: Thing): Promise<boolean> {
    const { world } = this;
    let tried = 0;
    let steady = 0;
    return this.#act(8, (seconds) => {
      tried += seconds;
      if (tried % AIM_S > AIM_S - PUSH_S) {
        this.#stride(thing.position, seconds);
        return false;
      }
      this.#hold('KeyW', false);
      // While the player moves or turns, the target could change before the key takes effect.
      steady = world.lookedAt()?.thing === thing && world.target !== '' ? steady + 1 : 0;
      if (steady === 0) {
        const [x, y, z] = thing.position;
        this.#face([x, y + thing.height / 2, z]);
      }
      if (steady < STEADY_STEPS) return false;
      this.#press('KeyE');
      return true;
    });
  }

  async #learnWay(): Promise<void> {
    const { scene } = this.world.controller;
    if (scene === this.#scene) return;
    this.#scene = scene;
    this.#ways = scene instanceof InnerScene ? await this.#navigation.waysOf(scene) : null;
  }

  /** The next corner on the way to a point. */
  #way(to: Vec3): Vec3 {
    const corner = this.#ways ? null : this.#streets.next(to);
    this.#feeler = corner ? STREET_LOOKAHEAD_M : LOOKAHEAD_M;
    if (!this.#ways) return corner ?? to;
    const count = this.#ways.findWay(this.world.body.pos, to, this.#corners);
    for (let corner = 0; corner < count; corner++) {
      const [x = 0, y = 0, z = 0] = this.#corners.subarray(corner * 3, corner * 3 + 3);
      if (this.#away([x, y, z]) > 0.5) return [x, y, z];
    }
    return to;
  }

  async #walkTo({ position, height }: Pick<Thing, 'position' | 'height'>, reach = REACH_M): Promise<boolean> {
    await this.#learnWay();
    return this.#act(400, (seconds) => {
      const away = this.#away(position);
      const isBeside = away < reach && !this.#isOnOtherFloor(position);
      if (isBeside || (away < COUNTER_REACH_M && this.#sees(position, height))) return true;
      if (!this.#strike()) this.#stride(position, seconds);
      return false;
    });
  }

  /** Runs towards a point for one time step. */
  #stride(to: Vec3, seconds: number): void {
    const { world } = this;
    const { pos, velocity } = world.body;
    this.#strayLeft -= seconds;
    if (this.#strayLeft > 0)
      this.#face([
        pos[0] + Math.sin(this.#strayYaw) * 10,
        pos[1] + 1.6,
        pos[2] + Math.cos(this.#strayYaw) * 10,
      ]);
    else this.#steer(this.#way(to));
    this.#hold('KeyW', true);
    this.#hold('ShiftLeft', true);
    this.#stuck = Math.hypot(velocity[0], velocity[2]) < 0.6 ? this.#stuck + seconds : 0;
    if (this.#stuck < 0.7) return;
    // Opens a closed door, and jumps over crates and fences.
    if (world.lookedAt()?.thing.kind === 'door') this.#press('KeyE');
    else this.#press('Space');
    this.#streets.reset();
    this.#stuck = 0;
    if (++this.#timesStuck % STUCK_LIMIT > 0) return;
    this.#strayLeft = STRAY_S;
    // Straight ahead, a jump may lead onto a wall, such as a quay.
    const [x, , z] = this.#way(to);
    this.#strayYaw = Math.random() < 0.5 ? Math.atan2(x - pos[0], z - pos[2]) : Math.random() * Math.PI * 2;
  }

  /** Turns towards a point, or past what is in the way. */
  #steer(to: Vec3): void {
    const { body, controller } = this.world;
    const [x, y, z] = body.pos;
    const yaw = Math.atan2(to[0] - x, to[2] - z);
    const far = Math.min(this.#feeler, this.#away(to));
    const { collider } = controller.scene.stage;
    const isFree = (turn: number) => {
      const way: Vec3 = [Math.sin(yaw + turn), 0, Math.cos(yaw + turn)];
      return [-0.3, 0.3].every(
        (aside) => collider.raycast([x + way[2] * aside, y + 0.8, z - way[0] * aside], way, far) >= far,
      );
    };
    let turn = 0;
    // Swimmers climb a quay by swimming straight at it.
    if (!this.#ways && !body.isPlayerSwimming) {
      while (Math.abs(turn) < Math.PI && !isFree(turn * this.#side)) turn += TURN_STEP;
      // Changes sides if the detour is long, but not at every step.
      if (turn > Math.PI / 2 && this.#detour <= 0) {
        this.#side = -this.#side;
        this.#detour = 100;
      }
      this.#detour--;
    }
    const way = yaw + turn * this.#side;
    // The eyes of a giant are above every door, so that it must look down to find one.
    const ahead = body.height > DOOR_M ? 0.9 : 10;
    this.#face([x + Math.sin(way) * ahead, y + (ahead < 1 ? 1.2 : 1.6), z + Math.cos(way) * ahead]);
  }

  /**
   * Calls `moment` in each time step until it returns true. Resolves to false on timeout or if something
   * interrupts it.
   */
  #act(seconds: number, moment: (seconds: number) => boolean): Promise<boolean> {
    const { world } = this;
    const { scene } = world.controller;
    let left = seconds;
    let isOver = false;
    world.haste = HASTE;
    // In the shared world it must be drawn, and others must be told of the movement.
    world.skipsDrawing = world.windowsPause && !world.sharesLand;
    return new Promise((resolve) => {
      const end = (done: boolean) => {
        if (isOver) return;
        isOver = true;
        stop();
        world.haste = 0;
        world.skipsDrawing = false;
        for (const key of [...this.#held]) this.#hold(key, false);
        this.#mouse(2, false);
        // Two frames later the page shows the current state.
        requestAnimationFrame(() => requestAnimationFrame(() => resolve(done)));
      };
      const stop = world.played.on((passed) => {
        left -= passed;
        if (left <= 0 || world.controller.scene !== scene) end(false);
        else if (moment(passed)) end(true);
      });
      // A window has opened: a conversation, or the player's death.
      void world.until(() => isOver || !input.playing).then(() => end(false));
    });
  }

  #face([x, y, z]: Vec3): void {
    const { camera } = this.world.control;
    const [ex, ey, ez] = camera.position;
    const turn = Math.atan2(x - ex, z - ez) - camera.yaw;
    const lift = Math.atan2(y - ey, Math.hypot(x - ex, z - ez)) - camera.pitch;
    const right = Math.atan2(Math.sin(turn), Math.cos(turn));
    if (Math.abs(right) + Math.abs(lift) < MIN_TURN) return;
    input.drag(right * 0.6 * PIXELS_PER_RADIAN, -lift * 0.6 * PIXELS_PER_RADIAN);
  }

  #hold(code: string, down: boolean): void {
    if (this.#held.has(code) === down) return;
    if (down) this.#held.add(code);
    else this.#held.delete(code);
    window.dispatchEvent(new KeyboardEvent(down ? 'keydown' : 'keyup', { code, cancelable: true }));
  }

  #press(code: string): void {
    this.#hold(code, true);
    this.#hold(code, false);
  }

  #mouse(button: number, down: boolean): void {
    window.dispatchEvent(new MouseEvent(down ? 'mousedown' : 'mouseup', { button }));
  }
}
