/**
 * City gates are locked at night. A guard outside can be talked to, bribed, or killed for the keys. From
 * inside, gates always open.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { figureArchive } from '../../core/codes/people';
import { Emitter } from '../../core/emitter';
import { Lifetime } from '../../core/lifetime';
import { seededRandom } from '../../core/random';
import { numbered, refill, savedForm, section } from '../../core/saveSection';
import { book, count, flag, moment } from '../../core/schema';
import { type MutableVec3, TOWN_BLOCK_METRES } from '../../core/units';
import { nameOfPlace } from '../../land/places/placeNames';
import { areGatesLocked, GATES } from '../../life/towns/openingHours';
import { makeItem } from '../../rules/items/makeItem';
import { templateNamed } from '../../rules/items/templates';
import { isWanted, standingIn } from '../../rules/law/law';
import { answerAtGate, bribeFor, type GateNight, newNight, type Plea } from '../../rules/law/nightWatch';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { Foe } from '../../scenes/foes/foe';
import type { Creature } from '../../scenes/people/creatures';
import type { StandingPerson } from '../../scenes/scene';
import type { StageDoor } from '../../scenes/stage';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import { talkRefusal } from '../character/refusals';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { isDeathSeen } from './onlookers';

const LOCK = 12;
/** Seconds between checks, and distances in metres at which the guard is added and removed. */
const CHECK_INTERVAL_S = 1;
/**
 * Between the two distances nothing changes: at 60 metres a guard who is there stays, and a
 * missing one is not added. This keeps him from coming and going while the player lingers near one
 * limit.
 */
const [ADD_DISTANCE, REMOVE_DISTANCE] = [45, 70];
/** Metres from the middle of the gate to its side, and from the wall there to the guard. */
const [GUARD_OFFSET, WALL_DISTANCE] = [3.8, 0.7];
/** Metres out from which the wall is looked for. No tower stands out that far. */
const WALL_SEARCH_DISTANCE = 12;
/**
 * Doors closer together than this count as wings of one gate.
 */
const GATE_WIDTH = 8;
const ALARM_GUARDS = 3;
const KEYS = templateNamed('Old Key').index;

/**
 * One guard in the forms the scene needs: `creature` is his body, `thing` is what the player uses,
 * and `person` is what the talk gets. `creature` and `thing` are added and removed together.
 */
interface Watchman {
  readonly town: TownStage;
  readonly creature: Creature;
  readonly thing: Thing;
  readonly person: StandingPerson;
}

/** Keyed by the town's map id. */
const SAVED = savedForm(
  'nightWatch',
  book(
    v.object({
      night: moment('worldDays'),
      letIn: v.optional(count(1000), 0),
      refused: flag(),
      open: flag(),
      fights: flag(),
      unmanned: flag(),
      barred: flag(),
    }),
    500,
  ),
);

/** Whether a guard fights the player. */
export const isHunted = ({ stage }: Pick<Fights, 'stage'>): boolean =>
  stage?.foes.some(({ owner, dead, ai }) => owner === 'watch' && !dead && !ai.ourSide) ?? false;

/**
 * Once a second `#update` locks or unlocks the gates and decides whether a guard belongs at the
 * nearest one. What happened in a night is kept per town in `#gates`; the guard in the scene is
 * kept in `#post` and `#watchman` and can be rebuilt from that record. Lockpicks on a watched gate
 * lead to `#tryGate`, which opens it or starts a talk in `#speak`. A guard who takes arms leaves
 * his post, and his death comes back through `#onFoeDied`.
 */
