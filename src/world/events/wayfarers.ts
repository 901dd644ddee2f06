/** People on the roads. The player can greet them, talk, travel along, guard them for pay, or be robbed. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { flatDistance } from '../../core/maths/points';
import { clamp } from '../../core/maths/scalar';
import { pick } from '../../core/random';
import { savedForm, section } from '../../core/saveSection';
import { book, moment, text, type Value } from '../../core/schema';
import { type MutableVec3, type Vec3, WORLD_HEIGHT } from '../../core/units';
import {
  arrivalOf,
  delayed,
  isInYard,
  isResting,
  LOST_AFTER_MINUTES,
  lastTimeTogether,
  placeOf,
  remainsOn,
  type Trip,
  tripsOn,
  WAYFARER_SPEED,
  waitsForGuard,
  walkingTime,
} from '../../life/roads/wayfarers';
import { WALK_SPEED } from '../../player/bodySizes';
import { pay } from '../../rules/shops/services';
import { journeyTimeText } from '../../rules/travel/journey';
import { type RoadLand, RoadParty } from '../../scenes/foes/roadParty';
import type { StandingPerson } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { PlayerLife } from '../character/playerLife';
import { type Fights, isAmongHouses } from '../fights/fights';
import { canBeMet } from '../inReach';
import { beforeTown } from '../landings';
import { mayInterrupt } from '../mayInterrupt';
import { roadHeight } from '../openGround';
import type { Duty } from '../subjects/hud';
import type { Guarded } from '../subjects/journeys';
import { isVisible } from '../towns/onlookers';
import { followKeyName } from '../travel/journeySettings';
import { hoursRefusal, outOfTheSun, passJourney } from '../travel/journeyTime';
import type { WorldRuntime } from '../worldRuntime';
import type { HideoutCamps } from './hideoutCamps';
import { askForPeople, askWhoPays } from './hirers';
import { MerchantCart } from './merchantCart';
import { CAMP_FIRE, type OpenFires } from './openFires';
import { RoadRemains } from './roadRemains';
import { RoadsAround } from './roadsAround';

/** Real seconds between updates of the parties near the player. */
const CHECK_INTERVAL_S = 0.8;
/**
 * Distances from the player in metres up to which a party is added to the scene, and beyond which it is
 * removed.
 */
const ADD_DISTANCE = 140;
const REMOVE_DISTANCE = 170;
/** Distances in metres at which travellers greet, and at which robbers stop the player. */
const GREETING_DISTANCE = 9;
const ROBBERY_DISTANCE = 13;
/** Metres at which the player recognises robbers and can still avoid them. */
const WARNING_DISTANCE = 60;
/** Fraction of the player's gold that robbers demand, and the least gold that they rob. */
const TOLL_FRACTION = 0.35;
const MIN_GOLD = 10;
/** Least level of the player to be robbed. */
const MIN_LEVEL = 2;
/** Days for which a party that the player has dealt with does not appear. Longer than any trip takes. */
const ABSENT_DAYS = 5;
/** Game minutes that only pass between two time steps if the player rests. */
const REST_MINUTES = 10;

/** Metres at which a guard walks behind the last of the party, and by how much each metre changes the guard's pace. */
const GUARD_DISTANCE = 12;
const SHARE_PER_METRE = 0.1;
/** Share of the player's speed at which a guard keeps that distance. */
const GUARD_SHARE = WAYFARER_SPEED / WALK_SPEED;

/** Chance that travellers only say a few words. */
const SMALL_TALK_CHANCE = 0.3;
const MEETS_AGAIN = {
  again: ['lw.voice.again.dr1', 'lw.voice.again.dr2', 'lw.voice.again.dr3'],
  friend: ['lw.voice.friend.dr1', 'lw.voice.friend.dr2'],
  grudge: ['lw.voice.grudge.dr1', 'lw.voice.grudge.dr2'],
} as const;
const oneOfThree = (occasion: 'pass' | 'wary') =>
  t(`lw.voice.${occasion}.${1 + Math.floor(Math.random() * 3)}`);

