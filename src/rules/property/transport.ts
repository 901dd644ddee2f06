/** Horse and wagon: where they are, and what the horse does. */

import * as v from 'valibot';
import { flag, type Value } from '../../core/schema';
import { facing } from '../../core/units';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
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

/** Positions are in world units on the ground plane. */
export const TRANSPORT = v.object({
  Version: v.optional(v.number(), VERSION),
  Mode: v.optional(v.picklist(WAGON_MODES), 'FollowingPlayer'),
  WorldX: ZERO,
  WorldZ: ZERO,
  HeadingX: ZERO,
  HeadingZ: ONE,
  HorseMode: v.optional(v.picklist(HORSE_MODES), 'WithPlayer'),
  /** 0 if the horse has no position of its own. */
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

/** Parks the wagon. The horse stays where it is. */
export function parkWagon(record: HorseWagonRecord, worldX: number, worldZ: number, yaw: number): void {
  const [headingX, , headingZ] = facing(yaw);
  Object.assign(record, {
    Version: VERSION,
    Mode: 'Deployed',
    WorldX: worldX,
    WorldZ: worldZ,
    HeadingX: headingX,
    HeadingZ: headingZ,
    WagonStabled: false,
  } satisfies Partial<HorseWagonRecord>);
}

/** Parks the wagon and sets the horse's mode. */
export function deploy(
  record: HorseWagonRecord,
  worldX: number,
  worldZ: number,
  yaw: number,
  horseMode: HorseMode,
): void {
  parkWagon(record, worldX, worldZ, yaw);
  record.HorseMode = horseMode;
  if (!STANDS_ALONE.includes(horseMode))
    Object.assign(record, { HorseWorldX: 0, HorseWorldZ: 0, HorseHeadingX: 0, HorseHeadingZ: 1 });
  if (horseMode !== 'WithPlayer') record.HorseStabled = false;
}

/** Returns horse and wagon to their owner, also from a stable. */
export function recall(record: HorseWagonRecord): void {
  Object.assign(record, freshTransport());
}

/**
 * Removes the horse's position. A wagon that it was hitched to stays; one in a stable returns to its owner,
 * because it can only be fetched together with the horse.
 */
export function freeHorse(record: HorseWagonRecord): void {
  if (record.HorseMode === 'HitchedToWagon') record.Mode = 'Deployed';
  const { HorseMode, HorseWorldX, HorseWorldZ, HorseHeadingX, HorseHeadingZ } = freshTransport();
  const horse = { HorseMode, HorseWorldX, HorseWorldZ, HorseHeadingX, HorseHeadingZ };
  Object.assign(record, horse, { HorseStabled: false, WagonStabled: false });
}

/** Puts the horse into a stable, with the wagon if that was there. Both have to be fetched there. */
export function stable(record: HorseWagonRecord, worldX: number, worldZ: number, withWagon: boolean): void {
  freeHorse(record);
  Object.assign(record, { HorseWorldX: worldX, HorseWorldZ: worldZ, HorseStabled: true });
  if (withWagon) Object.assign(record, { Mode: 'FollowingPlayer', WagonStabled: true });
}

/** Orders the horse, with its wagon if hitched, to follow or to wait. */
export function command(record: HorseWagonRecord, follow: boolean): void {
  if (record.HorseMode === 'HitchedToWagon') record.Mode = follow ? 'FollowingPlayer' : 'Deployed';
  else record.HorseMode = follow ? 'FollowingPlayer' : 'LooseStationary';
}

export const follows = ({ HorseMode, Mode }: HorseWagonRecord): boolean =>
  HorseMode === 'FollowingPlayer' || (HorseMode === 'HitchedToWagon' && Mode === 'FollowingPlayer');

/** Leaves the horse at a position without the wagon. */
export function leaveHorse(record: HorseWagonRecord, worldX: number, worldZ: number, yaw: number): void {
  const [headingX, , headingZ] = facing(yaw);
  record.HorseMode = 'LooseStationary';
  record.HorseWorldX = worldX;
  record.HorseWorldZ = worldZ;
  record.HorseHeadingX = headingX;
  record.HorseHeadingZ = headingZ;
  record.HorseStabled = false;
}

/** Separates the horse from its wagon, which stays. The horse waits there, or goes on following. */
export function unhitch(record: HorseWagonRecord): void {
  if (record.HorseMode !== 'HitchedToWagon') return;
  const { WorldX, WorldZ, HeadingX, HeadingZ } = record;
  const followed = follows(record);
  leaveHorse(record, WorldX, WorldZ, Math.atan2(HeadingX, HeadingZ));
  record.Mode = 'Deployed';
  command(record, followed);
}

const HORSE = templateNamed('Horse').index;
export const isHorse = ({ templateIndex }: ItemRecord): boolean => templateIndex === HORSE;
export const hasHorse = ({ items }: Entity): boolean => items.some(isHorse);

export interface HorseView {
  /** Horse and wagon stay where they were left. */
  readonly persistence?: boolean;
  readonly hasHorse?: boolean;
  readonly transport?: Transport;
  readonly horseMode?: HorseMode;
  readonly wagonMode?: WagonMode;
  readonly horseStabled?: boolean;
}

/** The horse's state for display. */
export function horseWhereabouts(view?: HorseView | null): 'with' | 'waiting' | 'stabled' {
  if (!view?.persistence || !view.hasHorse || view.transport === 'Horse' || view.transport === 'Cart')
    return 'with';
  const { horseMode, wagonMode, horseStabled } = view;
  if (horseMode === 'FollowingPlayer') return 'with';
  if (horseMode === 'HitchedToWagon') return wagonMode === 'FollowingPlayer' ? 'with' : 'waiting';
  if (horseMode === 'LooseStationary') return 'waiting';
  return horseStabled ? 'stabled' : 'with';
}

/**
 * Whether the horse accompanies the player on a long journey: if it is ridden or follows. One that was told to wait
 * stays. `follows` is the player's setting for transport that follows.
 */
export const comesAlong = (view: HorseView, isInReach: boolean, follows: boolean): boolean =>
  view.hasHorse === true &&
  isInReach &&
  (view.transport !== 'Foot' || (follows && horseWhereabouts(view) === 'with'));
