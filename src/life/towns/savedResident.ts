/** Save schema of a resident who is away with the player and therefore not created from the town's data. */

import * as v from 'valibot';
import { PERSON_LOOKS } from '../../core/codes/people';
import { GENDERS, RACE_KEYS } from '../../core/codes/races';
import { text } from '../../core/schema';
import { JOBS } from './residents';

export const RESIDENT = v.object({
  id: text(40),
  seed: v.optional(v.number(), 0),
  job: v.picklist(JOBS),
  look: v.picklist(PERSON_LOOKS),
  coat: v.optional(v.number(), 0),
  name: v.optional(text(60), ''),
  race: v.optional(v.picklist(RACE_KEYS), 'breton'),
  gender: v.optional(v.picklist(GENDERS), 'male'),
  home: v.exactOptional(v.number()),
  work: v.exactOptional(v.number()),
  homely: v.exactOptional(v.literal(true)),
  from: v.exactOptional(text(60)),
  place: v.exactOptional(v.object({ building: v.number(), flat: v.number() })),
});
