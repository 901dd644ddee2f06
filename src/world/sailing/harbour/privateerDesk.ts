/**
 * What the player has to do with the crowns at sea: work that was taken on, a letter of marque, and what each crown
 * holds of them. Ships at sea report what has happened (`victory`, `harmed`); whoever moors in a port is paid here.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { refill, savedForm, section } from '../../../core/saveSection';
import { amount, book, count, flag, list, moment, text } from '../../../core/schema';
import {
  CONTRACT_KINDS,
  type Contract,
  contractsOf,
  countVictory,
  expire,
  isWaylaid,
  MERITS,
  MOST_CONTRACTS,
  taken,
} from '../../../life/sea/contracts';
import {
  CROWNS,
  type Crown,
  covers,
  crownOf,
  crownOffer,
  fade,
  MARQUE,
  type Marque,
  type Perks,
  perksOf,
  rankOf,
  SINS,
  type Standing,
  sin,
} from '../../../life/sea/crowns';
import { piecesIn, stow, weightOf } from '../../../life/sea/goods';
import { HULLS } from '../../../life/sea/hulls';
import { pay } from '../../../rules/shops/services';
import { type MessageArgs, t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Uses } from '../../uses';
import type { Boat } from '../boat';
import type { Fleet } from '../fleet';
import type { Port, SeaPorts } from './seaPorts';

/** Lines of the log that are kept, and the seconds between two looks at terms. */
const MOST_LINES = 24;
const LOOKS_EVERY = 2;
/** Whoever has lost a cargo, or run off with it, is talked about. */
const KEPT_CARGO = 10;
/** How often over her measure a boat can be laden at all. */
const LADEN = 2;
/** Metres from the player within which the harbour's people find the boat with the goods. */
const AT_QUAY = 260;

interface Line {
  readonly at: number;
  readonly key: string;
  readonly args: MessageArgs;
}

const MOST_SEEN = 40;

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
  contracts: list(CONTRACT, MOST_CONTRACTS),
  marque: v.nullable(v.object({ crown: text(40), until: moment('minutes') })),
  standings: book(v.object({ notoriety: amount(100), merit: amount(1e6) }), CROWNS.length),
  log: list(
    v.object({
      at: moment('minutes'),
      key: text(40),
      args: book(v.union([text(80), v.number()]), 4),
    }),
    MOST_LINES,
  ),
  seen: list(text(40), MOST_SEEN),
  day: v.optional(moment('days'), 0),
});

export class PrivateerDesk {
  readonly contracts: Contract[] = [];
  marque: Marque | null = null;
  readonly #standings = new Map<string, Standing>();
  readonly #log: Line[] = [];
  /** Offers that are no longer to be had. */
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
    this.#stop = world.played.on((seconds) => this.#pass(seconds));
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

