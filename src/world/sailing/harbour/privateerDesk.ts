/**
 * The player's dealings with the crowns at sea: contracts, a letter of marque, and standing. Ships report
 * events through `recordVictory` and `recordHarm`; contracts are paid when the player moors in the port.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { refill, savedForm, section } from '../../../core/saveSection';
import { amount, book, count, flag, list, moment, text } from '../../../core/schema';
import {
  CONTRACT_KINDS,
  type Contract,
  type ContractKind,
  contractsOf,
  countVictory,
  expire,
  isWaylaid,
  MAX_CONTRACTS,
  MERITS,
  taken,
} from '../../../life/sea/contracts';
import {
  addNotoriety,
  CROWNS,
  type Crown,
  covers,
  crownOf,
  crownOffer,
  fadeNotoriety,
  MARQUE,
  type Marque,
  OFFENCES,
  type Perks,
  perksOf,
  rankOf,
  type Standing,
} from '../../../life/sea/crowns';
import { piecesIn, stow, weightOf } from '../../../life/sea/goods';
import { HULLS } from '../../../life/sea/hulls';
import { pay } from '../../../rules/shops/services';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Boat } from '../boat';
import type { Fleet } from '../fleet';
import { doShipsFight } from '../seaMod';
import type { Port, SeaPorts } from './seaPorts';

/** Entries kept in the log, and seconds between checks for expired contracts. */
const MAX_LOG_LINES = 24;
const CHECK_INTERVAL_S = 2;
/** Notoriety for losing or keeping the cargo of a delivery. */
const LOST_CARGO_NOTORIETY = 10;
/** A boat can be loaded up to this multiple of her capacity. */
const MAX_OVERLOAD = 2;
/** Work that needs a fight. */
const WARLIKE: readonly ContractKind[] = ['hunt', 'raid'];
/** A boat within this many metres of the player counts as moored at the quay. */
const QUAY_DISTANCE = 260;

type LineArgs = Readonly<Record<string, string | number>>;
interface Line {
  readonly at: number;
  readonly key: string;
  readonly args: LineArgs;
}

const MAX_SEEN = 40;

const CONTRACT = v.object({
  id: v.optional(text(40), ''),
  kind: v.picklist(CONTRACT_KINDS),
  crown: v.optional(text(40), ''),
  from: v.optional(v.number(), 0),
  to: v.optional(v.number(), 0),
  good: v.optional(text(40), ''),
  pieces: v.optional(count(1000), 0),
  who: v.optional(text(40), ''),
  wanted: v.optional(count(100), 1),
  pay: amount(1e6),
  days: v.optional(count(1000), 0),
  until: moment('minutes'),
  done: v.optional(count(100), 0),
  tried: flag(),
});
const SAVED = savedForm('privateer', {
  contracts: list(CONTRACT, MAX_CONTRACTS),
  marque: v.nullable(v.object({ crown: text(40), until: moment('minutes') })),
  standings: book(v.object({ notoriety: amount(100), merit: amount(1e6) }), CROWNS.length),
  log: list(
    v.object({
      at: moment('minutes'),
      key: text(40),
      args: book(v.union([text(80), v.number()]), 4),
    }),
    MAX_LOG_LINES,
  ),
  seen: list(text(40), MAX_SEEN),
  day: v.optional(moment('days'), 0),
});

export class PrivateerDesk {
  readonly contracts: Contract[] = [];
  marque: Marque | null = null;
  readonly #standings = new Map<string, Standing>();
  readonly #log: Line[] = [];
  /** Ids of offers that the player has accepted. */
  readonly #seen = new Set<string>();
  readonly #unported = new Set<string>();
  #day = 0;
  #sinceLook = 0;
  readonly #stop: () => void;

  constructor(
    private readonly world: Uses<'clock' | 'data' | 'events' | 'played' | 'player'>,
    private readonly fleet: Fleet,
    readonly ports: SeaPorts,
  ) {
    fleet.ownPieces = (boat, good) => this.ownPieces(boat, good);
    this.#stop = world.played.on((seconds) => this.#update(seconds));
  }

