/** People who stay at one place: behind a counter, at a table, on a throne, at a gate. */

import { figureArchive, lookOfPicture, type PersonLook } from '../../core/codes/people';
import type { Climate } from '../../core/codes/places';
import { copyPoint, shiftPoint } from '../../core/maths/points';
import { lengthOf, yawBetween } from '../../core/maths/scalar';
import { runToEnd } from '../../core/steps';
import type { MutableVec3, Vec3 } from '../../core/units';
import { coatedArchive } from '../../life/towns/coats';
import { coatFor } from '../../life/towns/resident';
import { hasStory, type Resident, seedHere } from '../../life/towns/residents';
import type { Figure, Releasable } from '../../render/types';
import { sleeperIn } from '../interior/sleeper';
import { placeMatrix } from '../placing';
import type { Scene, SceneHost, StandingPerson } from '../scene';
import type { Stage } from '../stage';
import type { StagedGroup } from '../stagedGroup';
import { type Thing, USE_REACH } from '../things';
import type { Creature } from './creatures';

/** A place in a bed. */
export interface Lying {
  readonly model: number;
  /** Metres from the middle line of the bed. */
  readonly side: number;
  /** Position of the bed in the scene. */
  locate(): Vec3;
  /** Where the person stands after getting up. */
  bedside(): Vec3;
}

/** A person and their place. */
export interface Part {
  readonly look: PersonLook;
  readonly coat: number;
  readonly factionId: number;
  readonly nameSeed: number;
  readonly who?: Resident;
  readonly sits: boolean;
  /** Set for a person in bed. */
  readonly bed?: Lying;
  /** Unique among the places of the scene. */
  readonly spot: string;
  readonly yaw: number;
  /** Current position in the scene. */
  locate(): Vec3;
}

/** Distance in metres at which people look at the player. */
const LOOK_DISTANCE_M = 2.6;
const TURN_RATE = 5;
const LYING_HEIGHT_M = 0.6;
/** Seconds of fading in and out. */
const FADE_SECONDS = 0.8;
/** Seconds for which an attack keeps people standing, and its radius in metres. */
const [ALARM_SECONDS, ALARM_RADIUS_M] = [25, 14];
/** Metres from the player within which people leave while the streets are shunned. */
export const SHUNNED_RADIUS_M = 30;
/**
 * Seconds of pushing after which a person steps aside, how far in metres, and the player's distance at which
 * they return.
 */
const [PUSH_SECONDS, ASIDE_M, PASSED_M] = [0.45, 0.55, 1.5];
const STEP_RATE = 1.6;
/** Distance in metres between two bodies that still counts as pushing. */
const TOUCH_M = 0.08;
/**
 * People who run from a killing or a beast: the longest hesitation in seconds, their pace in metres per second, the
 * player's distance at which a way out counts as free, and the distance to it at which they are gone.
 */
const [HESITATION_S, FLIGHT_PACE, FREE_M, GONE_M] = [3, 3.6, 3, 0.7];
/** Metres above the floor at which their way must be free: tables do not stop them, walls do. */
const FLIGHT_SIGHT_M = 1.3;
/** Beyond this distance in metres, people who are not visible are not updated. */
const IDLE_BEYOND_M = 30;

/** A person on the run. Those without a way out stay. */
interface Flight {
  readonly exit: Thing | null;
  /** Seconds until they run. */
  wait: number;
}

interface Actor {
  readonly id: string;
  readonly person: StandingPerson;
  readonly part: Part;
  readonly creature: Creature;
  /** Position of the figure, which differs from the person's place while stepping aside. */
  readonly shown: MutableVec3;
  /** Where the player can talk to them: at the figure. */
  readonly spot: MutableVec3;
  /** Direction and distance of stepping aside. */
  side: readonly [x: number, z: number];
  aside: number;
  pushed: number;
  flight: Flight | null;
  /** Removes the interaction. */
  readonly silence: () => void;
  readonly leave: () => void;
}

export class StandingPeople {
  readonly #actors = new Map<string, Actor>();
  /** The same as an array, for updates in each frame. */
  #everybody: readonly Actor[] = [];
  /** Figures that are fading out. */
  readonly #going: Figure[] = [];
  /** People who appear from now on are visible to the player while they do. */
  #opened = false;
  /** Seconds left of the alarm. */
  #alarm = 0;
  /** A person was killed: people run while the alarm lasts. */
  #isDeadly = false;
  /** Ids of those who ran away. They return with the first update of the rooms after the alarm. */
  readonly #fled = new Set<string>();

