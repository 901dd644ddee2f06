/** Sails on the horizon: merchants, the navy and pirates go about their business where there is sea around one. */

import { atRest } from '../../life/sea/handling';
import { HULLS } from '../../life/sea/hulls';
import {
  keepCourse,
  type Sailor,
  SEA_SHIPS,
  type ShipRecord,
  shipHail,
  shipHostileTo,
} from '../../life/sea/ships';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Boat, Fleet } from './fleet';
import type { Helm } from './helm';

/** So many at once, and the seconds between two tries for one more. */
const MOST = 3;
const [FIRST_TRY, TRIES_EVERY] = [4, 25];
/** Metres from the player at which they come into sight, and at which they are forgotten. */
const [COMES_AT, GONE_AT] = [420, 880];
const SPREAD = 260;
/** Metres at which one makes out who she is. */
const MADE_OUT = 190;
/** Nobody runs down a boat, or a quay: so far off they heave to. */
const KEEPS_OFF = 48;
const CRUISES = 4.2;
const CHASES = 7.5;
/** Metres ahead that a lookout watches, and how far she then turns. */
const LOOKS_AHEAD = 70;
const TURNS_AWAY = 0.7;
const LOOKS_EVERY = 0.7;
/** Metres between two hulls that hooks can cross. */
const HOOKS = 9;

const HULL_OF = { merchant: 'Small Ship', pirate: 'Large Galley', navy: 'Carrack' } as const;

interface Met {
  readonly boat: Boat;
  readonly ship: ShipRecord;
  heading: number;
  sinceLook: number;
  madeOut: boolean;
  /** She has had her fight, and wants no other. */
  done: boolean;
}

export class Traffic {
  readonly #met: Met[] = [];
  #untilTry = FIRST_TRY;
  #uid = 1_000_000;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
    private readonly helm: Helm,
  ) {
    this.#undo = [world.played.on((seconds) => this.#pass(seconds)), world.departing.on(() => this.clear())];
  }

  clear(): void {
    for (const { boat } of this.#met) this.fleet.forget(boat);
    this.#met.length = 0;
    this.#untilTry = FIRST_TRY;
  }

  #pass(seconds: number): void {
    if (this.world.controller.mode !== 'exterior') return;
    this.#untilTry -= seconds;
    if (this.#untilTry <= 0) {
      this.#untilTry = TRIES_EVERY;
      if (this.#met.length < MOST) this.#comeIntoSight();
    }
    for (let index = this.#met.length - 1; index >= 0; index--) {
      const met = this.#met[index]!;
      const away = this.fleet.distanceTo(met.boat);
      if (away > GONE_AT) {
        this.fleet.forget(met.boat);
        this.#met.splice(index, 1);
      } else this.#sail(met, away, seconds);
    }
  }

  #comeIntoSight(): void {
    const { world, fleet } = this;
    const known = new Set(this.#met.map(({ ship }) => ship));
    // Without raids a pirate has nothing to do.
    const ships = SEA_SHIPS.filter(
      (ship) => !known.has(ship) && (ship.faction !== 'pirate' || world.hooks.raidsAtSea()),
    );
    const ship = ships[Math.floor(Math.random() * ships.length)];
    const hull = ship && HULLS.find(({ name }) => name === HULL_OF[ship.faction]);
    if (!hull) return;
    const bearing = Math.random() * Math.PI * 2;
    const away = COMES_AT + Math.random() * SPREAD;
    const [x, z] = fleet.placeBeside(Math.sin(bearing) * away, Math.cos(bearing) * away);
    // She passes by, and does not come straight at one.
    const heading = bearing + Math.PI + (Math.random() < 0.5 ? 0.7 : -0.7);
    if (fleet.obstacle(hull, x, z, heading) !== null) return;
    const motion = atRest(heading);
    motion.set = 1;
    motion.speed = CRUISES;
    const boat: Boat = {
      uid: this.#uid++,
      hull,
      x,
      z,
      motion,
      lit: !this.#isDay,
      due: null,
      banked: false,
      crew: hull.crew,
      hands: 0,
      heave: 0,
      pitch: 0,
    };
    const met: Met = { boat, ship, heading, sinceLook: 0, madeOut: false, done: false };
    this.#met.push(met);
    fleet.meet(boat, {
      name: () => t(`sea.ship.${ship.faction}`, { name: ship.name }),
      use: () => hudText(t('sea.ship.hail', { name: ship.name, captain: ship.captain })),
    });
  }

  get #isDay(): boolean {
    const { hour } = this.world.clock;
    return hour > 6 && hour < 19;
  }

  #isHostile({ ship, done }: Met): boolean {
    const sailed = this.helm.boat;
    if (done || !sailed) return false;
    const sailor: Sailor = { capacity: sailed.hull.capacity, notoriety: 0, provokedAt: null };
    return shipHostileTo(ship, sailor, this.world.clock.minutes);
  }

  #sail(met: Met, away: number, seconds: number): void {
    const { fleet, world } = this;
    const { boat, ship } = met;
    const hostile = this.#isHostile(met);
    if (away < MADE_OUT && !met.madeOut && this.helm.boat) {
      met.madeOut = true;
      const hail = shipHail(ship, hostile, world.hooks.raidsAtSea());
      hudText(t('sea.ship.seen', { name: ship.name, hail: t(`sea.hail.${hail}`) }));
    }
    const reach = boat.hull.beam + (this.helm.boat?.hull.beam ?? 0) + HOOKS;
    if (hostile && away < reach) {
      met.done = true;
      boat.motion.speed = 0;
      this.#board();
    }
    met.sinceLook += seconds;
    if (met.sinceLook > LOOKS_EVERY) {
      met.sinceLook = 0;
      this.#look(met, hostile);
    }
    const stops = !hostile && away < KEEPS_OFF;
    const speed = stops ? 0 : hostile ? CHASES : CRUISES;
    keepCourse(boat.motion, met.heading, speed, fleet.wind, seconds);
    boat.x += Math.sin(boat.motion.yaw) * boat.motion.speed * seconds;
    boat.z += Math.cos(boat.motion.yaw) * boat.motion.speed * seconds;
  }

  /** The lookout: towards the prey, and away from land. */
  #look(met: Met, hostile: boolean): void {
    const { fleet } = this;
    const { boat } = met;
    if (hostile) met.heading = fleet.bearingToPlayer(boat);
    for (const turn of [0, TURNS_AWAY, -TURNS_AWAY, TURNS_AWAY * 2, -TURNS_AWAY * 2, Math.PI]) {
      const heading = met.heading + turn;
      const x = boat.x + Math.sin(heading) * LOOKS_AHEAD;
      const z = boat.z + Math.cos(heading) * LOOKS_AHEAD;
      if (fleet.obstacle(boat.hull, x, z, heading) !== null) continue;
      met.heading = heading;
      return;
    }
  }

  /** Hooks in the rail: the player is on deck, and the helm has to wait. */
  #board(): void {
    hudText(t('sea.hail.boards'));
    this.helm.anchor();
    this.world.hooks.raidAtSea();
  }

  end(): void {
    this.clear();
    for (const undo of this.#undo) undo();
  }
}
