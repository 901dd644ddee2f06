/** The state of a foe as players send it to each other. */

import { intUpTo, isNumber, plainText, type UnknownRecord } from '../../../core/loose';
import type { MutableVec3, Vec3 } from '../../../core/units';
import type { Entity } from '../../../rules/entity';
import { type FoeRank, giveRank, RANK } from '../../../rules/foes/captains';
import { createFoe } from '../../../rules/foes/createFoe';
import { FOES, foeRow } from '../../../rules/foes/foeTable';
import { isPeerId, MOVES } from '../../../rules/online/frames';
import type { Foe } from '../../../scenes/foes/foe';
import { type FoeOwner, isOwner, isSharedOwner } from '../../../scenes/foes/foeOwner';

export interface FoeState {
  /** Its name in messages, the same for all players. */
  readonly name: string;
  readonly kind: number;
  readonly level: number;
  readonly health: number;
  readonly most: number;
  /** From the corner of the room. */
  readonly at: Vec3;
  readonly yaw: number;
  readonly move: number;
  readonly owner: FoeOwner;
  readonly site: string;
  /** Its own name, if it differs from that of its kind. */
  readonly title: string;
  readonly size: number;
  /** Strength compared to its kind, and its rank among them. */
  readonly grown: number;
  readonly rank: number;
  /** Id of the player whom it attacks; empty for none. */
  readonly after: string;
  /** Its game has controlled it for a while, and keeps it. */
  readonly held: boolean;
  /** It fights for the players. */
  readonly ours: boolean;
}

/** Of those who fight for the player, only the sailors of a boarding and allies of a quest are shared. */
export const isShared = ({ ai, owner, key }: Foe): boolean =>
  isSharedOwner(owner, key) && (!ai.ourSide || owner === 'boarding' || owner === 'quest');

const round = (value: number) => Math.round(value * 100) / 100;

export function foeStateOf(
  foe: Foe,
  name: string,
  [x, y, z]: Vec3,
  { after = '', held = false } = {},
): UnknownRecord {
  const { ai, entity, dead, owner, site, figure } = foe;
  const { feet } = ai;
  const move =
    ai.attack.busy || ai.caster.busy ? 'strike' : ai.hurtTime > 0 ? 'hurt' : ai.moving ? 'walk' : 'stand';
  const isNamed = entity.name !== foeRow(entity.careerIndex).name;
  return {
    name,
    kind: entity.careerIndex,
    level: entity.level,
    health: dead ? 0 : Math.ceil(entity.health),
    most: entity.maxHealth,
    at: [round(feet[0] - x), round(feet[1] - y), round(feet[2] - z)],
    yaw: round(ai.yaw),
    move: MOVES.indexOf(move),
    ...(owner === 'place' ? {} : { owner }),
    ...(site === '' ? {} : { site }),
    ...(isNamed ? { title: entity.name } : {}),
    ...(figure && figure.scale !== 1 ? { size: round(figure.scale) } : {}),
    ...(entity.grown === undefined ? {} : { grown: round(entity.grown) }),
    ...(entity.rank === undefined ? {} : { rank: entity.rank }),
    ...(after === '' ? {} : { after }),
    ...(held ? { held } : {}),
    ...(ai.ourSide ? { ours: true } : {}),
  };
}

/** The most foes in one message. Dungeons have fewer. */
export const MAX_FOES = 200;
const [MAX_LEVEL, MAX_HEALTH, MAX_COORDINATE] = [100, 100_000, 1e6];
const [MIN_SIZE, MAX_SIZE] = [0.3, 4];
const [MIN_GROWN, MAX_GROWN] = [0.05, 2];
const between = (value: unknown, least: number, most: number): number =>
  isNumber(value) ? Math.min(most, Math.max(least, value)) : 1;

function readOne(row: UnknownRecord): FoeState | null {
  const { name, kind, at, yaw, owner = 'place' } = row;
  const isPlace =
    Array.isArray(at) &&
    at.length === 3 &&
    at.every((part) => isNumber(part) && Math.abs(part) < MAX_COORDINATE);
  if (typeof name !== 'string' || !FOES.some(({ id }) => id === kind) || !isPlace || !isNumber(yaw))
    return null;
  if (!isOwner(owner) || !isSharedOwner(owner, name)) return null;
  return {
    name: name.slice(0, 100),
    kind: kind as number,
    level: intUpTo(row['level'], MAX_LEVEL) ?? 1,
    health: intUpTo(row['health'], MAX_HEALTH) ?? 0,
    most: intUpTo(row['most'], MAX_HEALTH) ?? 0,
    at: [...(at as MutableVec3)],
    yaw,
    move: intUpTo(row['move'], MOVES.length - 1) ?? 0,
    owner,
    site: plainText(row['site'], 60),
    title: plainText(row['title'], 40).trim(),
    size: between(row['size'], MIN_SIZE, MAX_SIZE),
    grown: between(row['grown'], MIN_GROWN, MAX_GROWN),
    rank: intUpTo(row['rank'], RANK.captain) ?? 0,
    after: isPeerId(row['after']) ? row['after'] : '',
    held: row['held'] === true,
    ours: row['ours'] === true,
  };
}

/** How much more health a foe can have than one of its kind that is created here. */
const MAX_TOUGHNESS = 4;

/** Creates a foe as strong as in the game that sends it. */
export function createFoeOf({ kind, level, most, title, grown, rank }: FoeState): Entity {
  const entity = createFoe(kind, level, Math.random, grown);
  const rankName = (Object.keys(RANK) as FoeRank[]).find((name) => RANK[name] === rank);
  if (rankName) giveRank(entity, rankName);
  entity.level = level;
  if (most > 0) entity.maxHealth = entity.health = Math.min(most, entity.maxHealth * MAX_TOUGHNESS);
  if (title !== '') entity.name = title;
  return entity;
}

/** Limits a foe's strength to that of a level. */
export const limitLevel = (state: FoeState, most: number): FoeState =>
  state.level <= most ? state : { ...state, level: most, grown: (state.grown * most) / state.level };

export const readFoeStates = (rows: readonly UnknownRecord[]): readonly FoeState[] =>
  rows.slice(0, MAX_FOES).flatMap((row) => readOne(row) ?? []);
