/** People on the roads: one meets them, hears where they come from, travels with them, or is robbed by them. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { isRecord, type SaveSection } from '../../core/saveSection';
import { type MutableVec3, type Vec3, WORLD_HEIGHT } from '../../core/units';
import {
  arrivalOf,
  isResting,
  keptUpUntil,
  LOST_AFTER,
  placeOf,
  type Trip,
  tripsOn,
  walkingTime,
} from '../../life/roads/wayfarers';
import { pay } from '../../rules/shops/services';
import { type RoadLand, RoadParty } from '../../scenes/foes/roadParty';
import type { StandingPerson } from '../../scenes/people/standingPeople';
import { t } from '../../text/textManager';
import { hudText, messageBox } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import type { PlayerLife } from '../character/playerLife';
import { type Fights, isAmongHouses } from '../fights/fights';
import { passJourney } from '../travel/journeyTime';
import type { WorldRuntime } from '../worldRuntime';
import type { HideoutCamps } from './hideoutCamps';
import { CAMP_FIRE, type OpenFires } from './openFires';
import { RoadsAround } from './roadsAround';

/** Real seconds between two looks along the roads. */
const EVERY = 0.8;
/** Metres within which a party has bodies, and beyond which it has none. */
const SEEN = 140;
const GONE = 170;
/** Metres at which they lift a hand, and at which robbers step into the way. */
const GREETS = 9;
const HALTS = 13;
/** Robbers want a part of what one has, and laugh at less than this. */
const TOLL = 0.35;
const WORTH_IT = 10;
/** Beginners have nothing that suits a robber, and could not say no. */
const WORTH_IT_LEVEL = 2;
/** Days for which a party that the player has dealt with stays away; longer than any way takes. */
const FORGOTTEN_DAYS = 5;

/** The player keeps watch over a party, for so much of its way. */
interface Escort {
  readonly trip: Trip;
  readonly since: number;
  until: number;
}

