/** A character as a save keeps it. Loading mends what it finds and never refuses a character that can be mended. */

import { isRecord, type Loose, numberOf, recordOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { ATTRIBUTES, type Attributes, type Career, type Entity, SKILLS, type SpellRecord } from '../entity';
import { readRevenants } from '../foes/revenants';
import { loadStandingTimers } from '../guilds/guilds';
import { migrateItemConditions } from '../items/condition';
import { restoreEquipment } from '../items/equip';
import { SLOT_COUNT } from '../items/equipSlots';
import { readLight } from '../items/lights';
import { loadItems } from '../items/readItem';
import { refreshItems } from '../items/refreshItems';
import { loadLegal } from '../law/law';
import { renameRarityItems } from '../loot/rarity';
import { readForge } from '../loot/reforge';
import { normalizeSpellRecord } from '../magic/spellRecord';
import { CLASSES } from './classes';
import { refreshMaxima } from './vitals';

/** Where a written character holds game minutes. */
export const CHARACTER_MOMENTS: readonly string[] = [
  'activeEffects.*.since',
  'timeToBecomeVampireOrWerebeast',
  'racialOverride.since',
  'racialOverride.fedAt',
  'racialOverride.changedAt',
  'conflux.confluxUntil',
  'conflux.castAt',
  'items.*.timeEffectsLastRerolled',
  'wagonItems.*.timeEffectsLastRerolled',
  'survival.lastAte',
  'survival.awakeSince',
  'upkeep.fedAt',
  'guilds.*.joinedAt',
  'guilds.*.reviewedAt',
  'revenants.*.dueAt',
  'revenants.*.felledAt',
  'revenants.*.broodedTo',
  'standing.challengeAt.*',
  'standing.graceUntil.*',
  'standing.penance.*',
  'standing.pardons.*',
  'standing.warned.*',
];

/** What never changes of a character from its creation on. */
const BIRTHMARKS = ['name', 'race', 'gender', 'careerIndex', 'backStory'] as const;

/** Tells one character from every other, also in a save. */
export const birthmarksOf = (character: Loose<Entity>): string =>
  JSON.stringify(BIRTHMARKS.map((mark) => character[mark] ?? null));

/** Slots are not written: each worn thing knows its own. */
export function writeCharacter(entity: Entity): Json {
  const { equip: _slots, ...rest } = entity;
  return JSON.parse(JSON.stringify(rest)) as Json;
}

type LooseEntity = { readonly [field in keyof Entity]?: unknown };

function numbers<K extends string>(raw: unknown, keys: readonly K[], otherwise: (key: K) => number) {
  const source = recordOf(raw);
  return Object.fromEntries(keys.map((key) => [key, numberOf(source[key], otherwise(key))])) as Record<
    K,
    number
  >;
}

/** What a class lacks when a save has lost it. */
const NO_CAREER: Career = {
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

function loadCareer(raw: unknown, index: number): Career {
  return isRecord(raw) ? { ...NO_CAREER, ...raw } : (CLASSES[index] ?? NO_CAREER);
}

function loadSpells(raw: unknown): SpellRecord[] {
  return (Array.isArray(raw) ? raw : []).flatMap((spell: unknown) => {
    const sound = normalizeSpellRecord(spell);
    return sound ? [{ ...(spell as SpellRecord), ...sound }] : [];
  });
}

const listOr = <T>(value: unknown): T[] => (Array.isArray(value) ? (value as T[]) : []);

export function loadCharacter(raw: unknown): Entity | null {
  if (!isRecord(raw)) return null;
  const saved: LooseEntity = raw;
  const careerIndex = numberOf(saved.careerIndex, -1);
  const career = loadCareer(saved.career, careerIndex);
  const maxHealth = Math.max(1, numberOf(saved.maxHealth, 1));
  const entity: Entity = {
    ...(raw as unknown as Entity),
    name: typeof saved.name === 'string' ? saved.name : '',
    career,
    careerIndex,
    level: Math.max(1, numberOf(saved.level, 1)),
    ...(saved.grown === undefined ? {} : { grown: numberOf(saved.grown, 1) }),
    attributes: numbers(saved.attributes, ATTRIBUTES, (key) => career.attributes[key]) satisfies Attributes,
    skills: numbers(saved.skills, SKILLS, () => 0),
    skillUses: recordOf(saved.skillUses),
    maxHealth,
    health: Math.min(maxHealth, numberOf(saved.health, maxHealth)),
    maxFatigue: numberOf(saved.maxFatigue, 1),
    fatigue: numberOf(saved.fatigue, 1),
    maxMagicka: numberOf(saved.maxMagicka, 0),
    magicka: numberOf(saved.magicka, 0),
    gold: Math.max(0, Math.floor(numberOf(saved.gold, 0))),
    timeToBecomeVampireOrWerebeast: numberOf(saved.timeToBecomeVampireOrWerebeast, 0),
    activeEffects: listOr<Entity['activeEffects'][number]>(saved.activeEffects).filter(
      (effect) => isRecord(effect) && typeof effect.kind === 'string' && Number.isFinite(effect.magnitude),
    ),
    spells: loadSpells(saved.spells),
    light: readLight(saved.light),
    ...(saved.forge ? { forge: readForge(saved.forge) } : {}),
    ...(saved.revenants ? { revenants: readRevenants(saved.revenants) } : {}),
    items: loadItems(saved.items),
    wagonItems: loadItems(saved.wagonItems),
    equip: { slots: new Array<null>(SLOT_COUNT).fill(null) },
  };
  if (isRecord(saved.standing)) loadStandingTimers(entity, saved.standing);
  if (saved.legal !== undefined) entity.legal = loadLegal(saved.legal);
  for (const items of [entity.items, entity.wagonItems]) {
    migrateItemConditions(items);
    refreshItems(items);
    renameRarityItems(items);
  }
  restoreEquipment(entity);
  refreshMaxima(entity);
  return entity;
}
