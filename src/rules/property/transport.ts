/** Horse and wagon: where they were left, and what the horse does there. */

import * as v from 'valibot';
import { flag, type Value } from '../../core/schema';
import { facing } from '../../core/units';
import type { Entity } from '../entity';
import { countOf } from '../items/stacks';
import { templateNamed } from '../items/templates';

const HORSE_MODES = ['WithPlayer', 'LooseStationary', 'FollowingPlayer', 'HitchedToWagon'] as const;
const WAGON_MODES = ['Deployed', 'FollowingPlayer'] as const;
export const TRANSPORTS = ['Foot', 'Horse', 'Cart'] as const;
export type WagonMode = (typeof WAGON_MODES)[number];
export type HorseMode = (typeof HORSE_MODES)[number];
export type Transport = (typeof TRANSPORTS)[number];

const VERSION = 7;
const ZERO = v.optional(v.number(), 0);
const ONE = v.optional(v.number(), 1);

/** Places are in world units on the ground plane. */
export const TRANSPORT = v.object({
  Version: v.optional(v.number(), VERSION),
  Mode: v.optional(v.picklist(WAGON_MODES), 'FollowingPlayer'),
  WorldX: ZERO,
  WorldZ: ZERO,
  HeadingX: ZERO,
  HeadingZ: ONE,
  HorseMode: v.optional(v.picklist(HORSE_MODES), 'WithPlayer'),
  /** 0 while the horse has no place of its own. */
  HorseWorldX: ZERO,
  HorseWorldZ: ZERO,
  HorseHeadingX: ZERO,
  HorseHeadingZ: ONE,
  WagonStabled: flag(),
  HorseStabled: flag(),
});
export type HorseWagonRecord = Value<typeof TRANSPORT>;

export const freshTransport = (): HorseWagonRecord => v.parse(TRANSPORT, {});

const STANDS_ALONE: readonly HorseMode[] = ['LooseStationary', 'FollowingPlayer'];

/** Parks the wagon, and says what the horse does meanwhile. */
export function deploy(
  record: HorseWagonRecord,
  worldX: number,
  worldZ: number,
  yaw: number,
  horseMode: HorseMode,
): void {
  const [headingX, , headingZ] = facing(yaw);
  Object.assign(record, {
    Version: VERSION,
    Mode: 'Deployed',
    WorldX: worldX,
    WorldZ: worldZ,
    HeadingX: headingX,
    HeadingZ: headingZ,
    HorseMode: horseMode,
    WagonStabled: false,
  } satisfies Partial<HorseWagonRecord>);
  if (!STANDS_ALONE.includes(horseMode))
    Object.assign(record, { HorseWorldX: 0, HorseWorldZ: 0, HorseHeadingX: 0, HorseHeadingZ: 1 });
  if (horseMode !== 'WithPlayer') record.HorseStabled = false;
}

/** Neither horse nor wagon has a place of its own: both are with their owner. */
export function recall(record: HorseWagonRecord): void {
  const { WagonStabled, HorseStabled } = record;
  Object.assign(record, freshTransport(), { WagonStabled, HorseStabled });
}

/**
 * The horse belongs to no place any more. A wagon that it was hitched to stays where it is; one that stood in a stable comes
 * back to its owner, since nobody can ask for it without the horse.
 */
export function freeHorse(record: HorseWagonRecord): void {
  if (record.HorseMode === 'HitchedToWagon') record.Mode = 'Deployed';
  const { HorseMode, HorseWorldX, HorseWorldZ, HorseHeadingX, HorseHeadingZ } = freshTransport();
  const horse = { HorseMode, HorseWorldX, HorseWorldZ, HorseHeadingX, HorseHeadingZ };
  Object.assign(record, horse, { HorseStabled: false, WagonStabled: false });
}

/** The horse stands in a stable at that place until it is fetched there, and the wagon with it if it was there. */
export function stable(record: HorseWagonRecord, worldX: number, worldZ: number, withWagon: boolean): void {
  freeHorse(record);
  Object.assign(record, { HorseWorldX: worldX, HorseWorldZ: worldZ, HorseStabled: true });
  if (withWagon) Object.assign(record, { Mode: 'FollowingPlayer', WagonStabled: true });
}

/** Tells a horse, or a horse before its wagon, to come along or to wait. */
export function command(record: HorseWagonRecord, follow: boolean): void {
  if (record.HorseMode === 'HitchedToWagon') record.Mode = follow ? 'FollowingPlayer' : 'Deployed';
  else record.HorseMode = follow ? 'FollowingPlayer' : 'LooseStationary';
}

export const follows = ({ HorseMode, Mode }: HorseWagonRecord): boolean =>
  HorseMode === 'FollowingPlayer' || (HorseMode === 'HitchedToWagon' && Mode === 'FollowingPlayer');

/** Leaves the horse standing by itself. */
export function leaveHorse(record: HorseWagonRecord, worldX: number, worldZ: number, yaw: number): void {
  const [headingX, , headingZ] = facing(yaw);
  record.HorseMode = 'LooseStationary';
  record.HorseWorldX = worldX;
  record.HorseWorldZ = worldZ;
  record.HorseHeadingX = headingX;
  record.HorseHeadingZ = headingZ;
  record.HorseStabled = false;
}

const HORSE = templateNamed('Horse').index;
export const horsesOf = ({ items }: Entity): number =>
  items.reduce((sum, item) => sum + (item.templateIndex === HORSE ? countOf(item) : 0), 0);
export const hasHorse = (entity: Entity): boolean => horsesOf(entity) > 0;

export interface HorseView {
  /** Horse and wagon stay in the world where they are left. */
  readonly persistence?: boolean;
  readonly hasHorse?: boolean;
  readonly transport?: Transport;
  readonly horseMode?: HorseMode;
  readonly wagonMode?: WagonMode;
  readonly horseStabled?: boolean;
}

/** Where the horse is, as its owner would say it. */
export function horseWhereabouts(view?: HorseView | null): 'with' | 'waiting' | 'stabled' {
  if (!view?.persistence || !view.hasHorse || view.transport === 'Horse' || view.transport === 'Cart')
    return 'with';
  const { horseMode, wagonMode, horseStabled } = view;
  if (horseMode === 'FollowingPlayer') return 'with';
  if (horseMode === 'HitchedToWagon') return wagonMode === 'FollowingPlayer' ? 'with' : 'waiting';
  if (horseMode === 'LooseStationary') return 'waiting';
  return horseStabled ? 'stabled' : 'with';
}