export class Wayfarers {
  readonly #roads: RoadsAround;
  readonly #parties = new Map<string, RoadParty>();
  /** How to put out the fires beside which they spend the night. */
  readonly #fires = new Map<string, () => void>();
  readonly #coming = new Set<string>();
  readonly #greeted = new Set<string>();
  /** Game minute at which the player was through with a party. */
  readonly #over = new Map<string, number>();
  readonly #corner: MutableVec3 = [0, 0, 0];
  #escort: Escort | null = null;
  #left = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
    private readonly camps: HideoutCamps,
    private readonly fires: OpenFires,
  ) {
    this.#roads = new RoadsAround(world.data);
    const { hooks, controller } = world;
    const { greeting } = hooks;
    hooks.greeting = (person) => this.#greeting(person) ?? greeting(person);
    hooks.talkTopics.push((person) => this.#topics(person));
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      controller.left.on(() => this.#leaveAll()),
      world.departing.on(() => this.#leaveAll()),
      hooks.foeStruck.on((foe) => {
        for (const party of this.#parties.values()) if (party.includes(foe)) this.#wrong(party);
      }),
    ];
  }

  get section(): SaveSection {
    return {
      key: 'wayfarers',
      timeStamps: ['*'],
      write: () => Object.fromEntries(this.#over),
      load: (raw) => {
        this.#over.clear();
        this.#escort = null;
        if (!isRecord(raw)) return;
        for (const [key, minute] of Object.entries(raw)) {
          if (typeof minute === 'number') this.#over.set(key, minute);
        }
      },
    };
  }

  // --- Who is near

  #update(seconds: number): void {
    const { world } = this;
    const { minutes } = world.clock;
    const resting = isResting(minutes);
    for (const party of this.#parties.values()) party.update(seconds, world.body.pos, resting);
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = EVERY;
    this.#follow(minutes);
    for (const [key, party] of this.#parties) this.#keepFire(key, party, party.rests);
    for (const [key, party] of this.#parties) {
      if (!party.stage.closed && party.head && party.distanceTo(world.body.pos) < GONE) this.#meet(party);
      else this.#leave(key, party);
    }
    if (world.controller.mode !== 'exterior' || !this.fights.stage) return;
    for (const road of this.#roads.near(world.streamer.current)) {
      for (const trip of tripsOn(road, minutes)) if (this.#isInSight(trip, minutes)) void this.#bring(trip);
    }
  }

  /** Scene position of the land's south-western corner. */
  #landCorner(): Vec3 {
    return this.world.streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#corner);
  }

  #isInSight(trip: Trip, minutes: number): boolean {
    if (this.#parties.has(trip.key) || this.#coming.has(trip.key) || this.#over.has(trip.key)) return false;
    const { world } = this;
    const place = placeOf(trip, minutes);
    const corner = this.#landCorner();
    const [x, z] = [corner[0] + place.x, corner[2] + place.z];
    const { pos } = world.body;
    if (Math.hypot(x - pos[0], z - pos[2]) > SEEN || !world.streamer.standsAt(x, z)) return false;
    return !isAmongHouses(world, x, z);
  }

  async #bring(trip: Trip): Promise<void> {
    const { world } = this;
    const { stage } = this.fights;
    if (!stage) return;
    this.#coming.add(trip.key);
    const land: RoadLand = {
      scene: world.controller.scene,
      climate: world.climateHere(),
      level: world.player.level,
      corner: () => this.#landCorner(),
      groundHeight: (x, z) => world.controller.scene.stage.collider.groundHeight(x, z),
      nameOf: (person) => world.hooks.personName(person),
      talkTo: (person) => this.#speak(person),
    };
    try {
      const party = await RoadParty.meet(trip, stage, land, () => world.clock.minutes);
      if (party) this.#parties.set(trip.key, party);
    } finally {
      this.#coming.delete(trip.key);
    }
  }

  #keepFire(key: string, party: RoadParty, resting: boolean): void {
    const putOut = this.#fires.get(key);
    if (resting && !putOut) this.#fires.set(key, this.fires.light(CAMP_FIRE, [party.fireplace()]));
    if (resting || !putOut) return;
    putOut();
    this.#fires.delete(key);
  }

  #leave(key: string, party: RoadParty): void {
    this.#keepFire(key, party, false);
    party.leave();
    this.#parties.delete(key);
    this.#greeted.delete(key);
  }

  #leaveAll(): void {
    for (const [key, party] of this.#parties) this.#leave(key, party);
  }

  #isOver({ key }: Trip): void {
    const { minutes } = this.world.clock;
    this.#over.set(key, minutes);
    for (const [old, at] of this.#over) {
      if (minutes - at > FORGOTTEN_DAYS * MINUTES_PER_DAY) this.#over.delete(old);
    }
  }

  // --- Meeting them

  #meet(party: RoadParty): void {
    const { trip } = party;
    const away = party.distanceTo(this.world.body.pos);
    if (this.#greeted.has(trip.key) || party.fights) return;
    const robs = trip.row.key === 'robbers';
    if (away > (robs ? HALTS : GREETS)) return;
    this.#greeted.add(trip.key);
    if (robs) void this.#halt(party);
    else hudText(t(`road.hail.${trip.row.key}`, { from: trip.road.from, to: trip.road.to }));
  }

  /** "Your purse or your life!" */
  async #halt(party: RoadParty): Promise<void> {
    const { player } = this.world;
    if (player.gold < WORTH_IT || player.level < WORTH_IT_LEVEL) {
      hudText(t('road.tooPoor'));
      return;
    }
    const gold = Math.ceil(player.gold * TOLL);
    const buttons = [t('road.pay', { gold }), t('road.refuse')];
    const title = this.camps.bandOfRobbers(party.trip.key) ?? t('road.robbers');
    const answer = await messageBox(t('road.halt', { gold }), { title, buttons });
    this.#isOver(party.trip);
    if (answer === 0 && pay(player, gold)) hudText(t('road.robbed'));
    else party.turnOnPlayer();
  }

  /** The player has struck one of them. */
  #wrong(party: RoadParty): void {
    if (party.trip.row.key !== 'robbers') this.world.hooks.crime('Assault');
    if (this.#escort?.trip.key === party.trip.key) this.#escort = null;
    this.#isOver(party.trip);
    party.turnOnPlayer();
  }

  #partyOf(person: StandingPerson): RoadParty | null {
    for (const party of this.#parties.values()) if (party.has(person)) return party;
    return null;
  }

  #speak(person: StandingPerson): void {
    const party = this.#partyOf(person);
    if (party?.fights) hudText(t('road.busy'));
    else if (party?.trip.row.key === 'robbers') hudText(t('road.moveOn'));
    else this.world.hooks.talkTo(person);
  }

  #greeting(person: StandingPerson): string | null {
    const party = this.#partyOf(person);
    if (!party) return null;
    const { row, road } = party.trip;
    return t(`road.greet.${row.key}`, { from: road.from, to: road.to });
  }

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const trip = this.#partyOf(person)?.trip;
    if (!trip) return [];
    const { minutes } = this.world.clock;
    const hours = Math.max(1, Math.round((arrivalOf(trip) - minutes) / 60));
    const { to } = trip.road;
    const { wage } = trip.row;
    const guards = this.#escort?.trip.key === trip.key;
    return [
      {
        label: t('road.join', { to }),
        note: t('road.hours', { hours }),
        ends: true,
        answer: () => {
          void this.#travelWith(trip);
          return null;
        },
      },
      ...(wage > 0 && !guards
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

  // --- Going with them

  /** The hours go by at their side, and one stands before the town that they were bound for. */
  async #travelWith(trip: Trip): Promise<void> {
    const { world, fights } = this;
    if (fights.enemiesNearby) {
      hudText(t('travel.enemies'));
      return;
    }
    const { minutes } = world.clock;
    const arrival = Math.max(minutes, arrivalOf(trip));
    const since = this.#escort?.trip.key === trip.key ? this.#escort.since : minutes;
    this.#escort = null;
    passJourney(world, this.life, arrival - minutes, { rests: true, atInns: false });
    await world.hooks.standBefore(trip.road.there);
    hudText(t('road.arrived', { to: trip.road.to }));
    this.#payFor({ trip, since, until: arrival });
  }

  /** Whoever keeps watch has to stay with them. */
  #follow(minutes: number): void {
    const escort = this.#escort;
    if (!escort) return;
    const corner = this.#landCorner();
    const [x, , z] = this.world.controller.outsidePosition;
    const here = { x: x - corner[0], z: z - corner[2] };
    escort.until = keptUpUntil(escort.trip, here, escort.until, minutes);
    const isThere = escort.until >= arrivalOf(escort.trip);
    if (!isThere && minutes - escort.until <= LOST_AFTER) return;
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
    this.#leaveAll();
    for (const undo of this.#undo) undo();
  }
}
