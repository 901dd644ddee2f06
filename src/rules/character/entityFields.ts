/** Schema of a saved character or foe, field by field. A missing or wrong field takes a default. */

import * as v from 'valibot';
import { isRecord } from '../../core/loose';
import { list, moment, partly, prepared, retired, type Schema, whole } from '../../core/schema';
import {
  ATTRIBUTES,
  type Attributes,
  type Career,
  type Entity,
  SKILLS,
  SOCIAL_GROUPS,
  TOLERATED,
} from '../entity';
import { FOES } from '../foes/foeTable';
import { lightKind } from '../items/lights';
import { savedItems } from '../items/readItem';
import { CRIMES } from '../law/law';
import { affixRow } from '../loot/affixes';
import { ITEM_SETS } from '../loot/itemSets';
import { EFFECT_KINDS } from '../magic/effectKeys';
import { savedSpell } from '../magic/spellRecord';

/**
 * Rejects NaN and both infinities but sets no range: -5 or 2.5 passes, so limits such as health
 * staying below maxHealth are not checked here.
 */
const any = v.pipe(v.number(), v.finite());
/**
 * The 0 replaces only undefined or an absent key. A null or a string such as '3' still fails,
 * because nothing is converted.
 */
const number = v.optional(any, 0);
/**
 * An absent time reads as minute 0, so this suits fields where that early a time does no harm;
 * `needsMinute` is for the others.
 */
const minute = v.optional(moment('minutes'), 0);
/** Without it, `ensureSurvival` takes the present time: since minute 0 everybody would have starved. */
const needsMinute = v.optional(moment('minutes'), Number.NaN);
const text = v.optional(v.string(), '');
/**
 * Absent means false. A 0 or 1 is not turned into a boolean and fails.
 */
const flag = v.optional(v.boolean(), false);
const skill = v.picklist(SKILLS);
/**
 * An empty array passes, but an absent one fails unless the field wraps this in an optional, as
 * `gifts` does and `learned` does not.
 */
const texts = v.array(v.string());
/**
 * For maps with open keys, such as factions: any string key passes and each value goes through
 * `entry`. Where the keys form a fixed list, `partly` is used.
 */
const byName = <const S extends v.GenericSchema>(entry: S) => v.record(v.string(), entry);
const attributes = partly(ATTRIBUTES, any);

/** Defaults for a class that a save has lost. */
export const NO_CAREER: Career = {
  name: '',
  attributes: Object.fromEntries(ATTRIBUTES.map((attribute) => [attribute, 50])) as Attributes,
  primarySkills: [],
  majorSkills: [],
  minorSkills: [],
  hitPointsPerLevel: 8,
  tolerances: {},
  expertIn: [],
  forbids: [],
};

/** The game's own classes have more fields, which character creation uses. */
const career = prepared(
  v.looseObject({
    name: v.string(),
    attributes: prepared(
      v.object(
        Object.fromEntries(ATTRIBUTES.map((name) => [name, any])) as Record<keyof Attributes, typeof any>,
      ),
      (raw) => ({ ...NO_CAREER.attributes, ...(raw as object) }),
    ),
    primarySkills: v.array(skill),
    majorSkills: v.array(skill),
    minorSkills: v.array(skill),
    hitPointsPerLevel: any,
    abilityFlagsAndSpellPointsBitfield: v.exactOptional(any),
    attackModifierFlags: v.exactOptional(any),
    tolerances: partly(
      TOLERATED,
      v.picklist(['normal', 'Resistant', 'Immune', 'LowTolerance', 'CriticalWeakness']),
    ),
    expertIn: v.array(skill),
    forbids: texts,
  }),
  (raw) => (isRecord(raw) ? { ...NO_CAREER, ...raw } : raw),
);

/**
 * `minutesLeft` may be null but must be present. The `exactOptional` fields are the reverse: the
 * key may be absent, but a null or an explicit undefined fails. Keys not listed here are dropped
 * on reading, so a new property of an effect needs a line here to survive a load.
 */
const effect = v.object({
  kind: v.picklist(EFFECT_KINDS),
  source: text,
  name: text,
  magnitude: any,
  minutesLeft: v.nullable(any),
  stat: v.exactOptional(v.picklist(ATTRIBUTES)),
  target: v.exactOptional(v.string()),
  statMods: v.exactOptional(attributes),
  by: v.exactOptional(v.string()),
  since: v.exactOptional(moment('minutes')),
  ended: v.exactOptional(v.boolean()),
});

/**
 * `mobileType` has to be an id in `FOES`, so removing a foe from that table makes saved revenants
 * of its kind fail. `lair` and `notice` must be present even when null, while an absent `rank`
 * reads as 1, the lowest allowed.
 */
const revenant = v.object({
  mobileType: v.picklist(FOES.map(({ id }) => id)),
  gender: v.optional(v.picklist(['male', 'female']), 'male'),
  felled: text,
  lives: v.exactOptional(v.boolean()),
  felledAt: minute,
  rank: v.optional(whole(1, 10), 1),
  dueAt: minute,
  out: flag,
  outAt: number,
  learned: texts,
  lair: v.nullable(v.object({ px: any, py: any })),
  lairKnown: flag,
  notice: v.nullable(v.picklist(['slew', 'festered', 'deserted'])),
  defeated: flag,
  broodedTo: minute,
});

/**
 * `onProbation` is either true or absent; a saved false fails. An absent `joinedAt` becomes 0, but
 * `reviewedAt` and `promotedAt` stay absent, so later code can tell that they were never set.
 */
const membership = v.object({
  guild: v.string(),
  rank: number,
  joinedAt: minute,
  reviewedAt: v.exactOptional(moment('minutes')),
  promotedAt: v.exactOptional(moment('minutes')),
  onProbation: v.exactOptional(v.literal(true)),
  gifts: v.exactOptional(texts),
});