/**
 * The player guards a party for pay. `since` and `until` are the minutes of the trip on which they were with
 * it.
 */
interface Escort {
  trip: Trip;
  readonly since: number;
  until: number;
}

/** An escort from a save, until its party is found on the roads around. */
const SAVED_ESCORT = v.object({
  trip: text(80),
  to: text(80),
  since: moment('worldMinutes'),
  until: moment('worldMinutes'),
  /** As in `Trip`. Older saves lack it. */
  setsOut: v.exactOptional(v.number()),
});
type SavedEscort = Value<typeof SAVED_ESCORT>;

/**
 * Keyed by party: the minute at which the player was done with it. The key `escort` has the current escort.
 */
const SAVED = savedForm('wayfarers', book(v.union([moment('worldMinutes'), SAVED_ESCORT]), 1000));

export class Wayfarers {
  readonly #roads: RoadsAround;
  readonly #parties = new Map<string, RoadParty>();
  readonly #carts = new Map<string, MerchantCart>();
  /** For each party at rest, the function that puts out its fire. */
  readonly #fires = new Map<string, () => void>();
  /**
   * Wagons and fires of parties that were attacked: the function that removes them, and where the player was. They stay
   * until the player has gone away.
   */
  readonly #leftBehind = new Map<() => void, () => Vec3>();
  readonly #loading = new Set<string>();
  readonly #greeted = new Set<string>();
  readonly #warned = new Set<string>();
  /** What travellers on a road think of the player, keyed by road. */
  readonly #drifters = new Map<string, 'again' | 'friend' | 'grudge'>();
  /** World minute at which the player was done with a party. */
  readonly #done = new Map<string, number>();
  readonly #corner: MutableVec3 = [0, 0, 0];
  readonly #remains: RoadRemains;
  #escort: Escort | null = null;
  #savedEscort: SavedEscort | null = null;
  #left = 0;
  /** World minute of the last time step. */
  #minutes = Infinity;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
    private readonly camps: HideoutCamps,
    private readonly fires: OpenFires,
  ) {
    this.#roads = new RoadsAround(world.data);
    this.#remains = new RoadRemains(world, fights, (remains) => this.#markDone(remains));
    const { hud, controller, talk, events, journeys } = world;
    talk.greeting.answer('wayfarers', (person) => this.#greeting(person));
    talk.topics.answer('wayfarers', (person) => this.#topics(person));
    hud.duty.answer('wayfarers', () => this.#duty());
    journeys.guarded.answer('wayfarers', () => this.#guarded());
    hud.promised.answer('wayfarers', () => {
      const duty = this.#duty();
      return duty && [duty];
    });
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      controller.left.on(() => this.#removeAll()),
      world.departing.on(() => this.#removeAll()),
      events.foeStruck.on((foe) => {
        for (const party of this.#parties.values()) if (party.includes(foe)) this.#onStruck(party);
      }),
    ];
  }

  readonly section = section(SAVED, {
    write: () => {
      this.#remains.reportTaken();
      const escort = this.#escortToSave;
      return { ...Object.fromEntries(this.#done), ...(escort && { escort }) };
    },
    load: (saved) => {
      this.#remains.remove();
      this.#done.clear();
      this.#escort = null;
      this.#savedEscort = null;
      for (const [key, entry] of Object.entries(saved)) {
        if (typeof entry === 'number') this.#done.set(key, entry);
        else this.#savedEscort = entry;
      }
    },
  });

  // --- Parties near the player

  #update(seconds: number): void {
    const { world } = this;
    const minutes = world.clock.worldMinutes;
    const resting = isResting(minutes);
    // They have not moved while the player slept beside them.
    if (minutes - this.#minutes > REST_MINUTES)
      for (const party of this.#parties.values()) party.trip = delayed(party.trip, this.#minutes, minutes);
    this.#minutes = minutes;
    for (const party of this.#parties.values())
      party.update(seconds, world.body.pos, resting || isInYard(party.trip, minutes));
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    this.#updateEscort(minutes);
    for (const [key, party] of this.#parties) this.#updateFire(key, party, party.rests);
    for (const [key, party] of this.#parties) {
      if (party.isWipedOut) this.#onWipedOut(party);
      if (!party.stage.life.over && party.head && party.distanceTo(world.body.pos) < REMOVE_DISTANCE)
        this.#encounter(party);
      else this.#removeParty(key, party);
    }
    for (const [remove, from] of this.#leftBehind)
      if (flatDistance(from(), world.body.pos) > REMOVE_DISTANCE) this.#clear(remove);
    if (world.controller.mode !== 'exterior' || !this.fights.stage) return;
    const roads = this.#roads.near(world.streamer.current);
    const left = roads.flatMap((road) => remainsOn(road, minutes) ?? []);
    this.#remains.update(
      left.filter(({ key }) => !this.#done.has(key)),
      this.#landCorner(),
    );
    // The party that the player guards may be late.
    const guarded = this.#escort?.trip;
    const trips = roads.flatMap((road) => tripsOn(road, minutes)).filter(({ key }) => key !== guarded?.key);
    for (const trip of guarded ? [guarded, ...trips] : trips)
      if (this.#isInSight(trip, minutes)) void this.#addParty(trip);
  }

  /** Scene position of the world's south-western corner. */
  #landCorner(): Vec3 {
    return this.world.streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#corner);
  }

  #isInSight(trip: Trip, minutes: number): boolean {
    if (this.#parties.has(trip.key) || this.#loading.has(trip.key) || this.#done.has(trip.key)) return false;
    const { world } = this;
    const place = placeOf(trip, minutes);
    const corner = this.#landCorner();
    const [x, z] = [corner[0] + place.x, corner[2] + place.z];
    const { pos } = world.body;
    if (Math.hypot(x - pos[0], z - pos[2]) > ADD_DISTANCE || !world.streamer.isReadyAt(x, z)) return false;
    if (isAmongHouses(world, x, z)) return false;
    const staysIn = trip.row.key === 'robbers' && this.camps.robbersStayIn;
    if (staysIn) this.#markDone(trip);
    return !staysIn;
  }

  async #addParty(trip: Trip): Promise<void> {
    const { world } = this;
    const { stage } = this.fights;
    if (!stage) return;
    this.#loading.add(trip.key);
    const land: RoadLand = {
      scene: world.controller.scene,
      climate: world.climateHere(),
      level: world.player.level,
      corner: () => this.#landCorner(),
      groundHeight: (x, z) => roadHeight(world, x, z),
      nameOf: (person) => world.personName(person),
      talkTo: (person) => this.#speak(person),
    };
    try {
      const party = await RoadParty.meet(trip, stage, land, () => world.clock.worldMinutes);
      if (!party) return;
      this.#parties.set(trip.key, party);
      if (trip.row.key !== 'merchants') return;
      const cart = await MerchantCart.load(world, party, land.groundHeight);
      if (cart && this.#parties.get(trip.key) === party) this.#carts.set(trip.key, cart);
      else cart?.release();
    } finally {
      this.#loading.delete(trip.key);
    }
  }

  #updateFire(key: string, party: RoadParty, resting: boolean): void {
    const putOut = this.#fires.get(key);
    if (resting && !putOut) this.#fires.set(key, this.fires.light(CAMP_FIRE, [party.fireplace()]));
    if (resting || !putOut) return;
    putOut();
    this.#fires.delete(key);
  }

  #removeParty(key: string, party: RoadParty): void {
    const { origin, body } = this.world;
    const [cart, putOut] = [this.#carts.get(key), this.#fires.get(key)];
    const remove = () => {
      cart?.release();
      putOut?.();
    };
    // Without people, it was wiped out or has turned on the player.
    if (party.head) remove();
    else this.#leftBehind.set(remove, origin.follow(body.pos));
    party.leave();
    for (const known of [this.#parties, this.#carts, this.#fires, this.#greeted]) known.delete(key);
  }

  #clear(remove: () => void): void {
    remove();
    this.#leftBehind.delete(remove);
  }

  #removeAll(): void {
    this.#remains.remove();
    for (const [key, party] of this.#parties) this.#removeParty(key, party);
    for (const remove of this.#leftBehind.keys()) this.#clear(remove);
  }

  #markDone({ key }: Pick<Trip, 'key'>): void {
    const minutes = this.world.clock.worldMinutes;
    this.#done.set(key, minutes);
    for (const [old, at] of this.#done) {
      if (minutes - at > ABSENT_DAYS * MINUTES_PER_DAY) this.#done.delete(old);
    }
  }

  // --- Encounters

  #encounter(party: RoadParty): void {
    const { trip } = party;
    const { pos } = this.world.body;
    const away = party.distanceTo(pos);
    const isAbove = Math.abs((party.head?.feet[1] ?? 0) - pos[1]) > GREETING_DISTANCE;
    if (this.#greeted.has(trip.key) || party.fights || isAbove || !canBeMet(this.world)) return;
    const robs = trip.row.key === 'robbers';
    if (robs && away < WARNING_DISTANCE && !this.#warned.has(trip.key)) {
      this.#warned.add(trip.key);
      const name = this.camps.bandOfRobbers(trip);
      if (name !== null) hudText(t('lw.raid.seen', { name }));
    }
    if (away > (robs ? ROBBERY_DISTANCE : GREETING_DISTANCE)) return;
    // They do not speak to a player whom they do not see.
    if (!isVisible(this.world.player)) return;
    if (robs && !mayInterrupt(this.world)) return;
    this.#greeted.add(trip.key);
    if (robs) void this.#rob(party);
    else this.#greet(party);
  }

  /**
   * A greeting in passing. It depends on a drawn weapon, and on earlier meetings with travellers of this
   * road.
   */
  #greet({ trip }: RoadParty): void {
    const { row, road } = trip;
    if (isInYard(trip, this.world.clock.worldMinutes)) {
      hudText(t('road.hail.yard', { from: road.from }));
      return;
    }
    const isDrifter = row.key === 'travellers';
    const who = t(isDrifter ? 'lw.raider.drifter' : `road.who.${row.key}`);
    const says = (line: string) => hudText(t('lw.voice.said', { who, line }));
    if (this.fights.weapon.arm.drawn) {
      says(oneOfThree('wary'));
      return;
    }
    const known = isDrifter ? this.#drifters.get(road.key) : undefined;
    if (isDrifter) this.#drifters.set(road.key, known ?? 'again');
    if (known) says(t(pick(Math.random, MEETS_AGAIN[known])));
    else if (Math.random() < SMALL_TALK_CHANCE) says(oneOfThree('pass'));
    else hudText(t(`road.hail.${row.key}`, { from: road.from, to: road.to }));
  }

  /** Robbers stop the player and demand gold. */
  async #rob(party: RoadParty): Promise<void> {
    const { player } = this.world;
    if (player.gold < MIN_GOLD || player.level < MIN_LEVEL) {
      hudText(t('road.tooPoor'));
      return;
    }
    const gold = Math.ceil(player.gold * TOLL_FRACTION);
    const buttons = [t('road.pay', { gold }), t('road.refuse')];
    const title = this.camps.bandOfRobbers(party.trip) ?? t('road.robbers');
    const answer = await messageBox(t('road.halt', { gold }), { title, buttons });
    if (answer < 0) {
      // The player has died or was taken elsewhere. If they meet again, the robbers ask again.
      this.#greeted.delete(party.trip.key);
      return;
    }
    // In the shared world, others may have killed them meanwhile.
    if (!party.head) return;
    this.#markDone(party.trip);
    if (answer === 0 && pay(player, gold)) hudText(t('road.robbed'));
    else party.turnOnPlayer();
  }

  /** The player has struck a member of the party. */
  #onStruck(party: RoadParty): void {
    if (party.trip.row.key !== 'robbers') {
      this.world.events.crime.emit('Assault');
      this.#drifters.set(party.trip.road.key, 'grudge');
    }
    if (this.#escort?.trip.key === party.trip.key) this.#escort = null;
    this.#markDone(party.trip);
    party.turnOnPlayer();
  }

  /** Without this, the party would appear again at once, beside its own bodies. */
  #onWipedOut({ trip }: RoadParty): void {
    this.#markDone(trip);
    if (this.#escort?.trip.key !== trip.key) return;
    this.#escort = null;
    hudText(t('road.killed'));
  }

  #partyOf(person: StandingPerson): RoadParty | null {
    for (const party of this.#parties.values()) if (party.has(person)) return party;
    return null;
  }

  #speak(person: StandingPerson): void {
    const party = this.#partyOf(person);
    if (party?.fights) hudText(t('road.busy'));
    else if (party?.trip.row.key === 'robbers') hudText(t('road.moveOn'));
    else this.world.talkTo(person);
  }

  #greeting(person: StandingPerson): string | null {
    const party = this.#partyOf(person);
    if (!party) return null;
    const { row, road } = party.trip;
    const sells = isInYard(party.trip, this.world.clock.worldMinutes);
    return t(sells ? 'road.greet.yard' : `road.greet.${row.key}`, { from: road.from, to: road.to });
  }

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const party = this.#partyOf(person);
    if (!party) return askForPeople(this.world, this.#roads, person);
    const { trip, hasArrived } = party;
    const minutes = this.world.clock.worldMinutes;
    const { to, there } = trip.road;
    const town = this.world.location()?.mapPixel;
    // Those who rest before the gates of their goal have no way left that the player could share.
    if (hasArrived || isInYard(trip, minutes) || (town?.x === there.x && town.y === there.y)) return [];
    const time = this.#minutesLeft(trip);
    const { wage } = trip.row;
    const guards = this.#escort?.trip.key === trip.key;
    return [
      {
        label: t('road.join', { to }),
        note: journeyTimeText(guards ? 'road.unpaid' : 'road.days', time),
        ends: true,
        answer: () => {
          void this.#travelWith(trip);
          return null;
        },
      },
      ...askWhoPays(this.world, trip, person),
      ...(wage > 0 && !this.#escortToSave
        ? [
            {
              label: t('road.guard'),
              answer: () => {
                this.#escort = { trip, since: minutes, until: minutes };
                return t('road.guardAnswer', { to, gold: wage });
              },
            },
          ]
        : []),
    ];
  }

  // --- Travelling and guarding

  /** Minutes until the player arrives with a party. It walks by day, and vampires enter the town after dark. */
  #minutesLeft(trip: Trip): number {
    const minutes = Math.max(0, arrivalOf(trip) - this.world.clock.worldMinutes);
    return outOfTheSun(this.world, { minutes, days: 1 }).minutes;
  }

  /** Travels with a party to its town, as fast as it walks. */
  async #travelWith(trip: Trip): Promise<void> {
    const { world } = this;
    const refusal = hoursRefusal(world);
    if (refusal !== null) {
      hudText(refusal);
      return;
    }
    const minutes = this.#minutesLeft(trip);
    // Guards are paid for the road that they walk.
    if (this.#escort?.trip.key === trip.key) this.#escort = null;
    this.#drifters.set(trip.road.key, 'friend');
    passJourney(world, this.life, minutes, { rests: true, atInns: false });
    await world.moveTo(beforeTown(world.data, trip.road.there));
    hudText(t('road.arrived', { to: trip.road.to }));
  }

  /** Guards walk behind the wagon. */
  #guarded(): Guarded | null {
    if (!this.#escort) return null;
    const { trip } = this.#escort;
    const { to: name, there: pixel } = trip.road;
    const party = this.#parties.get(trip.key);
    const share = this.#shareBehind(trip);
    // They also stop at their goal, to trade.
    const camps = party?.rests === true && isResting(this.world.clock.worldMinutes);
    return {
      name,
      pixel,
      speed: WAYFARER_SPEED,
      share,
      fights: party?.fights ?? false,
      // A guard who has fallen behind catches up first.
      rests: camps && share < GUARD_SHARE,
    };
  }

  #shareBehind(trip: Trip): number {
    const party = this.#parties.get(trip.key);
    if (!party?.last) return 1;
    const { feet } = party.last;
    const { heading } = party;
    const { pos } = this.world.body;
    const behind = (feet[0] - pos[0]) * Math.sin(heading) + (feet[2] - pos[2]) * Math.cos(heading);
    return clamp(GUARD_SHARE + (behind - GUARD_DISTANCE) * SHARE_PER_METRE, 0, 1);
  }

  get #escortToSave(): SavedEscort | null {
    if (!this.#escort) return this.#savedEscort;
    const { trip, since, until } = this.#escort;
    return { trip: trip.key, to: trip.road.to, since, until, setsOut: trip.setsOut };
  }

  /** Quest hint while the player guards a party. */
  #duty(): Duty | null {
    const promised = this.#escortToSave;
    if (!promised) return null;
    const [to, key] = [promised.to, followKeyName()];
    const task = t(key ? 'road.card.task' : 'road.card.stay', { to, key });
    return { name: t('road.card'), task, timeLeft: null, to: null };
  }

  /** Continues an escort from a save once its party is found. Gives it up after LOST_AFTER_MINUTES. */
  #resumeEscort({ trip: key, to, since, until, setsOut }: SavedEscort, minutes: number): void {
    const trips = this.#roads.near(this.world.streamer.current).flatMap((road) => tripsOn(road, since));
    const trip = trips.find((one) => one.key === key);
    if (!trip && minutes - until <= LOST_AFTER_MINUTES) return;
    this.#savedEscort = null;
    if (trip) this.#escort = { trip: { ...trip, setsOut: setsOut ?? trip.setsOut }, since, until };
    else hudText(t('road.lost', { to }));
  }

  /** Checks that the player stays with the party they guard, and pays them on arrival. */
  #updateEscort(minutes: number): void {
    if (this.#savedEscort) this.#resumeEscort(this.#savedEscort, minutes);
    const escort = this.#escort;
    if (!escort) return;
    const party = this.#parties.get(escort.trip.key);
    if (party && (party.hasArrived || waitsForGuard(escort.until, minutes))) {
      escort.trip = party.trip;
      // A fast walk does not hurry the clock of a shared world, so there they arrive before their time.
      escort.until = party.hasArrived ? Math.max(minutes, arrivalOf(party.trip)) : minutes;
    } else {
      const corner = this.#landCorner();
      const [x, , z] = this.world.controller.outsidePosition;
      const here = { x: x - corner[0], z: z - corner[2] };
      escort.until = lastTimeTogether(escort.trip, here, escort.until, minutes);
    }
    const isThere = escort.until >= arrivalOf(escort.trip);
    if (!isThere && minutes - escort.until <= LOST_AFTER_MINUTES) return;
    this.#escort = null;
    if (isThere) this.#payFor(escort);
    else hudText(t('road.lost', { to: escort.trip.road.to }));
  }

  #payFor({ trip, since, until }: Escort): void {
    const gold = Math.round(((walkingTime(until) - walkingTime(since)) / 60) * trip.row.wage);
    if (gold <= 0) return;
    this.world.player.gold += gold;
    hudText(t('road.paid', { gold }));
  }

  end(): void {
    this.#removeAll();
    this.#remains.end();
    for (const undo of this.#undo) undo();
  }
}