  get #now(): number {
    return Math.floor(this.world.clock.ownMinutes);
  }

  // --- Crowns

  standingWith(crown: string): Standing {
    const known = this.#standings.get(crown) ?? { notoriety: 0, merit: 0 };
    this.#standings.set(crown, known);
    return known;
  }

  notorietyOf = (crown: string): number => this.standingWith(crown).notoriety;

  perksWith(crown: string): Perks {
    const standing = this.standingWith(crown);
    return perksOf(rankOf(standing), standing.notoriety);
  }

  /** Records harm that the player did to a ship under this flag. A letter of marque may cover it. */
  recordHarm(flag: string, deed: keyof typeof OFFENCES): void {
    if (covers(this.marque, flag, this.#now)) return;
    if (deed === 'attacked') this.#chargeWithPiracy(flag);
    const standing = this.standingWith(flag);
    const before = this.perksWith(flag).served;
    addNotoriety(standing, OFFENCES[deed]);
    if (before && !this.perksWith(flag).served) this.#announce('sea.crown.refuses', { crown: flag });
  }

  /** Piracy is also a crime under the law of the crown's region. */
  #chargeWithPiracy(flag: string): void {
    const { data, events } = this.world;
    const crown = CROWNS.find(({ name }) => name === flag);
    const region = crown && data.maps.getRegionIndex(crown.x, crown.y);
    if (typeof region === 'number') events.crime.emit('Piracy', region);
  }

  buyMarque({ name }: Crown): string {
    if (!pay(this.world.player, MARQUE.price)) return t('trade.refuse.tooPoor');
    // A renewal from the same crown extends the current letter.
    const from = this.marque?.crown === name ? Math.max(this.#now, this.marque.until) : this.#now;
    this.marque = { crown: name, until: from + MARQUE.days * MINUTES_PER_DAY };
    this.#addLogLine('sea.log.marque', { crown: name });
    return t('sea.marque.given', { crown: name, foe: CROWNS.find((one) => one.name === name)!.foe });
  }

  /** Days until the letter of marque expires, at least 1; null without a valid letter. */
  marqueDays(now = this.#now): number | null {
    const { marque } = this;
    if (!marque || marque.until <= now) return null;
    return Math.max(1, Math.ceil((marque.until - now) / MINUTES_PER_DAY));
  }

  /** Buys the Admiralty's own ship. The crown sells her only to players of sufficient rank. */
  buyAdmiraltyCarrack(crown: Crown): { readonly ok: boolean; readonly text: string } {
    const { world, fleet } = this;
    const hull = HULLS.find(({ seller }) => seller === 'admiralty')!;
    const offer = crownOffer(this.perksWith(crown.name), hull.price ?? 0, world.player.gold);
    if (!offer.can) return { ok: false, text: t(`sea.carrack.${offer.why}`) };
    const place = this.ports.at(crown);
    if (!place) return { ok: false, text: t('sea.carrack.none') };
    if (fleet.refusal) return { ok: false, text: fleet.refusal };
    pay(world.player, offer.price);
    fleet.sendTo(hull, place.pixel);
    this.#addLogLine('sea.log.carrack', { crown: crown.name });
    return { ok: true, text: t('sea.carrack.yours', { place: place.name }) };
  }

  // --- Work

  offersAt(port: Port): readonly Contract[] {
    const crown = crownOf(port.pixel);
    const day = Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
    const reached = this.ports.reachedFrom(port);
    return contractsOf(port.key, day, crown, reached, this.perksWith(crown.name)).filter(
      ({ id, kind }) => !this.#seen.has(id) && (doShipsFight() || !WARLIKE.includes(kind)),
    );
  }

  titleOf({ kind, to, good, pieces, who, wanted }: Contract): string {
    const port = this.ports.all.get(to)?.name ?? '';
    return t(`sea.contract.${kind}`, { port, pieces, who, wanted, good: good && goodName(good) });
  }

  /** Accepts an offer. The cargo of a delivery is loaded into the boat at the quay. */
  take(offer: Contract): string {
    if (this.contracts.length >= MAX_CONTRACTS) return t('sea.contract.full');
    if (offer.kind === 'delivery') {
      const [boat] = this.boatsHere;
      if (!boat) return t('sea.contract.noBoat');
      if (weightOf({ [offer.good]: offer.pieces }) > boat.hull.capacity * MAX_OVERLOAD)
        return t('sea.contract.tooHeavy');
      stow(boat.hold, offer.good, offer.pieces);
    }
    this.#seen.add(offer.id);
    this.contracts.push(taken(offer, this.#now));
    return t('sea.contract.taken', { days: offer.days });
  }

  /** The player's boats near the quay, the largest first. */
  get boatsHere(): readonly Boat[] {
    return this.fleet.boats
      .filter((boat) => !boat.expected && this.fleet.distanceTo(boat) < QUAY_DISTANCE)
      .sort((a, b) => b.hull.capacity - a.hull.capacity);
  }

  /** Names of the ships that the player escorts. */
  get escorted(): readonly string[] {
    return this.contracts.flatMap(({ kind, who }) => (kind === 'escort' ? who : []));
  }

  get hunted(): readonly string[] {
    return this.contracts.flatMap(({ kind, who }) => (kind === 'hunt' ? who : []));
  }

  /** Whether the cargo that a delivery needs is aboard. True for other contracts. */
  #carries({ hold }: Boat, { kind, good, pieces }: Contract): boolean {
    return kind !== 'delivery' || piecesIn(hold, good) >= pieces;
  }

  /** The contract for which pirates attack this boat, once she is far enough from both ports. */
  contractToRaid(boat: Boat, at = this.fleet.pixelOf(boat)): Contract | null {
    if (this.ports.isProtected(at)) return null;
    const away = (port: number): number => {
      const pixel = this.ports.all.get(port)?.pixel;
      return pixel ? Math.hypot(pixel.x - at.x, pixel.y - at.y) : 0;
    };
    const isTried = (contract: Contract) =>
      this.#carries(boat, contract) && isWaylaid(contract, away(contract.from), away(contract.to));
    return this.contracts.find(isTried) ?? null;
  }

  /** All accepted work, with the minutes left. */
  get open(): readonly { readonly title: string; readonly timeLeft: number }[] {
    return this.contracts.map((one) => ({ title: this.titleOf(one), timeLeft: one.until - this.#now }));
  }

  /** The contract with the nearest deadline that this boat can fulfil, with its port and the minutes left. */
  voyageOf(
    boat: Boat,
  ): { readonly contract: Contract; readonly to: Port | null; readonly left: number } | null {
    const [contract] = this.contracts
      .filter((one) => this.#carries(boat, one))
      .sort((a, b) => a.until - b.until);
    if (!contract) return null;
    return { contract, to: this.ports.all.get(contract.to) ?? null, left: contract.until - this.#now };
  }

  /** Call when the player has sunk or taken a ship. */
  recordVictory(ship: { readonly name: string; readonly faction: string; readonly flag: string }): void {
    for (const done of countVictory(this.contracts, ship)) this.#payFor(done);
  }

  /** A friend has beaten a ship nearby: counts if the player hunts her. */
  recordFriendsVictory(name: string): void {
    this.recordVictory({ name, faction: 'pirate', flag: '' });
  }

  /** Ends the escort of a ship that was sunk or taken. */
  failEscort(name: string): void {
    for (const contract of this.contracts.filter(({ kind, who }) => kind === 'escort' && who === name)) {
      this.contracts.splice(this.contracts.indexOf(contract), 1);
      this.#announce('sea.contract.lostEscort', { who: name });
    }
  }

  #payFor(contract: Contract): void {
    const { crown, kind, pay: gold } = contract;
    this.contracts.splice(this.contracts.indexOf(contract), 1);
    this.world.player.gold += gold;
    const standing = this.standingWith(crown);
    const before = rankOf(standing);
    standing.merit += MERITS[kind];
    this.#announce('sea.contract.paid', { title: this.titleOf(contract), gold });
    const rank = rankOf(standing);
    if (rank > before) this.#announce('sea.rank.risen', { crown, rank: t(`sea.rank.${rank}`) });
  }

  /**
   * Call when boats lie still in a port. Pays for finished deliveries and escorts; `company` tells whether a
   * ship is near.
   */
  completeContractsAt(boats: readonly Boat[], port: Port, company: (name: string) => boolean): void {
    for (const contract of this.contracts.filter(({ to }) => to === port.key)) {
      const { kind, good, pieces, who } = contract;
      const carrier = boats.find((boat) => this.#carries(boat, contract));
      if (kind === 'delivery' && carrier) {
        stow(carrier.hold, good, -pieces);
        this.#payFor(contract);
      } else if (kind === 'escort' && company(who)) this.#payFor(contract);
    }
  }

  /** Pieces that the player may sell. Cargo of accepted deliveries is not theirs. */
  ownPieces(boat: Boat, good: string): number {
    const owed = this.contracts.reduce(
      (sum, contract) => sum + (contract.kind === 'delivery' && contract.good === good ? contract.pieces : 0),
      0,
    );
    return Math.max(0, Math.floor(piecesIn(boat.hold, good)) - owed);
  }

  /** Removes the cargo of a late delivery from all boats. Missing pieces cost standing. */
  #returnCargo({ crown, good, pieces }: Contract): void {
    let missing = pieces;
    for (const { hold } of this.fleet.boats) {
      const some = Math.min(missing, piecesIn(hold, good));
      stow(hold, good, -some);
      missing -= some;
    }
    if (missing > 0) addNotoriety(this.standingWith(crown), LOST_CARGO_NOTORIETY);
  }

  /** Removes expired contracts, notifies the player, and returns them. */
  expireContractsNow(): readonly Contract[] {
    const late = expire(this.contracts, this.#now);
    for (const contract of late) {
      this.#announce('sea.contract.failed', { title: this.titleOf(contract) });
      if (contract.kind === 'delivery') this.#returnCargo(contract);
    }
    for (const { id, kind, to } of this.contracts) {
      if (kind !== 'delivery' || this.ports.all.has(to) || this.#unported.has(id)) continue;
      this.#unported.add(id);
      console.warn(`[sea] no ship reaches the port ${to} any more, and a cargo is still bound for it`);
    }
    return late;
  }

  #update(seconds: number): void {
    this.#sinceLook += seconds;
    if (this.#sinceLook < CHECK_INTERVAL_S) return;
    this.#sinceLook = 0;
    const day = Math.floor(this.#now / MINUTES_PER_DAY);
    if (this.#day > 0 && day > this.#day)
      for (const standing of this.#standings.values()) fadeNotoriety(standing, day - this.#day);
    this.#day = day;
    // Otherwise the player would learn it from a charge of piracy.
    if (this.marque && this.marqueDays() === null) {
      this.marque = null;
      this.#announce('sea.marque.over', {});
    }
    if (this.contracts.length > 0) this.expireContractsNow();
  }

  // --- The log

  #addLogLine(key: string, args: LineArgs): void {
    this.#log.push({ at: this.#now, key, args });
    if (this.#log.length > MAX_LOG_LINES) this.#log.shift();
  }

  #announce(key: string, args: LineArgs): void {
    this.#addLogLine(key, args);
    hudText(t(key, args));
  }

  /** Latest entry first. */
  get log(): readonly { readonly at: number; readonly text: string }[] {
    return this.#log.map(({ at, key, args }) => ({ at, text: t(key, args) })).reverse();
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () => ({
      contracts: this.contracts,
      marque: this.marque,
      standings: Object.fromEntries(this.#standings),
      log: this.#log,
      seen: [...this.#seen].slice(-MAX_SEEN),
      day: this.#day,
    }),
    load: ({ contracts, marque, standings, log, seen, day }) => {
      this.contracts.splice(0, Infinity, ...contracts);
      this.marque = marque;
      refill(this.#standings, Object.entries(standings));
      this.#log.splice(0, Infinity, ...log);
      this.#seen.clear();
      for (const id of seen) this.#seen.add(id);
      this.#day = day;
    },
  });

  end(): void {
    this.#stop();
  }
}

export const goodName = (good: string): string => t(`sea.good.${good.replaceAll(' ', '')}`);
