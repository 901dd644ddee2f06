/**
 * People in the streets. Every resident has a daily plan, but only those near the player have bodies. They
 * appear at doors and around corners, and disappear there.
 */

import { figureArchive, type PersonLook, WALKERS } from '../../core/codes/people';
import { SOUND } from '../../core/codes/sounds';
import { PETS_ARCHIVE } from '../../core/codes/textures';
import { lengthOf } from '../../core/maths/scalar';
import { pick, type RandomSource, seededRandom } from '../../core/random';
import type { Steps } from '../../core/steps';
import type { Vec3 } from '../../core/units';
import { isWet, type Weather } from '../../land/weather/weather';
import { pickResidentsWithinBudget } from '../../life/towns/bodyBudget';
import { coatedArchive } from '../../life/towns/coats';
import type { LivingTown } from '../../life/towns/livingTown';
import { type Meeting, OUTING_MINUTES, type Outing, planOutings } from '../../life/towns/outings';
import type { Resident } from '../../life/towns/residents';
import type { PathPoint } from '../../life/towns/walkingPath';
import { CrowdBodies } from '../exterior/crowdBodies';
import { meetingsOf } from '../exterior/townPlaces';
import type { TownStage } from '../exterior/townStage';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import { type Thing, USE_REACH } from '../things';
import type { Creature } from './creatures';
import { SHUNNED_RADIUS_M } from './standingPeople';
import { type Footprints, StreetGrid } from './streetGrid';
import { StreetWalker } from './streetWalker';

/**
 * Maximum number of residents with bodies, of guards and animals, and the distances in metres at which bodies
 * appear and disappear.
 */
const MAX_RESIDENTS = 40;
const MAX_OTHERS = 8;
const [SEEN_WITHIN, REMOVED_BEYOND] = [75, 95];
/** Metres added to the distance of people behind houses. */
const HIDDEN_PENALTY_M = 45;
/** Within this distance in metres nobody appears in view of the player. */
const VIEW_DISTANCE_M = 58;
/** Seconds between two updates of who has a body. */
const CHECK_INTERVAL_S = 0.9;
/** Number of random destinations to choose from. */
const DESTINATION_TRIES = 4;
/** Planning steps per frame until the first plan is finished. */
const PLANS_AT_FIRST = 6;
/** Maximum number of path searches per frame. */
const PATHS_PER_FRAME = 1;
/**
 * Metres at which a death is seen; at which people flee from an attack and a death; and their speed in metres per
 * second.
 */
const WITNESS_RADIUS_M = 24;
const [FROM_A_BLOW, FROM_A_DEATH, FLIGHT] = [7, 16, 3.4];
/** People who are not visible are updated every so many frames. */
const UPDATE_CYCLE = 4;
/** A longer step in game minutes means resting or travelling. */
const REST_MINUTES = 15;
/** A larger movement in metres between two updates means that the player did not walk. */
const MAX_WALK_M = 35;

const PACES: Partial<Record<PersonLook, number>> = { boy: 2, girl: 1.9, oldMan: 0.75, oldWoman: 0.75 };
const PACE = 1.2;

type Role =
  | { readonly kind: 'resident'; readonly res: Resident; outing: Outing | null }
  | { readonly kind: 'guard' | 'pet' };

/** Squares with the size of the view distance, numbered in rows of ROW. */
const ROW = 1000;
const squareOf = (x: number, z: number) => Math.floor(x / SEEN_WITHIN) + ROW * Math.floor(z / SEEN_WITHIN);
const SQUARES_AROUND = [-1, 0, 1].flatMap((row) => [-1, 0, 1].map((column) => row * ROW + column));

interface Body {
  readonly role: Role;
  readonly walker: StreetWalker;
  /** Disappears through the door at the end of the path. */
  leaves: boolean;
  pause: number;
  /** Frame in the cycle of `UPDATE_CYCLE` in which it is updated while not visible. */
  readonly turn: number;
}

const PET_VOICES = { dog: SOUND.BarkLoud, cat: SOUND.MeowLoud } as const;

/** A dog or cat, which barks or mews when the player uses it. */
export function petThing(
  { services }: Pick<Stage, 'services'>,
  kind: keyof typeof PET_VOICES,
  host: Pick<SceneHost, 'animalName'>,
): Thing {
  const thing: Thing = {
    kind: 'creature',
    position: [0, 0, 0],
    radius: 0.3,
    height: 0.6,
    solid: null,
    reach: USE_REACH,
    name: () => host.animalName(kind),
    use: () => services.playAt(PET_VOICES[kind], thing.position),
  };
  return thing;
}