/**
 * The order matters: the transform runs only once the check has found the kind, which is what
 * makes the `!` sound. Time left is capped at what the kind lasts: with a kind lasting 120
 * minutes, a saved 500 becomes 120 and 45 stays 45. A light with 0 minutes fails.
 */
const light = v.pipe(
  v.object({
    kind: any,
    minutesLeft: v.pipe(any, v.gtValue(0)),
    burning: flag,
    inPack: v.exactOptional(v.literal(true)),
  }),
  v.check(({ kind }) => lightKind(kind) !== undefined),
  v.transform((saved) => ({
    ...saved,
    minutesLeft: Math.min(lightKind(saved.kind)!.lasts, saved.minutesLeft),
  })),
);

/** Worn items know their own slots, so `equip` is not saved. */
type SavedEntity = Omit<Entity, 'equip' | 'attributes' | 'skills'> & {
  /**
   * `Entity` requires the full set, but a save may hold only some, so the gaps have to be filled
   * before the result can serve as an `Entity`.
   */
  attributes: Partial<Entity['attributes']>;
  skills: Partial<Entity['skills']>;
};

/**
 * The `-?` demands a schema for each key, even those optional in `Entity`, so a new field there
 * does not compile until it is listed here. Undefined is excluded from the types because
 * `savedEntity` makes each field optional itself.
 */
const FIELDS: { readonly [Field in keyof SavedEntity]-?: Schema<Exclude<SavedEntity[Field], undefined>> } = {
  isPlayer: v.boolean(),
  birthmark: any,
  name: v.string(),
  gender: v.picklist(['male', 'female']),
  race: v.string(),
  career,
  careerIndex: any,
  attackModifierFlags: any,
  affinity: v.string(),
  level: any,
  rank: any,
  stature: any,
  grown: any,
  attributes,
  skills: partly(SKILLS, any),
  skillUses: partly(SKILLS, any),
  risen: v.array(skill),
  levelingSystem: v.picklist(['classic', 'ulmenreach']),
  levelProgress: any,
  levelRollUp: any,
  levelRaised: attributes,
  readyToLevelUp: v.boolean(),
  currentLevelUpSkillSum: any,
  startingLevelUpSkillSum: any,
  face: any,
  backStory: texts,
  avoidsHit: any,
  reputation: partly(SOCIAL_GROUPS, any),
  factionReputation: byName(any),
  health: any,
  maxHealth: any,
  fatigue: any,
  maxFatigue: any,
  magicka: any,
  maxMagicka: any,
  activeEffects: v.array(effect),
  specialisation: v.string(),
  conflux: v.object({ conflux: number, confluxUntil: minute, element: number, castAt: retired }),
  masterSkills: v.object({ on: flag, mastered: v.array(skill) }),
  racialOverride: v.object({
    kind: v.picklist(['vampire', 'werewolf', 'wereboar']),
    transformed: v.exactOptional(v.boolean()),
    immuneParalysis: v.exactOptional(v.boolean()),
    ended: v.exactOptional(v.boolean()),
    since: v.exactOptional(moment('minutes')),
    fedAt: minute,
    changedAt: v.exactOptional(moment('minutes')),
    clan: v.exactOptional(v.number()),
  }),
  racialOverridePending: v.picklist(['vampire', 'werewolf', 'wereboar']),
  timeToBecomeVampireOrWerebeast: moment('minutes'),
  spells: list(savedSpell, 500),
  lastSpell: v.string(),
  leadsLeft: v.boolean(),
  isArmed: v.boolean(),
  items: savedItems(2000),
  wagonItems: savedItems(2000),
  atSmiths: savedItems(2000),
  gold: any,
  light,
  forge: v.object({
    essence: number,
    patterns: v.array(
      v.pipe(
        v.string(),
        v.check((id) => affixRow(id) !== undefined),
      ),
    ),
    kin: v.exactOptional(v.picklist(ITEM_SETS.map(({ key }) => key))),
  }),
  revenants: v.array(revenant),
  survival: v.object({
    lastAte: needsMinute,
    thirst: number,
    wet: number,
    sleepDebt: number,
    awakeSince: needsMinute,
    exposure: number,
    fed: number,
    drunk: number,
    rotMinutes: number,
    rotDays: number,
    notes: byName(v.unknown()),
  }),
  standing: v.object({
    challengeAt: byName(moment('minutes')),
    graceUntil: byName(moment('minutes')),
    penance: byName(moment('minutes')),
    pardons: byName(moment('minutes')),
    warned: byName(moment('minutes')),
    released: byName(moment('minutes')),
  }),
  legal: byName(
    v.object({ reputation: number, charges: v.array(v.picklist(CRIMES.map(({ crime }) => crime))) }),
  ),
  upkeep: v.object({
    fedAt: minute,
    bond: number,
    wear: number,
    horse: v.exactOptional(any),
    breath: v.exactOptional(any),
    blown: v.exactOptional(v.boolean()),
  }),
  guilds: v.array(membership),
  _enchantMods: byName(any),
};

/**
 * Absent top-level fields stay absent: without `upkeep` there is none in the result, while an
 * `upkeep` lacking only `wear` gets 0 for it. Unknown top-level keys are kept unchecked, unlike
 * those inside the nested objects. Building the object from entries loses the field types, hence
 * the casts.
 */
export const savedEntity = v.looseObject(
  Object.fromEntries(
    Object.entries(FIELDS).map(([name, schema]) => [name, v.optional(schema as v.GenericSchema)]),
  ),
) as unknown as Schema<Partial<SavedEntity>>;