  constructor(
    private readonly stage: Stage,
    private readonly scene: Scene,
    private readonly host: SceneHost,
  ) {}

  /** Sets who is here, by a stable id. People can be talked to at once; their figures follow when loaded. */
  async show(parts: ReadonlyMap<string, Part>): Promise<void> {
    for (const [id, actor] of this.#actors) {
      if (actor.creature.dead || isSamePart(actor.part, parts.get(id))) continue;
      actor.leave();
      this.#actors.delete(id);
    }
    this.#updateList();
    const comes = this.#opened;
    this.#opened = true;
    if (this.#alarm === 0) this.#fled.clear();
    const here = [...parts].filter(([id]) => !this.#fled.has(id));
    await Promise.all(here.map(([id, part]) => this.#bring(id, part, comes)));
  }

  /** Nobody is here, fades out, or waits to return. */
  get isEmpty(): boolean {
    return this.#actors.size === 0 && this.#going.length === 0 && this.#fled.size === 0;
  }

  /** The danger is over, and the next call of `show` brings back those who ran away. */
  get canReturn(): boolean {
    return this.#fled.size > 0 && this.#alarm === 0;
  }

  *present(): Iterable<StandingPerson> {
    for (const { person, creature } of this.#actors.values()) if (!creature.dead) yield person;
  }

  /** Residents of the town who are awake in the same room as a point. */
  readonly witnesses = ([x, y, z]: Vec3): Resident[] =>
    [...this.present()].flatMap(({ who, wake, position: [px, py, pz] }) =>
      who && !wake && Math.abs(py - y) < 2 && Math.hypot(px - x, pz - z) < ALARM_RADIUS_M ? who : [],
    );

  async #bring(id: string, part: Part, comes: boolean): Promise<void> {
    if (this.#actors.has(id)) return;
    const archive = coatedArchive(figureArchive(part.look), part.coat);
    const { art, creatures, things } = this.stage;
    const { sits, yaw, bed } = part;
    const feet: MutableVec3 = [...part.locate()];
    const person: StandingPerson = {
      flat: { archive, record: 0, position: feet },
      factionId: part.factionId,
      nameSeed: part.nameSeed,
      ...(part.who ? { who: part.who } : {}),
      ...(bed ? { wake: () => this.#wake(id) } : {}),
      position: feet,
      yaw,
      scene: this.scene,
    };
    const height = bed ? LYING_HEIGHT_M : sits ? 1.35 : 1.8;
    const isGuard = part.look.startsWith('guard');
    const isChild = part.look === 'boy' || part.look === 'girl';
    const { location } = this.scene;
    const shown: MutableVec3 = [...feet];
    const creature: Creature = {
      kind: isGuard ? 'guard' : 'walker',
      feet,
      yaw,
      radius: 0.3,
      height,
      figure: null,
      entity: null,
      dead: false,
      isAsleep: bed !== undefined,
      shown,
      offsetOrigin: (dx, dz) => {
        shiftPoint(feet, dx, 0, dz);
        shiftPoint(shown, dx, 0, dz);
      },
      ...(part.who && location
        ? {
            living: { res: part.who, town: this.host.peopleOf(location) },
            comesAlong: () => this.#sendOff(id),
          }
        : {}),
      ...(isGuard ? { takesArms: () => this.#sendOff(id) } : {}),
      // Guards and children cannot be struck this way.
      ...(isGuard || isChild ? {} : { struck: (fatal) => this.#struck(actor, fatal) }),
    };
    creatures.add(creature);
    const spot: MutableVec3 = [...feet];
    const silence = things.add({
      kind: bed ? 'sleeper' : 'person',
      position: spot,
      radius: 0.4,
      height,
      solid: null,
      reach: USE_REACH,
      name: () => this.host.personLabel(person),
      use: () => this.host.talkTo(person),
    });
    const covers = bed ? this.#cover(bed, yaw) : null;
    const leave = () => {
      covers?.release();
      silence();
      creatures.remove(creature);
      if (creature.figure) this.#going.push(creature.figure);
    };
    const actor: Actor = {
      id,
      person,
      part,
      creature,
      shown,
      spot,
      side: [0, 0],
      aside: 0,
      pushed: 0,
      flight: null,
      silence,
      leave,
    };
    this.#actors.set(id, actor);
    this.#updateList();
    if (bed) return;
    await art.showArchives([archive]);
    if (this.#actors.get(id) !== actor) return;
    creature.figure = art.renderer.createFigure(archive);
    creature.figure.pose = sits ? 'sit' : 'stand';
    if (comes) creature.figure.opacity = 0;
  }

  /** Shows a sleeper's shape in bed. */
  #cover({ model, side, locate }: Lying, yaw: number): Releasable {
    const { renderer, data } = this.stage.art;
    const mesh = sleeperIn(data.mesh(model), side);
    const matrix = placeMatrix({ position: [0, 0, 0], yaw });
    return runToEnd(renderer.createStatics([{ mesh, matrix }], locate));
  }

  /** Puts a sleeper on their feet beside the bed. */
  #wake(id: string): void {
    const { part } = this.#actors.get(id) ?? {};
    if (!part?.bed) return;
    const { location, site } = this.scene;
    if (location && site) this.host.peopleOf(location).wokenIn(site.key, this.host.minutes());
    const { bed, ...up } = part;
    this.#sendOff(id);
    void this.#bring(id, { ...up, locate: () => bed.bedside() }, true);
  }

  /** Everybody wakes, stands up and watches the player. After a killing they run. */
  #struck({ creature, silence }: Actor, fatal: boolean): void {
    this.#alarm = ALARM_SECONDS;
    for (const actor of this.#everybody) if (actor.creature !== creature || !fatal) actor.person.wake?.();
    if (!fatal) return;
    this.#isDeadly = true;
    creature.dead = true;
    if (creature.figure) creature.figure.pose = 'dead';
    silence();
  }

  /** The nearest way out if the player does not stand before it, and no wall is between. */
  #exitFrom([x, y, z]: Vec3, player: Vec3): Thing | null {
    const away = ({ position }: Thing, [px, , pz]: Vec3) => Math.hypot(position[0] - px, position[2] - pz);
    const exits = [...this.stage.things].filter(
      (thing) =>
        thing.kind === 'portal' && Math.abs(thing.position[1] - y) < 2 && away(thing, player) > FREE_M,
    );
    const isOpen = (exit: Thing) => {
      const far = away(exit, [x, y, z]);
      const direction = [(exit.position[0] - x) / far, 0, (exit.position[2] - z) / far] as const;
      return (
        far < GONE_M || this.stage.collider.raycast([x, y + FLIGHT_SIGHT_M, z], direction, far) >= far - 1
      );
    };
    return exits.sort((a, b) => away(a, [x, y, z]) - away(b, [x, y, z])).find(isOpen) ?? null;
  }

  /** Returns whether the person is running. */
  #flee(actor: Actor, seconds: number, player: Vec3): boolean {
    const { id, creature, shown } = actor;
    const { feet, figure } = creature;
    actor.flight ??= { exit: null, wait: Math.random() * HESITATION_S };
    actor.flight.wait -= seconds;
    if (actor.flight.wait > 0) return false;
    if (!actor.flight.exit) {
      const exit = this.#exitFrom(feet, player);
      actor.flight = { exit, wait: exit ? 0 : HESITATION_S };
      if (!exit) return false;
      actor.silence();
      creature.letsBy = true;
    }
    const [x, , z] = actor.flight.exit!.position;
    const [dx, dz] = [x - feet[0], z - feet[2]];
    const left = lengthOf(dx, dz);
    if (left < GONE_M) {
      this.#fled.add(id);
      const { location, site } = this.scene;
      const { who } = actor.part;
      if (location && site && who) this.host.peopleOf(location).ranOut(who, this.host.minutes());
      this.#sendOff(id);
      return true;
    }
    const step = Math.min(1, (FLIGHT_PACE * seconds) / left);
    feet[0] += dx * step;
    feet[2] += dz * step;
    shown[0] = feet[0];
    shown[2] = feet[2];
    creature.yaw = Math.atan2(dx, dz);
    if (figure) figure.pose = 'walk';
    return true;
  }

  #sendOff(id: string): void {
    const actor = this.#actors.get(id);
    if (!actor) return;
    actor.leave();
    this.#actors.delete(id);
    this.#updateList();
  }

  #updateList(): void {
    this.#everybody = [...this.#actors.values()];
  }

  /** Fades figures and turns people to a player nearby. */
  update(seconds: number, player: Vec3): void {
    for (let at = this.#going.length - 1; at >= 0; at--) {
      const figure = this.#going[at]!;
      figure.opacity -= seconds / FADE_SECONDS;
      if (figure.opacity > 0) continue;
      figure.release();
      this.#going.splice(at, 1);
    }
    const isShunned = this.host.streetsShunned();
    this.#alarm = isShunned ? ALARM_SECONDS : Math.max(0, this.#alarm - seconds);
    if (this.#alarm === 0) this.#isDeadly = false;
    for (const actor of this.#everybody) {
      const { part, creature } = actor;
      const { figure, feet } = creature;
      const isFar =
        Math.abs(player[0] - feet[0]) > IDLE_BEYOND_M || Math.abs(player[2] - feet[2]) > IDLE_BEYOND_M;
      if (isFar && figure && !figure.inSight && figure.opacity === 1 && this.#alarm === 0) continue;
      if (figure && figure.opacity < 1) figure.opacity = Math.min(1, figure.opacity + seconds / FADE_SECONDS);
      if (part.bed) continue;
      const dx = player[0] - feet[0];
      const dz = player[2] - feet[2];
      const away = lengthOf(dx, dz);
      const isAlarmed = this.#alarm > 0 && away < (isShunned ? SHUNNED_RADIUS_M : ALARM_RADIUS_M);
      const runs = actor.flight?.exit || ((isShunned || this.#isDeadly) && isAlarmed);
      if (runs && !creature.dead && creature.kind !== 'guard' && this.#flee(actor, seconds, player)) continue;
      const touches = away < creature.radius + this.stage.body.radius + TOUCH_M;
      if (touches || creature.letsBy || actor.aside !== 0)
        this.#makeWay(actor, touches, seconds, dx, dz, away);
      else actor.pushed = 0;
      if (creature.dead) continue;
      if (figure) figure.pose = part.sits && !isAlarmed ? 'sit' : 'stand';
      if (part.sits && !isAlarmed) {
        if (creature.yaw !== part.yaw) creature.yaw = part.yaw;
        continue;
      }
      const yaw = isAlarmed || away < LOOK_DISTANCE_M ? Math.atan2(dx, dz) : part.yaw;
      const turn = yawBetween(creature.yaw, yaw);
      if (Math.abs(turn) > 0.001) creature.yaw += turn * Math.min(1, TURN_RATE * seconds);
    }
  }

  /** A pushed person steps aside and returns when the player has passed. */
  #makeWay(actor: Actor, touches: boolean, seconds: number, dx: number, dz: number, away: number): void {
    const { creature, part, shown, spot } = actor;
    const { feet } = creature;
    actor.pushed = touches ? actor.pushed + seconds : 0;
    if (!creature.letsBy && actor.pushed > PUSH_SECONDS && !part.sits && away > 0.001) {
      creature.letsBy = true;
      actor.side = [-dz / away, dx / away];
    } else if (creature.letsBy && away > PASSED_M) creature.letsBy = false;
    const step = STEP_RATE * seconds * (creature.letsBy ? 1 : -1);
    actor.aside = Math.max(0, Math.min(ASIDE_M, actor.aside + step));
    shown[0] = feet[0] + actor.side[0] * actor.aside;
    shown[1] = feet[1];
    shown[2] = feet[2] + actor.side[1] * actor.aside;
    copyPoint(spot, shown);
  }

  release(): void {
    for (const { leave } of this.#actors.values()) leave();
    this.#actors.clear();
    this.#updateList();
    for (const figure of this.#going) figure.release();
    this.#going.length = 0;
  }
}

const isSamePart = (a: Part, b: Part | undefined): boolean =>
  b !== undefined && a.spot === b.spot && a.nameSeed === b.nameSeed;

/**
 * People defined in the data of a group's parts, by a stable id. `building` is part of the seed for their names, so that
 * equal buildings have different people.
 */
export function partsOf(
  group: StagedGroup,
  scene: Scene,
  climate: Climate,
  building = scene.site?.key ?? 0,
): Map<string, Part> {
  const parts = new Map<string, Part>();
  const mapId = scene.location?.mapTableData.mapId ?? 0;
  for (const { part, place, name } of group.parts) {
    for (const [flat, { archive, record, person, position }] of part.flats.entries()) {
      const look = person && lookOfPicture(archive, record);
      if (!person || !look || hasStory({ person })) continue;
      const id = `${group.key}/${name}/${flat}`;
      parts.set(id, {
        spot: id,
        look,
        coat: coatFor(look, 0, climate),
        factionId: person.factionId,
        nameSeed: seedHere(person.nameSeed, mapId, building),
        sits: false,
        yaw: place.yaw + person.yaw,
        locate: () => group.toScene(position, place),
      });
    }
  }
  return parts;
}