export class NightWatch {
  readonly #gates = new Map<number, GateNight>();
  /**
   * Still null while the figures load, although `#post` is already set.
   */
  #watchman: Watchman | null = null;
  /** The town whose gate has a guard, or one that is being loaded. */
  #post: { readonly town: TownStage; readonly life: Lifetime } | null = null;
  /**
   * Starts at zero, so the first tick makes a check at once.
   */
  #untilLook = 0;
  /**
   * Fires with the key of the door when a gate was opened at night, so that other players can pass as well.
   */
  readonly opened = new Emitter<[gate: string]>();
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { events, played, controller, departing, doors } = world;
    // `openLocks` answers null for lockpicks on a watched gate and leaves them to this answer. For
    // blows and spells it is the other way round.
    doors.tryLock.answer('nightWatch', (lock, work) =>
      lock.watched && work.by === 'picks' ? this.#tryGate() : null,
    );
    this.#undo = [
      played.on((seconds) => this.#update(seconds)),
      controller.left.on(() => this.#removeGuard()),
      departing.on(() => this.#removeGuard()),
      events.foeDied.on((foe) => this.#onFoeDied(foe)),
    ];
  }

  /**
   * Counts nights from the hour at which gates open, so midnight does not start a new one. If that
   * hour were 6, both 23:00 on day 20 and 5:00 on day 21 would give 20.
   */
  get #night(): number {
    return Math.floor((this.world.minutes() - GATES.opened * 60) / MINUTES_PER_DAY);
  }

  /**
   * Gives the town's record for the current night. One from another night is replaced, and only
   * its `letIn` count is handed on, so an open, barred or unmanned gate lasts until the night
   * number changes. Fetch the record again after any wait instead of holding on to it.
   */
  #gateOf({ plan }: TownStage): GateNight {
    const { mapId } = plan.location.mapTableData;
    let gate = this.#gates.get(mapId);
    if (gate?.night !== this.#night) {
      gate = newNight(this.#night, gate?.letIn);
      this.#gates.set(mapId, gate);
    }
    return gate;
  }

  // --- The gates

  #update(seconds: number): void {
    this.#untilLook -= seconds;
    if (this.#untilLook > 0) return;
    this.#untilLook = CHECK_INTERVAL_S;
    const { world } = this;
    const town = world.townHere();
    if (world.controller.mode !== 'exterior' || !town?.corner) return;
    // By day there is no record, so the gates are unlocked below and a guard who is still there is
    // removed.
    const gate = areGatesLocked(world.clock.hour) ? this.#gateOf(town) : null;
    const isLocked = gate !== null && !gate.open;
    for (const { entry } of this.#leaves()) {
      entry.watched = isLocked;
      entry.currentLockValue = isLocked ? LOCK : 0;
    }
    // The fight ends when no hostile guard is left, and `isManned` can then hold in this same
    // check. While `isPeopled` is false the flag stays as it is, because `isHunted` also returns
    // false when there is no stage.
    if (gate?.fights && this.fights.isPeopled && !isHunted(this.fights)) gate.fights = false;
    const isManned = isLocked && !gate.barred && !gate.unmanned && !gate.fights;
    const nearest = isManned && !this.#isWithin(town) ? this.#nearest() : null;
    // Infinity when nobody should stand here: by day, at an open, barred or unmanned gate, during
    // a fight, or with the player inside. One comparison with `REMOVE_DISTANCE` then covers all
    // these cases.
    const away = nearest ? this.#awayFrom(nearest) : Infinity;
    // A check either removes or adds. After a change of town the old guard goes first, and the new
    // one can come with the next check.
    if (this.#post && (away > REMOVE_DISTANCE || this.#post.town !== town)) this.#removeGuard();
    else if (!this.#post && nearest && away < ADD_DISTANCE) void this.#loadGuard(town, nearest);
  }

  /** Outdoors, only city gates are doors that swing open. */
  #leaves(): Iterable<StageDoor> {
    return this.world.controller.scene.stage.doors.values();
  }

  #awayFrom({ position }: StageDoor): number {
    const { pos } = this.world.body;
    return Math.hypot(position[0] - pos[0], position[2] - pos[2]);
  }

  #nearest(): StageDoor | null {
    let best: StageDoor | null = null;
    for (const leaf of this.#leaves()) if (!best || this.#awayFrom(leaf) < this.#awayFrom(best)) best = leaf;
    return best;
  }

  /** Scene position of the middle of the town. */
  #middle({ plan, corner }: TownStage): readonly [x: number, z: number] {
    // Block positions are corners, so half a block is added to reach the middle. With blocks 100
    // metres wide at x 0 and 200, the middle lies at 100 + 50 = 150 from the town's corner.
    const half = TOWN_BLOCK_METRES / 2;
    const [xs, zs] = [plan.blocks.map(({ x }) => x), plan.blocks.map(({ z }) => z)];
    return [
      corner![0] + (Math.min(...xs) + Math.max(...xs)) / 2 + half,
      corner![2] + (Math.min(...zs) + Math.max(...zs)) / 2 + half,
    ];
  }