  /** Harm that the player did to a ship under a crown's flag; a letter of marque may cover it. */
  harmed(flag: string, deed: keyof typeof SINS): void {
    if (covers(this.marque, flag, this.#now)) return;
    if (deed === 'attacked') this.#chargeWithPiracy(flag);
    const standing = this.standingWith(flag);
    const before = this.perksWith(flag).served;
    sin(standing, SINS[deed]);
    if (before && !this.perksWith(flag).served) this.#tell('sea.crown.refuses', { crown: flag });
  }

  /** What the crown holds of it is one thing, and what the law says in its land another. */
  #chargeWithPiracy(flag: string): void {
    const { data, events } = this.world;
    const crown = CROWNS.find(({ name }) => name === flag);
    const region = crown && data.maps.getRegionIndex(crown.x, crown.y);
    if (typeof region === 'number') events.crime.emit('Piracy', region);
  }

  buyMarque({ name }: Crown): string {
    if (!pay(this.world.player, MARQUE.price)) return t('trade.refuse.tooPoor');
    this.marque = { crown: name, until: this.#now + MARQUE.days * MINUTES_PER_DAY };
    this.#note('sea.log.marque', { crown: name });
    return t('sea.marque.given', { crown: name, foe: CROWNS.find((one) => one.name === name)!.foe });
  }

  /** Days for which the letter still holds. */
  marqueDays(now = this.#now): number | null {
    const { marque } = this;
    if (!marque || marque.until <= now) return null;
    return Math.max(1, Math.ceil((marque.until - now) / MINUTES_PER_DAY));
  }

  /** The Admiralty's own ship, for those who have earned her. */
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
    this.#note('sea.log.carrack', { crown: crown.name });
    return { ok: true, text: t('sea.carrack.yours', { place: place.name }) };
  }

  // --- Work

  offersAt(port: Port): readonly Contract[] {
    const crown = crownOf(port.pixel);
    const day = Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
    const reached = this.ports.reachedFrom(port);
    return contractsOf(port.key, day, crown, reached, this.perksWith(crown.name)).filter(
      ({ id }) => !this.#seen.has(id),
    );
  }

  titleOf({ kind, to, good, pieces, who, wanted }: Contract): string {
    const port = this.ports.all.get(to)?.name ?? '';
    return t(`sea.contract.${kind}`, { port, pieces, who, wanted, good: good && goodName(good) });
  }

  /** Takes on work; a cargo goes into the boat that lies here. */
  take(offer: Contract): string {
    if (this.contracts.length >= MOST_CONTRACTS) return t('sea.contract.full');
    if (offer.kind === 'delivery') {
      const boat = this.boatHere();
      if (!boat) return t('sea.contract.noBoat');
      if (weightOf({ [offer.good]: offer.pieces }) > boat.hull.capacity * LADEN)
        return t('sea.contract.tooHeavy');
      stow(boat.hold, offer.good, offer.pieces);
    }
    this.#seen.add(offer.id);
    this.contracts.push(taken(offer, this.#now));
    return t('sea.contract.taken', { days: offer.days });
  }

  /** The largest boat of the player's that lies at this quay. */
  boatHere(): Boat | null {
    const here = this.fleet.boats.filter((boat) => !boat.expected && this.fleet.distanceTo(boat) < AT_QUAY);
    return here.reduce<Boat | null>(
      (best, boat) => (best && best.hull.capacity >= boat.hull.capacity ? best : boat),
      null,
    );
  }

  /** Whom the player has promised to bring home. */
  get escorted(): readonly string[] {
    return this.contracts.flatMap(({ kind, who }) => (kind === 'escort' ? who : []));
  }

  get hunted(): readonly string[] {
    return this.contracts.flatMap(({ kind, who }) => (kind === 'hunt' ? who : []));
  }

  /** Whether she has aboard what a delivery asks for. */
  #carries({ hold }: Boat, { kind, good, pieces }: Contract): boolean {
    return kind !== 'delivery' || piecesIn(hold, good) >= pieces;
  }

  /** The voyage of a boat that robbers have heard of, once she is far enough out for them. */
  waylaid(boat: Boat): Contract | null {
    const at = this.fleet.pixelOf(boat);
    if (this.ports.shelters(at)) return null;
    const away = (port: number): number => {
      const pixel = this.ports.all.get(port)?.pixel;
      return pixel ? Math.hypot(pixel.x - at.x, pixel.y - at.y) : 0;
    };
    const isTried = (contract: Contract) =>
      this.#carries(boat, contract) && isWaylaid(contract, away(contract.from), away(contract.to));
    return this.contracts.find(isTried) ?? null;
  }

  /** What a boat is under way for: the work with the nearest term. */
  voyageOf(
    boat: Boat,
  ): { readonly contract: Contract; readonly to: Port | null; readonly left: number } | null {
    const [contract] = this.contracts
      .filter((one) => this.#carries(boat, one))
      .sort((a, b) => a.until - b.until);
    if (!contract) return null;
    return { contract, to: this.ports.all.get(contract.to) ?? null, left: contract.until - this.#now };
  }

  /** A ship was sunk or taken by the player. */
  victory(ship: { readonly name: string; readonly faction: string; readonly flag: string }): void {
    for (const done of countVictory(this.contracts, ship)) this.#payFor(done);
  }

  /** Whoever was to be brought home has gone down, or is somebody's prize. */
  lost(name: string): void {
    for (const contract of this.contracts.filter(({ kind, who }) => kind === 'escort' && who === name)) {
      this.contracts.splice(this.contracts.indexOf(contract), 1);
      this.#tell('sea.contract.lostEscort', { who: name });
    }
  }

  #payFor(contract: Contract): void {
    const { crown, kind, pay: gold } = contract;
    this.contracts.splice(this.contracts.indexOf(contract), 1);
    this.world.player.gold += gold;
    const standing = this.standingWith(crown);
    const before = rankOf(standing);
    standing.merit += MERITS[kind];
    this.#tell('sea.contract.paid', { title: this.titleOf(contract), gold });
    const rank = rankOf(standing);
    if (rank > before) this.#tell('sea.rank.risen', { crown, rank: t(`sea.rank.${rank}`) });
  }

  /** The boat lies still in a port: who waits there for a cargo, or for a friend, pays at once. */
  moored(boat: Boat, port: Port, company: (name: string) => boolean): void {
    for (const contract of this.contracts.filter(({ to }) => to === port.key)) {
      const { kind, good, pieces, who } = contract;
      if (kind === 'delivery' && this.#carries(boat, contract)) {
        stow(boat.hold, good, -pieces);
        this.#payFor(contract);
      } else if (kind === 'escort' && company(who)) this.#payFor(contract);
    }
  }

  /** Pieces in a boat that the player may sell: what is to be delivered belongs to others. */
  ownPieces(boat: Boat, good: string): number {
    const owed = this.contracts.reduce(
      (sum, contract) => sum + (contract.kind === 'delivery' && contract.good === good ? contract.pieces : 0),
      0,
    );
    return Math.max(0, Math.floor(piecesIn(boat.hold, good)) - owed);
  }

  /** The cargo of a late delivery goes back to its owners, as far as it is still there. */
  #returnCargo({ crown, good, pieces }: Contract): void {
    let missing = pieces;
    for (const { hold } of this.fleet.boats) {
      const some = Math.min(missing, piecesIn(hold, good));
      stow(hold, good, -some);
      missing -= some;
    }
    if (missing > 0) sin(this.standingWith(crown), KEPT_CARGO);
  }

  /** Those whose term has run out, told to the player. */
  expireContractsNow(): readonly Contract[] {
    const late = expire(this.contracts, this.#now);
    for (const contract of late) {
      this.#tell('sea.contract.failed', { title: this.titleOf(contract) });
      if (contract.kind === 'delivery') this.#returnCargo(contract);
    }
    for (const { id, kind, to } of this.contracts) {
      if (kind !== 'delivery' || this.ports.all.has(to) || this.#unported.has(id)) continue;
      this.#unported.add(id);
      console.warn(`[sea] no ship reaches the port ${to} any more, and a cargo is still bound for it`);
    }
    return late;
  }

  #pass(seconds: number): void {
    this.#sinceLook += seconds;
    if (this.#sinceLook < LOOKS_EVERY) return;
    this.#sinceLook = 0;
    const day = Math.floor(this.#now / MINUTES_PER_DAY);
    if (this.#day > 0 && day > this.#day)
      for (const standing of this.#standings.values()) fade(standing, day - this.#day);
    this.#day = day;
    if (this.contracts.length > 0) this.expireContractsNow();
  }

  // --- The log

  #note(key: string, args: MessageArgs): void {
    this.#log.push({ at: this.#now, key, args });
    if (this.#log.length > MOST_LINES) this.#log.shift();
  }

  #tell(key: string, args: MessageArgs): void {
    this.#note(key, args);
    hudText(t(key, args));
  }

  /** The latest first. */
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
      seen: [...this.#seen].slice(-MOST_SEEN),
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
