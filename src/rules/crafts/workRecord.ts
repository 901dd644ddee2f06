/** The record of a character's crafting and gathering. */

import * as v from 'valibot';
import { book, count, flag, list, moment, part, partly, text, type Value, whole } from '../../core/schema';
import { type Offices, officesIn, SAVED_OFFICES, writeOffices } from './guildOffice';
import { PROFESSION_IDS, type Practice, type Profession, QUALITIES } from './professions';
import { type Goods, goodsOf, noGoods, SAVED_GOODS, writeGoods } from './stores';

/** Specialisations for masters of a craft. */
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
  /** A pending change, and the character's day on which it takes effect. */
  next: { readonly path: PathId; readonly day: number } | null;
  changed: boolean;
}

/** What was gathered on one day of the world; in the shared world by all characters of the account. */
export interface Today {
  day: number;
  readonly gathered: Partial<Record<Profession, number>>;
  /** Number of hides of great animals. */
  great: number;
}

const COMMISSION_STATES = ['open', 'filled', 'withdrawn', 'expired'] as const;

/** An item that the player has ordered on a region's boards. */
export interface OwnCommission {
  readonly id: string;
  readonly region: number;
  /** Key of the recipe. */
  readonly recipe: string;
  /** Index in QUALITIES. */
  readonly quality: number;
  /** Silver that is held until the order ends. */
  readonly pay: number;
  /** World day. */
  readonly day: number;
  state: (typeof COMMISSION_STATES)[number];
  /** Name of the crafter who made it. */
  crafter: string;
}

export interface WorkRecord {
  practice: Practice;
  /** Keys of recipes that were made at least once. */
  made: Set<string>;
  choices: Partial<Record<Profession, Choice>>;
  goods: Goods;
  today: Today;
  /** Units delivered, items handed over and towns defended, by the id of the posted work. */
  posted: Map<string, number>;
  commissions: OwnCommission[];
  /** Offices of the guilds for which the player posts orders. */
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

const COUNT = count(1e7);
const TIMES = v.optional(COUNT, 0);

export const SAVED_WORK = {
  practice: part(partly(PROFESSION_IDS, COUNT).entries),
  made: list(text(80), 1000),
  choices: part(
    partly(
      PROFESSION_IDS,
      v.object({
        path: v.picklist(PATH_IDS),
        next: v.nullable(v.object({ path: v.picklist(PATH_IDS), day: v.optional(moment('days'), 0) })),
        changed: flag(),
      }),
    ).entries,
  ),
  goods: part(SAVED_GOODS),
  today: part({
    day: v.optional(moment('worldDays'), 0),
    gathered: part(partly(PROFESSION_IDS, COUNT).entries),
    great: TIMES,
  }),
  /** By the id of the posted work. */
  posted: book(v.number(), 1000),
  commissions: list(
    v.object({
      id: text(60),
      region: v.optional(v.number(), 0),
      recipe: text(80),
      quality: v.optional(whole(0, QUALITIES.length - 1), 0),
      pay: TIMES,
      day: v.optional(moment('worldDays'), 0),
      state: v.picklist(COMMISSION_STATES),
      crafter: v.optional(text(60), ''),
    }),
    100,
  ),
  offices: SAVED_OFFICES,
};
type SavedWork = Value<v.ObjectSchema<typeof SAVED_WORK, undefined>>;

export const readWork = ({ made, goods, posted, offices, ...rest }: SavedWork): WorkRecord => ({
  ...rest,
  made: new Set(made),
  goods: goodsOf(goods),
  posted: new Map(Object.entries(posted)),
  offices: officesIn(offices),
});

export const writeWork = ({ posted, made, goods, offices, ...rest }: WorkRecord): SavedWork => ({
  ...rest,
  made: [...made],
  goods: writeGoods(goods),
  offices: writeOffices(offices),
  posted: Object.fromEntries(posted),
});
