/**
 * Hands for a player made of code. They see the world as a player does and work it only through keys and the view;
 * `?hands` lays them into the page, for the live cases. While they are at work time passes quickly and evenly, and
 * nothing is drawn, so that a slow machine plays the same game as a fast one.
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
import { input } from '../../systems/input/input';
import { saveGame } from '../../systems/saves/saveGame';
import { saveSections } from '../../systems/saves/saveSections';
import type { Fights } from '../fights/fights';
import { Navigation } from '../navigation';
import type { WorldRuntime } from '../worldRuntime';
import { StreetWay } from './streetWay';

/** Moments a frame while the hands are at work. */
const HASTE = 20;
/** Pixels that a finger moves for a radian. */
export const PIXELS_A_RADIAN = 1 / (0.0022 * 2.4);
/** From how near a thing is used, and a foe struck. */
const REACH = 1.6;
const OVER_A_COUNTER = 2.7;
const BLOW_REACH = 2.1;
/** One goes round what lies across the way: how far one looks for it, and in which steps one looks aside. */
const FEELER = 5;
/** The way through the streets leads past all that stands there; between two houses one must not look for a wider one. */
const STREET_FEELER = 1.2;
const NEAR = 30;
/** Metres from which one shoots, and moments that one holds the string. */
const SHOT = 12;
const WHOLE_DRAW = 24;
const FEELER_STEP = 0.35;
const STRAIGHT = 0.03;
/** Whoever is stuck so many times goes anywhere else for a moment, in seconds. */
const PATIENT = 4;
const STRAYS = 1.5;
/** Moments after which a button is let go, and pixels between two rings that lie on each other. */
const LONG_PRESS = 12;
const NEAR_RING = 9;
/** Seconds in which one looks for a thing, and in the last of which one pushes past whoever stands before it. */
const LOOKS = 1.5;
const PUSHES = 0.5;

