/** All that a character's work has come to: experience, choices, goods, and what was done today. */

import { boundedOf, isNumber, numberOf, recordOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { type Offices, readOffices, writeOffices } from './guildOffice';
import { PROFESSION_IDS, type Practice, type Profession, QUALITIES } from './professions';
import { type Goods, noGoods, readGoods, writeGoods } from './stores';

/** What a master of a craft may choose to be best at. */
export const PATH_IDS = [
  'tanner',
  'leatherworker',
  'tailor',
  'quarrier',
  'sculptor',
  'goldsmith',
  'gemcutter',
  'lapidary',
  'cook',
  'transmuter',
  'disenchanter',
] as const;
export type PathId = (typeof PATH_IDS)[number];

export interface Choice {
  path: PathId;
  /** What it will be, and the day of the player's own from which on it is. */
  next: { readonly path: PathId; readonly day: number } | null;
  changed: boolean;
}

/** What was gathered on one day of the player's own. */
export interface Today {
  day: number;
  readonly gathered: Partial<Record<Profession, number>>;
  /** Hides of the greatest beasts among them. */
  great: number;
}

const COMMISSION_STATES = ['open', 'filled', 'withdrawn', 'expired'] as const;

/** A piece that the player has asked for on a region's boards. */
export interface OwnCommission {
  readonly id: string;
  readonly region: number;
  /** The recipe's key. */
  readonly recipe: string;
  /** The place in QUALITIES. */
  readonly quality: number;
  /** Silver, held meanwhile. */
  readonly pay: number;
  /** Day of the world on which it was posted. */
  readonly day: number;
  state: (typeof COMMISSION_STATES)[number];
  /** Who has made it. */
  crafter: string;
}

export interface WorkRecord {
  practice: Practice;
  /** Recipes that were made before, by their keys. */
  made: Set<string>;
  choices: Partial<Record<Profession, Choice>>;
  goods: Goods;
  today: Today;
  /** Units delivered, pieces handed over and towns defended, by the work on the boards. */
  posted: Map<string, number>;
  commissions: OwnCommission[];
  /** The books of guilds in whose name the player posts work. */
  offices: Offices;
}

export const newWork = (): WorkRecord => ({
  practice: {},
  made: new Set(),
  choices: {},
  goods: noGoods(),
  today: { day: 0, gathered: {}, great: 0 },
  posted: new Map(),
  commissions: [],
  offices: {},
});

export const gatheredToday = ({ today }: WorkRecord, id: Profession, day: number): number =>
  today.day === day ? (today.gathered[id] ?? 0) : 0;

export const greatToday = ({ today }: WorkRecord, day: number): number =>
  today.day === day ? today.great : 0;

export function countGathered(work: WorkRecord, id: Profession, day: number, isGreat = false): void {
  if (work.today.day !== day) work.today = { day, gathered: {}, great: 0 };
  if (isGreat) work.today.great++;
  work.today.gathered[id] = (work.today.gathered[id] ?? 0) + 1;
}

const perProfession = <Value>(raw: unknown, read: (entry: unknown) => Value | null) => {
  const entries = recordOf(raw);
  return Object.fromEntries(
    PROFESSION_IDS.flatMap((id) => {
      const value = read(entries[id]);
      return value === null ? [] : [[id, value]];
    }),
  ) as Partial<Record<Profession, Value>>;
};
const count = (raw: unknown): number | null => Math.max(0, Math.round(numberOf(raw))) || null;

function readChoice(raw: unknown): Choice | null {
  const { path, next, changed } = recordOf(raw);
  const known = (wish: unknown) => PATH_IDS.find((id) => id === wish);
  const own = known(path);
  if (!own) return null;
  const later = known(recordOf(next)['path']);
  return {
    path: own,
    next: later ? { path: later, day: numberOf(recordOf(next)['day']) } : null,
    changed: changed === true,
  };
}

function readCommission(raw: unknown): OwnCommission[] {
  const { id, region, recipe, quality, pay, day, state, crafter } = recordOf(raw);
  const known = COMMISSION_STATES.find((word) => word === state);
  if (!known || typeof id !== 'string' || typeof recipe !== 'string') return [];
  return [
    {
      id,
      recipe,
      region: numberOf(region),
      quality: Math.floor(boundedOf(quality, 0, QUALITIES.length - 1)),
      pay: Math.max(0, numberOf(pay)),
      day: numberOf(day),
      state: known,
      crafter: typeof crafter === 'string' ? crafter : '',
    },
  ];
}

export function readWork(raw: unknown): WorkRecord {
  const { practice, made, choices, goods, today, posted, commissions, offices } = recordOf(raw);
  return {
    practice: perProfession(practice, count),
    made: new Set(Array.isArray(made) ? made.filter((key): key is string => typeof key === 'string') : []),
    choices: perProfession(choices, readChoice),
    goods: readGoods(goods),
    today: {
      day: numberOf(recordOf(today)['day']),
      gathered: perProfession(recordOf(today)['gathered'], count),
      great: count(recordOf(today)['great']) ?? 0,
    },
    posted: new Map(
      Object.entries(recordOf(posted)).flatMap(([id, done]) => (isNumber(done) ? [[id, done]] : [])),
    ),
    commissions: (Array.isArray(commissions) ? commissions : []).flatMap(readCommission),
    offices: readOffices(offices),
  };
}

export const writeWork = ({ posted, made, goods, offices, ...rest }: WorkRecord): Json =>
  JSON.parse(
    JSON.stringify({
      ...rest,
      made: [...made],
      goods: writeGoods(goods),
      offices: writeOffices(offices),
      posted: Object.fromEntries(posted),
    }),
  ) as Json;