export class Townsfolk {
  readonly #bodies: Body[] = [];
  /** Ids of people whose textures are loading. */
  readonly #coming = new Set<string>();
  readonly #crowd = new CrowdBodies();
  /** Outings by the square of their destination. */
  readonly #outings = new Map<number, Outing[]>();
  #planned = -1;
  #planning: Steps<void> | null = null;
  #untilNext = 0;
  #released = false;
  /** The player has just arrived: people appear at their destinations at once. */
  #fresh = true;
  #now = 0;
  #obstacles: readonly PathPoint[] = [];
  /** Last position of the player in the town's coordinates. */
  #seenFrom: PathPoint = [0, 0];
  #ways = 0;
  #extras = 0;
  #turn = 0;
  #embodied = 0;
  /** Seconds since the last update of each group. */
  readonly #waited = new Float32Array(UPDATE_CYCLE);

  private constructor(
    private readonly stage: Stage,
    private readonly scene: Scene,
    private readonly host: SceneHost,
    private readonly town: TownStage,
    private readonly living: LivingTown,
    private readonly grid: StreetGrid,
    private readonly meetings: readonly Meeting[],
    private readonly random: RandomSource,
  ) {}

  static *settle(
    stage: Stage,
    scene: Scene,
    host: SceneHost,
    town: TownStage,
    footprints: Footprints,
  ): Steps<Townsfolk> {
    const { plan } = town;
    // Loads the textures while the days are being planned.
    void stage.art.showArchives(WALKERS.map(figureArchive));
    const living = yield* host.settleTown(plan.location);
    const grid = yield* StreetGrid.build(plan, footprints);
    town.streets = grid;
    const meetings = meetingsOf(plan, (x, z) => grid.isWay(x, z));
    const random = seededRandom(plan.location.mapTableData.mapId);
    const folk = new Townsfolk(stage, scene, host, town, living, grid, meetings, random);
    living.watching.add(folk.#witnesses);
    return folk;
  }

  /** `corner` is the scene position of the map pixel's corner, at the town's height. */
  update(seconds: number, corner: Vec3, player: Vec3, minutes: number, weather: Weather): void {
    this.#ways = PATHS_PER_FRAME;
    const crowd = this.#crowd.of(this.stage.creatures.all);
    const turn = this.#turn;
    this.#turn = (turn + 1) % UPDATE_CYCLE;
    for (let each = 0; each < UPDATE_CYCLE; each++) this.#waited[each]! += seconds;
    // Backwards, because people who arrive at a door are removed.
    for (let at = this.#bodies.length - 1; at >= 0; at--) {
      const body = this.#bodies[at]!;
      if (body.walker.creature.figure?.inSight) this.#live(body, seconds, crowd, player, corner);
      else if (body.turn === turn) this.#live(body, this.#waited[turn]!, crowd, player, corner);
    }
    this.#waited[turn] = 0;
    // After arriving, the player should not have to wait for the people.
    for (let steps = this.#fresh ? PLANS_AT_FIRST : 1; steps > 0 && this.#planning; steps--) {
      if (this.#planning.next().done) this.#planning = null;
    }
    this.#untilNext -= seconds;
    if (this.#untilNext > 0) return;
    this.#untilNext = CHECK_INTERVAL_S;
    // After a rest or a longer journey, people must appear at their destinations at once.
    const px = player[0] - corner[0];
    const pz = player[2] - corner[2];
    const moved = lengthOf(px - this.#seenFrom[0], pz - this.#seenFrom[1]);
    if (Math.abs(minutes - this.#now) > REST_MINUTES || moved > MAX_WALK_M) this.#fresh = true;
    this.#now = minutes;
    this.#seenFrom = [px, pz];
    const wet = isWet(weather);
    const slot = Math.floor(minutes / OUTING_MINUTES) * 2 + Number(wet);
    if (slot !== this.#planned) {
      this.#planned = slot;
      this.#planning = this.#plan(minutes, wet);
    }
    if (this.#planning) return;
    this.#fill(corner, player, minutes);
    this.#fresh = false;
  }

  *#plan(minutes: number, wet: boolean): Steps<void> {
    const { living } = this;
    living.now = minutes;
    const abroad = living.people().filter((res) => living.whereabouts(res, minutes, wet) === 'street');
    yield;
    const outings = yield* planOutings(abroad, this.meetings, living.places.doors, minutes);
    this.#outings.clear();
    for (const outing of outings) {
      const square = squareOf(outing.spot.x, outing.spot.z);
      const known = this.#outings.get(square);
      if (known) known.push(outing);
      else this.#outings.set(square, [outing]);
    }
    const byId = new Map(outings.map((outing) => [outing.res.id, outing]));
    for (const body of this.#bodies) {
      if (body.role.kind !== 'resident') continue;
      body.role.outing = byId.get(body.role.res.id) ?? null;
      // They set out at different times.
      body.pause = this.random() * 14;
    }
  }

  // --- Choosing who has a body

  #fill(corner: Vec3, player: Vec3, minutes: number): void {
    if (this.#obstacles !== this.town.obstacles) {
      this.#obstacles = this.town.obstacles;
      this.grid.obstruct(this.#obstacles);
    }
    const [px, pz] = [player[0] - corner[0], player[2] - corner[2]];
    const near: { readonly outing: Outing; readonly res: Resident; readonly d: number }[] = [];
    for (const side of SQUARES_AROUND) {
      for (const outing of this.#outings.get(squareOf(px, pz) + side) ?? []) {
        const { res, spot } = outing;
        const d = lengthOf(spot.x - px, spot.z - pz);
        if (d >= SEEN_WITHIN || this.living.find(res.id) === null) continue;
        // People behind a house are less important.
        near.push({ outing, res, d: this.grid.sees(spot.x, spot.z, px, pz) ? d : d + HIDDEN_PENALTY_M });
      }
    }
    const groups = new Map(near.map(({ outing }) => [outing.res.id, outing.group]));
    const wanted = pickResidentsWithinBudget(near, (id) => groups.get(id), MAX_RESIDENTS);
    const present = new Set<Resident>();
    const isShunned = this.host.streetsShunned();
    for (const body of [...this.#bodies]) {
      const { walker, role } = body;
      const away = lengthOf(walker.x - px, walker.z - pz);
      const seen = away < VIEW_DISTANCE_M && this.grid.sees(walker.x, walker.z, px, pz);
      if (walker.creature.dead) {
        if (!seen) this.#remove(body);
        continue;
      }
      if (isShunned && seen && away < SHUNNED_RADIUS_M && role.kind !== 'guard') this.#flee(body);
      if (role.kind === 'resident') {
        present.add(role.res);
        if (!wanted.has(role.res) && (!seen || this.#fresh)) this.#remove(body);
        else if (!wanted.has(role.res) && role.outing === null) body.leaves = true;
      } else if (away > REMOVED_BEYOND) this.#remove(body);
    }
    if (isShunned) return;
    for (const { outing, res } of near) {
      if (this.#bodies.length + this.#coming.size >= MAX_RESIDENTS + MAX_OTHERS) break;
      if (present.has(res) || this.#coming.has(res.id) || !wanted.has(res)) continue;
      this.#bring(outing, px, pz);
    }
    this.#bringOthers(px, pz, minutes);
  }

  #bring(outing: Outing, px: number, pz: number): void {
    const { res, spot } = outing;
    const hidden = ({ x, z }: { x: number; z: number }) =>
      lengthOf(x - px, z - pz) > VIEW_DISTANCE_M || !this.grid.sees(x, z, px, pz);
    let from: { readonly x: number; readonly z: number } = spot;
    if (this.#fresh && !outing.stays) from = this.#wayInView(px, pz, 6, 50) ?? spot;
    if (!this.#fresh && !hidden(spot)) {
      // They start at their own door if it is near, otherwise around a corner.
      const home = res.home === undefined ? undefined : this.living.places.doors.get(res.home);
      const corner = this.grid.wayNear(spot.x, spot.z, 8, 45, this.random);
      const round = corner && { x: corner[0], z: corner[1] };
      if (home && Math.hypot(home.x - spot.x, home.z - spot.z) < 50) from = home;
      else if (round && hidden(round)) from = round;
      else return;
    }
    const archive = coatedArchive(figureArchive(res.look), res.coat);
    this.#addBody(res.id, archive, { kind: 'resident', res, outing }, from, PACES[res.look] ?? PACE);
  }

  /** Adds guards on patrol and animals. */
  #bringOthers(px: number, pz: number, minutes: number): void {
    const hour = (minutes % 1440) / 60;
    const night = hour < 6 || hour >= 21;
    const size = Math.min(1, this.town.plan.blocks.length / 16);
    const count = (kind: Role['kind']) => this.#bodies.filter(({ role }) => role.kind === kind).length;
    const missing = (kind: 'guard' | 'pet', most: number) =>
      count(kind) + [...this.#coming].filter((id) => id.startsWith(kind)).length < Math.round(most * size);
    const kind = missing('guard', night ? 4 : 3) ? 'guard' : missing('pet', night ? 1 : 4) ? 'pet' : null;
    if (!kind) return;
    const at = this.grid.wayNear(px, pz, this.#fresh ? 8 : 30, 70, this.random);
    if (
      !at ||
      (!this.#fresh && Math.hypot(at[0] - px, at[1] - pz) < VIEW_DISTANCE_M && this.grid.sees(...at, px, pz))
    )
      return;
    const archive = kind === 'guard' ? figureArchive('guard') : PETS_ARCHIVE + Math.floor(this.random() * 2);
    const pace = kind === 'guard' ? 1.05 : 1.3;
    this.#addBody(`${kind}${this.#extras++}`, archive, { kind }, { x: at[0], z: at[1] }, pace);
  }

  #addBody(
    id: string,
    archive: number,
    role: Role,
    at: { readonly x: number; readonly z: number },
    pace: number,
  ): void {
    this.#coming.add(id);
    void this.stage.art.showArchives([archive]).then(() => {
      this.#coming.delete(id);
      if (this.#released) return;
      const yaw = role.kind === 'resident' ? (role.outing?.spot.yaw ?? 0) : this.random() * Math.PI * 2;
      const creature: Creature = {
        kind: role.kind === 'guard' ? 'guard' : 'walker',
        feet: [0, 0, 0],
        yaw,
        radius: role.kind === 'pet' ? 0.2 : 0.3,
        height: role.kind === 'pet' ? 0.5 : 1.8,
        figure: this.stage.art.renderer.createFigure(archive),
        entity: null,
        dead: false,
        ...(role.kind === 'resident'
          ? { living: { res: role.res, town: this.living }, comesAlong: () => this.#remove(body) }
          : {}),
        // Children cannot be struck.
        ...(role.kind === 'resident' && role.res.job !== 'child'
          ? { struck: (fatal) => this.#struck(creature, fatal) }
          : {}),
        ...(role.kind === 'guard' ? { takesArms: () => this.#remove(body) } : {}),
      };
      const thing =
        role.kind === 'pet'
          ? petThing(this.stage, archive === PETS_ARCHIVE ? 'dog' : 'cat', this.host)
          : this.#personThing(archive, role, creature);
      const walker = new StreetWalker(creature, thing, at, pace * (0.92 + this.random() * 0.16));
      const { corner } = this.town;
      if (corner) walker.place(corner);
      this.stage.things.add(thing);
      this.stage.creatures.add(creature);
      const body: Body = { role, walker, leaves: false, pause: 0, turn: this.#embodied++ % UPDATE_CYCLE };
      this.#bodies.push(body);
    });
  }

  #personThing(archive: number, role: Role, creature: Creature): Thing {
    const nameSeed = role.kind === 'resident' ? role.res.seed : Math.floor(this.random() * 0x7fff);
    const flat = { archive, record: 0, position: creature.feet };
    const person = {
      flat,
      ...(role.kind === 'resident' ? { who: role.res } : {}),
      factionId: 0,
      nameSeed,
      position: creature.feet,
      yaw: creature.yaw,
      scene: this.scene,
    };
    return {
      kind: 'person',
      position: [0, 0, 0],
      radius: 0.4,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => this.host.personName(person),
      use: () => this.host.talkTo(person),
    };
  }

  // --- Behaviour

  #live(body: Body, seconds: number, crowd: ReturnType<CrowdBodies['of']>, player: Vec3, corner: Vec3): void {
    const { walker } = body;
    if (walker.creature.dead) {
      walker.place(corner);
      return;
    }
    const arrived = walker.step(seconds, this.grid, crowd, player);
    walker.place(corner);
    if (arrived) {
      if (body.leaves) {
        this.#remove(body);
        return;
      }
      this.#stand(body);
    }
    if (walker.walks) return;
    body.pause -= seconds;
    if (body.pause <= 0 && this.#ways > 0) this.#setOut(body);
  }

  #stand(body: Body): void {
    const { role, walker } = body;
    const outing = role.kind === 'resident' ? role.outing : null;
    body.pause = role.kind === 'guard' ? 1 + this.random() * 3 : 2 + this.random() * 9;
    if (!outing?.stays || !this.#isAt(walker, outing)) return;
    walker.standingYaw = outing.spot.yaw;
    body.pause = Infinity;
  }

  /** After an attack, the victim and everybody nearby run home. */
  #struck(creature: Creature, fatal: boolean): void {
    const [x, , z] = creature.feet;
    const within = fatal ? FROM_A_DEATH : FROM_A_BLOW;
    for (const body of this.#bodies) {
      const { feet } = body.walker.creature;
      const isVictim = body.walker.creature === creature;
      if (!isVictim && Math.hypot(feet[0] - x, feet[2] - z) > within) continue;
      if (isVictim && fatal) {
        body.walker.fall();
        this.stage.things.remove(body.walker.thing);
      } else if (body.role.kind === 'resident') this.#flee(body);
    }
  }

  #flee(body: Body): void {
    if (body.leaves && body.walker.walks) return;
    body.leaves = true;
    body.pause = 0;
    body.walker.flee(FLIGHT);
  }

  #witnesses = ([x, , z]: Vec3): Resident[] => {
    const { corner } = this.town;
    if (!corner) return [];
    return this.#bodies.flatMap(({ role, walker }) => {
      if (walker.creature.dead) return [];
      const near = Math.hypot(walker.creature.feet[0] - x, walker.creature.feet[2] - z) < WITNESS_RADIUS_M;
      const sees = near && this.grid.sees(walker.x, walker.z, x - corner[0], z - corner[2]);
      return sees && role.kind === 'resident' ? role.res : [];
    });
  };

  #isAt = (walker: StreetWalker, { spot }: Outing): boolean =>
    Math.hypot(walker.x - spot.x, walker.z - spot.z) < 0.5;

  #setOut(body: Body): void {
    const { role, walker } = body;
    const outing = role.kind === 'resident' ? role.outing : null;
    if (outing?.stays && !body.leaves && this.#isAt(walker, outing)) {
      this.#stand(body);
      return;
    }
    this.#ways--;
    const goal = body.leaves
      ? this.#wayOut(body)
      : outing?.stays
        ? outing.spot
        : this.#randomDestination(body);
    const path = goal && this.grid.findWay([walker.x, walker.z], [goal.x, goal.z]);
    if (path && path.len > 0.1) walker.follow(path);
    else body.pause = 1 + this.random() * 2;
  }

  /** A random destination, preferably in view of the player, so that the streets look busy. */
  #randomDestination({ role, walker }: Body): { readonly x: number; readonly z: number } | null {
    const [near, far] = role.kind === 'guard' ? [35, 90] : role.kind === 'pet' ? [3, 14] : [12, 55];
    return this.#wayInView(walker.x, walker.z, near, far);
  }

  #wayInView(
    x: number,
    z: number,
    near: number,
    far: number,
  ): { readonly x: number; readonly z: number } | null {
    let found: PathPoint | null = null;
    for (let tries = 0; tries < DESTINATION_TRIES; tries++) {
      const at = this.grid.wayNear(x, z, near, far, this.random);
      found = at ?? found;
      if (at && this.grid.sees(...at, ...this.#seenFrom)) break;
    }
    return found && { x: found[0], z: found[1] };
  }

  /** The way home, or to the nearest door if home is far. */
  #wayOut({ role, walker }: Body): { readonly x: number; readonly z: number } | null {
    const { doors } = this.living.places;
    const home =
      role.kind === 'resident' && role.res.home !== undefined ? doors.get(role.res.home) : undefined;
    const away = (door: { readonly x: number; readonly z: number }) =>
      Math.hypot(door.x - walker.x, door.z - walker.z);
    if (home && away(home) < 70) return home;
    const near = [...doors.values()].filter((door) => away(door) < 40);
    return near.length > 0 ? pick(this.random, near) : null;
  }

  #remove(body: Body): void {
    const { creature, thing } = body.walker;
    const at = this.#bodies.indexOf(body);
    if (at < 0) return;
    this.#bodies.splice(at, 1);
    this.stage.things.remove(thing);
    this.stage.creatures.remove(creature);
    creature.figure?.release();
  }

  release(): void {
    this.#released = true;
    this.living.watching.delete(this.#witnesses);
    for (const body of [...this.#bodies]) this.#remove(body);
  }
}
