/** The record of a character's needs. */

import type { Entity } from '../entity';
import type { SurvivalRecord } from '../lifeRecords';

type Numbers = Exclude<keyof SurvivalRecord, 'notes'>;

function freshRecord(now: number): SurvivalRecord {
  return {
    lastAte: now,
    thirst: 0,
    wet: 0,
    sleepDebt: 0,
    awakeSince: now,
    exposure: 0,
    fed: 0,
    drunk: 0,
    rotMinutes: 0,
    rotDays: 0,
    notes: {},
  };
}

const NUMBERS = Object.keys(freshRecord(0)).filter((field): field is Numbers => field !== 'notes');

/** Returns the entity's record. Creates a missing one and repairs invalid fields. Called every frame. */
export function ensureSurvival(entity: Pick<Entity, 'survival'>, now = 0): SurvivalRecord {
  if (typeof entity.survival !== 'object' || entity.survival === null || Array.isArray(entity.survival)) {
    entity.survival = freshRecord(now);
    return entity.survival;
  }
  const record = entity.survival;
  record.notes ??= {};
  for (let at = 0; at < NUMBERS.length; at++) {
    const field = NUMBERS[at]!;
    if (!Number.isFinite(record[field])) record[field] = freshRecord(now)[field];
  }
  return record;
}
