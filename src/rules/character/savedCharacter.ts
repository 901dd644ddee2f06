/** Saves and loads a character. Loading repairs what it can instead of refusing the character. */

import { isRecord, type UnknownRecord } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { momentsIn, readSaved, type Unread } from '../../core/schema';
import { ATTRIBUTES, byName, type Entity, SKILLS } from '../entity';
import { migrateItemConditions } from '../items/condition';
import { restoreEquipment } from '../items/equip';
import { SLOT_COUNT } from '../items/equipSlots';
import { returnLightToPack } from '../items/lights';
import { refreshItems } from '../items/refreshItems';
import { renameRarityItems } from '../loot/rarity';
import { CLASSES } from './classes';
import { NO_CAREER, savedEntity } from './entityFields';
import { refreshMaxima } from './vitals';

/** Paths of the fields that hold game minutes. */
export const CHARACTER_TIME_PATHS: readonly string[] = momentsIn(savedEntity).map(([, path]) => path);

/** Fields that never change after creation. */
const IDENTITY_FIELDS = ['name', 'race', 'gender', 'careerIndex', 'backStory'] as const;

export const identityFieldsOf = (character: UnknownRecord<Entity>): UnknownRecord<Entity> => ({
  ...Object.fromEntries(IDENTITY_FIELDS.map((mark) => [mark, character[mark] ?? null])),
  // Characters of earlier versions have none. Their identity must not change.
  ...(character.birthmark === undefined ? {} : { birthmark: character.birthmark }),
});

/** Identifies a character, also in a save. */
export const characterIdentity = (character: UnknownRecord<Entity>): string =>
  JSON.stringify(Object.values(identityFieldsOf(character)));

/** `equip` is left out: each worn item has its slot. */
export function writeCharacter(entity: Entity): Json {
  const { equip: _slots, ...rest } = entity;
  return JSON.parse(JSON.stringify(rest)) as Json;
}

/** Null if `raw` is not an object. Unreadable parts are added to `unread`. */
export function loadCharacter(raw: unknown, unread: Unread[] = []): Entity | null {
  if (!isRecord(raw)) return null;
  const saved = readSaved(savedEntity, raw, unread) ?? {};
  const { careerIndex = -1, maxHealth = 1 } = saved;
  const career = saved.career ?? CLASSES[careerIndex] ?? NO_CAREER;
  const entity: Entity = {
    isPlayer: false,
    name: '',
    gender: 'male',
    race: '',
    skillUses: {},
    fatigue: 1,
    maxFatigue: 1,
    magicka: 0,
    maxMagicka: 0,
    activeEffects: [],
    timeToBecomeVampireOrWerebeast: 0,
    spells: [],
    items: [],
    wagonItems: [],
    ...saved,
    career,
    careerIndex,
    level: Math.max(1, saved.level ?? 1),
    attributes: byName(ATTRIBUTES, (name) => saved.attributes?.[name] ?? career.attributes[name]),
    skills: byName(SKILLS, (name) => saved.skills?.[name] ?? 0),
    maxHealth: Math.max(1, maxHealth),
    health: Math.min(Math.max(1, maxHealth), saved.health ?? maxHealth),
    gold: Math.max(0, Math.floor(saved.gold ?? 0)),
    equip: { slots: new Array<null>(SLOT_COUNT).fill(null) },
  };
  // A foe that was out during the save returns to its lair; otherwise no other one would ever come.
  for (const revenant of entity.revenants ?? []) revenant.out = false;
  for (const items of [entity.items, entity.wagonItems, entity.atSmiths ?? []]) {
    migrateItemConditions(items);
    refreshItems(items);
    renameRarityItems(items);
  }
  returnLightToPack(entity);
  restoreEquipment(entity);
  refreshMaxima(entity);
  return entity;
}
