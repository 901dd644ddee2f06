/** Save schema of the family. */

import * as v from 'valibot';
import { PERSON_LOOKS } from '../../core/codes/people';
import { GENDERS } from '../../core/codes/races';
import { amount, moment, text } from '../../core/schema';

export const MEMBER = v.object({
  id: text(40),
  kind: v.picklist(['player', 'resident', 'child']),
  given: text(40),
  surname: v.optional(text(40), ''),
  gender: v.optional(v.picklist(GENDERS), 'male'),
  look: v.picklist(PERSON_LOOKS),
  coat: v.optional(v.number(), 0),
  born: v.optional(moment('days'), 0),
  home: v.nullable(v.object({ town: v.number(), door: v.number() })),
  childDay: v.exactOptional(moment('days')),
  minor: v.exactOptional(v.boolean()),
  kin: v.exactOptional(v.boolean()),
  movedIn: v.exactOptional(v.boolean()),
  died: v.exactOptional(moment('days')),
});

export const BOND = v.object({
  with: text(40),
  name: v.optional(text(80), ''),
  stage: v.picklist(['courting', 'betrothed', 'wed']),
  favour: v.optional(amount(1000), 0),
  asked: v.optional(moment('days'), 0),
  wedding: v.nullable(moment('days')),
});
