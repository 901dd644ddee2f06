/** Hunger, thirst, sleep and weather: the record in which a character's needs are kept. */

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

/** Answers a usable record for an entity, mending or making the one it has. */
export function ensureSurvival(entity: Pick<Entity, 'survival'>, now = 0): SurvivalRecord {
  const fresh = freshRecord(now);
  if (typeof entity.survival !== 'object' || entity.survival === null || Array.isArray(entity.survival)) {
    entity.survival = fresh;
    return fresh;
  }
  const record = entity.survival;
  record.notes ??= {};
  for (const [field, value] of Object.entries(fresh)) {
    if (typeof value === 'number' && !Number.isFinite(record[field as Numbers]))
      record[field as Numbers] = value;
  }
  return record;
}