/** Moments for which one has a thing before one's eyes when one reaches for it. */
const STEADY = 4;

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
  /** On which side one goes round what is in the way. */
  #side = 1;
  #detour = 0;
  #feeler = FEELER;
  #stuck = 0;
  /** How often nothing led on, and the seconds for which one goes another way because of it. */
  #troubles = 0;
  #astray = 0;
  #anyway = 0;
  #swings = false;
  /** Moments since the string of the bow was taken. */
  #drawn = 0;
  /** Seconds of play since the world came up, and those of them that a save knows. */
  played = 0;
  kept = 0;

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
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

  /** Where the saves of the running game keep moments, by section. */
  moments(): Readonly<Record<string, TimePaths>> {
    return Object.fromEntries(saveSections.moments());
  }

  /** What a player would say of where they are. */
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
        .filter(({ position }) => this.#away(position) < NEAR)
        .map((thing) => `${thing.kind}: ${thing.name() ?? ''}`),
    };
  }

  /** Metres to the nearest thing of that kind and name. */
  distance(kind: string, name: string): number {
    const thing = this.#things().find((one) => one.kind === kind && one.name() === name);
    return thing ? this.#away(thing.position) : Infinity;
  }

  /** Whether such a thing stands: what lies further off is built after one has come into the open. */
  stands(kind: string, name = ''): boolean {
    return this.#named(kind, name).length > 0;
  }

  /** Before a gate that is shut. */
  isShutOut(): boolean {
    const { doors } = this.world.controller.scene.stage;
    return [...doors.values()].some(
      ({ entry, position }) => entry.state === 'start' && this.#away(position) < NEAR,
    );
  }

  #named(kind: string, name: string): Thing[] {
    const wanted = new RegExp(name, 'i');
    return this.#things().filter((thing) => thing.kind === kind && wanted.test(thing.name() ?? ''));
  }

  /** Goes to the nearest thing of that kind and name and uses it. False when none can be reached. */
  async use(kind: string, name = ''): Promise<boolean> {
    for (const thing of this.#named(kind, name).slice(0, 4)) {
      if ((await this.#walkTo(thing)) && (await this.#touch(thing))) return true;
    }
    return false;
  }

  /** Goes to a place, as near as one comes. */
  go(position: Vec3): Promise<boolean> {
    return this.#walkTo({ position: [...position], height: 1 });
  }

  /** Goes on with the work in the wild that was begun, by the marks around the crosshair; false when it has no end. */
  async work(): Promise<boolean> {
    let moments = 0;
    return this.#act(90, () => {
      this.#hold('KeyE', this.#wants(moments++));
      return !this.world.hands.atWork();
    });
  }

  /** Whether the button has to be down now. */
  #wants(moments: number): boolean {
    const at = (mark: string, name: string): number =>
      Number(document.querySelector(`.reticle-hand ${mark}`)?.getAttribute(name) ?? Number.NaN);
    const weight = at('.weight', 'y1');
    if (weight) return weight < at('.band', 'y') + at('.band', 'height') / 2;
    const ring = at('.ring', 'r');
    if (ring) return Math.abs(ring - at('.notch', 'r')) < NEAR_RING;
    // What is only held goes on until it is done; a net is thrown and watched.
    return at('.notch', 'r') > 0 || moments % LONG_PRESS < (at('.done', 'r') ? LONG_PRESS - 2 : 2);
  }

  /**
   * Goes for the nearest foe of that name and fights until it falls, or only until it bleeds. Whoever ran to meet the
   * player may lie there already. False when the player falls, or nobody of that name was ever here.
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
   * Throws a spell, shoots or strikes at whoever can be met, as the character can; false when nobody can. Who comes in
   * peace is left alone, unless it is the one to fight.
   */
  #strike(wanted?: Foe): boolean {
    const foe = this.#foes().find((one) => one.isHostile || one === wanted);
    if (foe && this.#away(foe.feet) < SHOT && this.#sees(foe.feet, foe.height)) {
      const { arm } = this.fights.weapon;
      const throws = this.#throwsSpell;
      if (throws || isBow(arm.weapon)) {
        this.#hold('KeyW', false);
        this.#face([foe.feet[0], foe.feet[1] + foe.height * 0.6, foe.feet[2]]);
        if (throws) this.#press('KeyQ');
        else this.#mouse(2, ++this.#drawn % WHOLE_DRAW > 0);
        return true;
      }
    }
    const near = foe !== undefined && this.#away(foe.feet) < BLOW_REACH && this.#sees(foe.feet, foe.height);
    if (near) {
      this.#face([foe.feet[0], foe.feet[1] + foe.height * 0.6, foe.feet[2]]);
      this.#hold('KeyW', this.#away(foe.feet) > REACH);
    }
    this.#swings = near && !this.#swings;
    this.#mouse(2, this.#swings);
    return near;
  }

  /** The last key of a caster throws the first spell that they know. */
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

  async #touch(thing: Thing): Promise<boolean> {
    const { world } = this;
    let tried = 0;
    let steady = 0;
    return this.#act(8, (seconds) => {
      tried += seconds;
      if (tried % LOOKS > LOOKS - PUSHES) {
        this.#stride(thing.position, seconds);
        return false;
      }
      this.#hold('KeyW', false);
      // Whoever still walks or turns would find something else before them by the time the key is heard.
      steady = world.lookedAt()?.thing === thing && world.target !== '' ? steady + 1 : 0;
      if (steady === 0) {
        const [x, y, z] = thing.position;
        this.#face([x, y + thing.height / 2, z]);
      }
      if (steady < STEADY) return false;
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

  /** Where one turns first on the way to a point. */
  #way(to: Vec3): Vec3 {
    const corner = this.#ways ? null : this.#streets.next(to);
    this.#feeler = corner ? STREET_FEELER : FEELER;
    if (!this.#ways) return corner ?? to;
    const count = this.#ways.findWay(this.world.body.pos, to, this.#corners);
    for (let corner = 0; corner < count; corner++) {
      const [x = 0, y = 0, z = 0] = this.#corners.subarray(corner * 3, corner * 3 + 3);
      if (this.#away([x, y, z]) > 0.5) return [x, y, z];
    }
    return to;
  }

  async #walkTo({ position, height }: Pick<Thing, 'position' | 'height'>): Promise<boolean> {
    await this.#learnWay();
    return this.#act(400, (seconds) => {
      const away = this.#away(position);
      if (away < REACH || (away < OVER_A_COUNTER && this.#sees(position, height))) return true;
      if (!this.#strike()) this.#stride(position, seconds);
      return false;
    });
  }

  /** Runs a moment's way towards a point. */
  #stride(to: Vec3, seconds: number): void {
    const { world } = this;
    const { pos, velocity } = world.body;
    this.#astray -= seconds;
    if (this.#astray > 0)
      this.#face([pos[0] + Math.sin(this.#anyway) * 10, pos[1] + 1.6, pos[2] + Math.cos(this.#anyway) * 10]);
    else this.#steer(this.#way(to));
    this.#hold('KeyW', true);
    this.#hold('ShiftLeft', true);
    this.#stuck = Math.hypot(velocity[0], velocity[2]) < 0.6 ? this.#stuck + seconds : 0;
    if (this.#stuck < 0.7) return;
    // A door that is shut is opened; a crate or a fence is jumped.
    if (world.lookedAt()?.thing.kind === 'door') this.#press('KeyE');
    else this.#press('Space');
    this.#streets.forget();
    this.#stuck = 0;
    if (++this.#troubles % PATIENT > 0) return;
    this.#astray = STRAYS;
    this.#anyway = Math.random() * Math.PI * 2;
  }

  /** Turns towards a point, or past what stands before it. */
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
    if (!this.#ways) {
      while (Math.abs(turn) < Math.PI && !isFree(turn * this.#side)) turn += FEELER_STEP;
      // The other side may be the shorter way round, but one does not change one's mind at every step.
      if (turn > Math.PI / 2 && this.#detour <= 0) {
        this.#side = -this.#side;
        this.#detour = 100;
      }
      this.#detour--;
    }
    const way = yaw + turn * this.#side;
    this.#face([x + Math.sin(way) * 10, y + 1.6, z + Math.cos(way) * 10]);
  }

  /** Does something in every moment of play until it is done; false when it takes too long or something ends it. */
  #act(seconds: number, moment: (seconds: number) => boolean): Promise<boolean> {
    const { world } = this;
    const { scene } = world.controller;
    let left = seconds;
    let isOver = false;
    world.haste = HASTE;
    // In the shared world it is drawn, and others are told: somebody may come at any time.
    world.unseen = world.waits && !world.sharesLand;
    return new Promise((resolve) => {
      const end = (done: boolean) => {
        if (isOver) return;
        isOver = true;
        stop();
        world.haste = 0;
        world.unseen = false;
        for (const key of [...this.#held]) this.#hold(key, false);
        this.#mouse(2, false);
        // One looks up, and sees how things stand now.
        requestAnimationFrame(() => requestAnimationFrame(() => resolve(done)));
      };
      const stop = world.played.on((passed) => {
        left -= passed;
        if (left <= 0 || world.controller.scene !== scene) end(false);
        else if (moment(passed)) end(true);
      });
      // A window has come up: somebody speaks, or the player has fallen.
      void world.until(() => isOver || !input.playing).then(() => end(false));
    });
  }

  #face([x, y, z]: Vec3): void {
    const { camera } = this.world.control;
    const [ex, ey, ez] = camera.position;
    const turn = Math.atan2(x - ex, z - ez) - camera.yaw;
    const lift = Math.atan2(y - ey, Math.hypot(x - ex, z - ez)) - camera.pitch;
    const right = Math.atan2(Math.sin(turn), Math.cos(turn));
    if (Math.abs(right) + Math.abs(lift) < STRAIGHT) return;
    input.drag(right * 0.6 * PIXELS_A_RADIAN, -lift * 0.6 * PIXELS_A_RADIAN);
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
