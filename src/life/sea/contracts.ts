/** Contracts that ports offer to owners of a boat. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { lwRng, pickOf } from '../../core/maths/seed';
import type { RandomSource } from '../../core/random';
import type { Perks } from './crowns';
import { GOODS } from './goods';
import { SEA_SHIPS } from './ships';

export const CONTRACT_KINDS = ['delivery', 'escort', 'hunt', 'raid'] as const;
export type ContractKind = (typeof CONTRACT_KINDS)[number];

export interface Contract {
  /** Unique, so that no contract is offered twice. */
  readonly id: string;
  readonly kind: ContractKind;
  readonly crown: string;
  /** The port that offers it. */
  readonly from: number;
  /** The destination port; 0 for work at sea. */
  readonly to: number;
  /** The cargo and its number of pieces. */
  readonly good: string;
  readonly pieces: number;
  /** The ship that is hunted or escorted, or the crown whose ships are raided. */
  readonly who: string;
  readonly wanted: number;
  readonly pay: number;
  readonly days: number;
  /** Deadline, set when the contract is accepted. */
  until: number;
  done: number;
  /** The attack on this voyage has already happened. */
  tried: boolean;
}

/** A reachable port, with the distance in map pixels of water. */
export interface Reached {
  readonly key: number;
  readonly away: number;
}

/** Merit with the crown for each kind. */
export const MERITS = { delivery: 4, escort: 7, hunt: 10, raid: 12 } as const satisfies Record<
  ContractKind,
  number
>;
export const MAX_CONTRACTS = 4;
/** Weight in kilograms of the two offered cargoes: one for a boat, one for a ship. */
const CARGO_KG = [320, 2400] as const;
const PAYS = {
  /** Gold for each voyage, for each map pixel, and for each kilogram and map pixel. */
  voyage: 90,
  pixel: 10,
  weight: 0.003,
  /** Fraction of the cargo's price. */
  worth: 0.04,
  /** Factor for escorts. */
  escort: 1.8,
  /** Gold for a pirate, and for each ship of an enemy. */
  hunt: 500,
  prize: 400,
} as const;
/** Map pixels that a boat sails in a day, with time to spare. */
const PIXELS_PER_DAY = 16;
/** Only this many of the nearest ports are used as destinations. */
const MAX_DESTINATIONS = 4;

const rounded = (gold: number): number => Math.round(gold / 5) * 5;

function voyage(random: RandomSource, ports: readonly Reached[]): Reached | null {
  const near = [...ports].sort((a, b) => a.away - b.away).slice(0, MAX_DESTINATIONS);
  return near.length > 0 ? pickOf(random, near) : null;
}

/** The contracts that a port offers on a day. */
export function contractsOf(
  port: number,
  day: number,
  { name, foe }: { readonly name: string; readonly foe: string },
  ports: readonly Reached[],
  perks: Perks,
): readonly Contract[] {
  const random = lwRng('sea work', port, day);
  const blank = {
    crown: name,
    from: port,
    to: 0,
    good: '',
    pieces: 0,
    who: '',
    wanted: 1,
    until: 0,
    done: 0,
    tried: false,
  };
  const offers: Contract[] = [];
  for (const [number, load] of CARGO_KG.entries()) {
    const to = voyage(random, ports);
    const good = pickOf(
      random,
      GOODS.filter(({ kind }) => kind === 'cargo'),
    );
    const pieces = Math.max(1, Math.round((load * (0.6 + 0.4 * random())) / good.weight));
    if (!to) continue;
    const gold =
      PAYS.voyage +
      to.away * PAYS.pixel +
      pieces * good.weight * to.away * PAYS.weight +
      pieces * good.price * PAYS.worth;
    offers.push({
      ...blank,
      id: `delivery ${port} ${day} ${number}`,
      kind: 'delivery',
      to: to.key,
      good: good.name,
      pieces,
      pay: rounded(gold * perks.pay),
      days: 2 + Math.ceil(to.away / PIXELS_PER_DAY),
    });
  }
  const escorted = voyage(random, ports);
  const merchant = pickOf(
    random,
    SEA_SHIPS.filter(({ faction }) => faction === 'merchant'),
  );
  if (escorted) {
    offers.push({
      ...blank,
      id: `escort ${port} ${day}`,
      kind: 'escort',
      to: escorted.key,
      who: merchant.name,
      pay: rounded((PAYS.voyage + escorted.away * PAYS.pixel) * PAYS.escort * perks.pay),
      days: 3 + Math.ceil(escorted.away / PIXELS_PER_DAY),
    });
  }
  const pirate = pickOf(
    random,
    SEA_SHIPS.filter(({ faction }) => faction === 'pirate'),
  );
  offers.push({
    ...blank,
    id: `hunt ${port} ${day}`,
    kind: 'hunt',
    who: pirate.name,
    pay: rounded(PAYS.hunt * (0.8 + 0.4 * random()) * perks.pay),
    days: 7,
  });
  if (perks.marque) {
    const wanted = 1 + Math.floor(random() * 3);
    const pay = rounded(PAYS.prize * wanted * perks.pay);
    offers.push({ ...blank, id: `raid ${port} ${day}`, kind: 'raid', who: foe, wanted, pay, days: 14 });
  }
  return offers;
}

export const taken = (offer: Contract, now: number): Contract => ({
  ...offer,
  until: now + offer.days * MINUTES_PER_DAY,
});

/** Fraction of the voyage after which robbers attack. */
const AMBUSH_FRACTION = 0.3;

/** Whether robbers attack now. They do so once per delivery or escort. */
export function isWaylaid({ kind, tried }: Contract, behind: number, ahead: number): boolean {
  return !tried && (kind === 'delivery' || kind === 'escort') && behind >= AMBUSH_FRACTION * (behind + ahead);
}

/** Removes expired contracts from the list and returns them. */
export function expire(contracts: Contract[], now: number): readonly Contract[] {
  const late = contracts.filter(({ until }) => until <= now);
  for (const contract of late) contracts.splice(contracts.indexOf(contract), 1);
  return late;
}

/** Counts a sunk or captured ship for matching contracts. Returns those that are complete now. */
export function countVictory(
  contracts: readonly Contract[],
  ship: { readonly name: string; readonly faction: string; readonly flag: string },
): readonly Contract[] {
  return contracts.filter((contract) => {
    const counts =
      (contract.kind === 'hunt' && contract.who === ship.name) ||
      (contract.kind === 'raid' && contract.who === ship.flag && ship.faction !== 'pirate');
    if (counts) contract.done++;
    return counts && contract.done >= contract.wanted;
  });
}