  /** Whether the player is inside the walls. */
  #isWithin(town: TownStage): boolean {
    // Without any gate the player counts as inside, so no guard is placed.
    const nearest = this.#nearest();
    if (!nearest) return true;
    const { pos } = this.world.body;
    // Only the side of the nearest gate counts. For a gate at z 0 with the way out [0, -1], a
    // player at z -5 gives 5 and is outside, while z 5 gives -5 and is inside. Exactly in line
    // with the gate is outside.
    const [out, along] = this.#wayOut(town, nearest);
    const [dx, dz] = [pos[0] - nearest.position[0], pos[2] - nearest.position[2]];
    return dx * out + dz * along < 0;
  }

  /** Direction from the town out through a gate. */
  #wayOut(town: TownStage, { position }: StageDoor): readonly [x: number, z: number] {
    // The longer axis decides, so the result is a unit step along x or z. A gate 90 metres along x
    // and 20 along z from the middle gives [1, 0]; a tie goes to z.
    const [x, z] = this.#middle(town);
    const [dx, dz] = [position[0] - x, position[2] - z];
    return Math.abs(dx) > Math.abs(dz) ? [Math.sign(dx), 0] : [0, Math.sign(dz)];
  }

  /** The player uses a locked gate. Returns true if it opens. */
  #tryGate(): true | null {
    // From inside, the gate opens without `open` being set in the record, so the next check locks
    // it again for those who come from outside.
    const town = this.world.townHere();
    if (!town || this.#isWithin(town)) {
      this.#reportOpened();
      return true;
    }
    const gate = this.#gateOf(town);
    const { mapId } = town.plan.location.mapTableData;
    // Comes before the search for keys: after an alarm even the right keys do not help.
    if (gate.barred) hudText(t('watch.barred'));
    else if (this.world.player.items.some((item) => item.templateIndex === KEYS && item.message === mapId)) {
      // Keys fit one town only, as their `message` holds the map id that `#onFoeDied` wrote into
      // it. From now on `#update` leaves all gates of this town unlocked for the night.
      gate.open = true;
      hudText(t('watch.unlocked'));
      this.#reportOpened();
      return true;
    } else {
      hudText(t('watch.locked'));
      // The attempt itself fails either way. If the guard agrees, `#speak` opens the gate later by
      // itself.
      if (this.#watchman) void this.#speak(this.#watchman);
    }
    return null;
  }

  // --- The guard

  async #loadGuard(town: TownStage, leaf: StageDoor): Promise<void> {
    // `#post` is set before the wait, or each check in the meantime would start to load another
    // guard. The cleanup hangs on the same lifetime, so ending it takes the body away and clears
    // `#watchman`.
    const life = new Lifetime();
    this.#post = { town, life };
    const { art } = this.world.controller.scene.stage;
    await life.after(art.showArchives([figureArchive('guard')]), () => {
      const watchman = this.#addGuard(town, leaf);
      this.#watchman = watchman;
      life.onEnd(() => {
        this.#removeBody(watchman);
        this.#watchman = null;
      });
    });
  }

  /**
   * Places the guard beside the gate, close to the wall. A ray starts 12 metres out and to the
   * side and runs back towards the town. If it hits after 10 metres, the wall stands 2 metres out
   * and the guard 2.7; if it hits nothing within 12, he stands 0.7 metres out.
   */
  #addGuard(town: TownStage, leaf: StageDoor): Watchman {
    const { stage } = this.world.controller.scene;
    const archive = figureArchive('guard');
    const [ox, oz] = this.#wayOut(town, leaf);
    const wings = this.#wingsOf(leaf).map(({ position }) => position);
    const middle = (axis: 0 | 2) => wings.reduce((sum, at) => sum + at[axis], 0) / wings.length;
    // One of `ox` and `oz` is 0, so swapping them gives the sideways direction. With the way out
    // [0, -1], the guard stands 3.8 metres towards negative x.
    const beside = (out: number) =>
      [middle(0) + ox * out + oz * GUARD_OFFSET, middle(2) + oz * out + ox * GUARD_OFFSET] as const;
    const [farX, farZ] = beside(WALL_SEARCH_DISTANCE);
    const toWall = stage.collider.raycast(
      [farX, leaf.position[1] + 1, farZ],
      [-ox, 0, -oz],
      WALL_SEARCH_DISTANCE,
    );
    const [x, z] = beside(WALL_SEARCH_DISTANCE - Math.min(toWall, WALL_SEARCH_DISTANCE) + WALL_DISTANCE);
    const feet: MutableVec3 = [x, this.world.groundHeight(x, z), z];
    // Seeded by town and night, so a guard who was removed and comes back the same night keeps his
    // name.
    const random = seededRandom(town.plan.location.mapTableData.mapId + this.#night);
    const creature: Creature = {
      kind: 'guard',
      feet,
      yaw: Math.atan2(ox, oz),
      radius: 0.3,
      height: 1.8,
      figure: stage.art.renderer.createFigure(archive),
      entity: null,
      dead: false,
      // The flag must be set before he goes. Otherwise the next check would post a second guard
      // next to the one who fights.
      takesArms: () => {
        this.#gateOf(town).fights = true;
        this.#removeGuard();
      },
    };
    // The callbacks use `person` and `watchman`, which are declared further down, so the thing
    // joins the stage only at the end.
    const thing: Thing = {
      kind: 'person',
      position: [...feet],
      radius: 0.4,
      height: 1.8,
      solid: null,
      reach: USE_REACH,
      name: () => this.world.personName(person),
      use: () => void this.#speak(watchman),
    };
    const person: StandingPerson = {
      flat: { archive, record: 0, position: feet },
      factionId: 0,
      nameSeed: Math.floor(random() * 0x7fff),
      position: feet,
      yaw: creature.yaw,
      scene: this.world.controller.scene,
    };
    const watchman: Watchman = { town, creature, thing, person };
    stage.creatures.add(creature);
    stage.things.add(thing);
    return watchman;
  }

  async #speak(watchman: Watchman): Promise<void> {
    const { town, thing, person } = watchman;
    const { player, homes, clock, streamer, data } = this.world;
    const refusal = talkRefusal(player);
    if (refusal) {
      hudText(refusal);
      return;
    }
    // The order matters, as the index of the chosen button is looked up here: 0 asks, 1 bribes, 2
    // talks and 3 leaves. The last two find no plea and end the method.
    const pleas = ['ask', 'bribe'] as const;
    const gold = bribeFor(player);
    const title = t('watch.gateName');
    const buttons = [...pleas.map((plea) => t(`watch.${plea}`, { gold })), t('watch.talk'), t('lamp.leave')];
    const chosen = await messageBox(t('watch.greet', { name: thing.name() ?? '' }), { title, buttons });
    // In the shared world, he may have been relieved or killed meanwhile.
    if (this.#watchman !== watchman) return;
    if (chosen === pleas.length) this.world.talkTo(person);
    const plea: Plea | undefined = pleas[chosen];
    if (!plea) return;
    const region = data.maps.getRegionIndex(streamer.current.x, streamer.current.y) ?? -1;
    const asker = {
      player,
      wanted: isWanted(player, region, clock.ownMinutes),
      reputation: standingIn(player, region).reputation,
      atHome: town.sites.some((site) => homes.owns(site)),
    };
    // Fetched after the dialogue, since a new night may have begun while it was open.
    const gate = this.#gateOf(town);
    const answer = answerAtGate(gate, plea, asker, town.plan.location.mapTableData.mapId, Math.random());
    // Takes the sum shown on the button, which was worked out before the dialogue opened.
    if (answer === 'bribed') player.gold -= gold;
    const leaf = gate.open && this.#nearest();
    if (leaf) {
      this.#open(leaf);
      this.#reportOpened();
    }
    await messageBox(t(`watch.${answer}`, { gold }), { title });
  }

  /**
   * Unlocks both wings at once instead of waiting for the next check. A wing is toggled only from
   * its `start` state, so one that has already swung is not sent back.
   */
  #open(leaf: StageDoor): void {
    for (const { entry, toggle } of this.#wingsOf(leaf)) {
      entry.currentLockValue = 0;
      entry.watched = false;
      if (entry.state === 'start') toggle();
    }
  }

  /**
   * The key of one wing is enough, because `applyOpened` finds the other through `#wingsOf`.
   */
  #reportOpened(): void {
    const leaf = this.#nearest();
    if (leaf) this.opened.emit(leaf.entry.key);
  }

  /** Reports an open gate again, for a player who has just joined. */
  resendOpened(): void {
    const town = this.world.townHere();
    if (town && areGatesLocked(this.world.clock.hour) && this.#gateOf(town).open) this.#reportOpened();
  }

  /** Opens a gate that another player has opened. */
  applyOpened(key: string): void {
    const town = this.world.townHere();
    const leaf = [...this.#leaves()].find(({ entry }) => entry.key === key);
    if (!town || !leaf) return;
    // Without this the next check would lock the gate again. Nothing is emitted here, so the
    // report does not go back to the player it came from.
    this.#gateOf(town).open = true;
    this.#open(leaf);
  }

  /** Both wings of a gate. */
  #wingsOf({ position: [x, , z] }: StageDoor): readonly StageDoor[] {
    // The given wing is at distance 0 and so part of the result, which keeps the average in
    // `#addGuard` from dividing by zero.
    return [...this.#leaves()].filter(
      ({ position }) => Math.hypot(position[0] - x, position[2] - z) < GATE_WIDTH,
    );
  }

  /** The guard was killed: his keys are in his loot, unless somebody saw it; then there is an alarm. */
  #onFoeDied({ owner, feet, pile }: Foe): void {
    const town = this.world.townHere();
    if (owner !== 'watch' || !town) return;
    const gate = this.#gateOf(town);
    // Clearing `fights` below makes the first death count alone: guards who die later, such as
    // those of the alarm, leave no keys.
    if (!gate.fights) return;
    gate.fights = false;
    gate.unmanned = true;
    // A seen killing ends before the keys are handed out, and the gate stays barred for the rest
    // of the night.
    if (isDeathSeen(this.world, feet, this.fights.stage?.foes)) {
      gate.barred = true;
      hudText(t('watch.alarm'));
      void this.fights.hunt(ALARM_GUARDS);
      return;
    }
    const { location } = town.plan;
    const name = t('watch.keysName', { town: nameOfPlace(location) });
    pile?.items.push({ ...makeItem(KEYS), name, message: location.mapTableData.mapId });
    hudText(t('watch.keysHang'));
  }

  #removeBody({ creature, thing }: Watchman): void {
    // Takes the stage of the current scene, so the guard has to be removed before another scene
    // replaces his.
    const { stage } = this.world.controller.scene;
    stage.things.remove(thing);
    stage.creatures.remove(creature);
    creature.figure?.release();
    creature.figure = null;
  }

  #removeGuard(): void {
    this.#post?.life.end();
    this.#post = null;
  }

  // --- Saves

  readonly section = section(SAVED, {
    // Only the records are saved, not the guard; the first check after loading posts him again.
    // Object keys are strings, so the map ids pass through `numbered` on their way back.
    write: () => Object.fromEntries(this.#gates),
    load: (gates) => refill(this.#gates, numbered(gates)),
  });

  end(): void {
    for (const undo of this.#undo) undo();
    this.#removeGuard();
  }
}
