/** The people, places and items of a quest that a player shares, so that a friend's game has the same ones. */

import * as v from 'valibot';
import { PERSON_LOOKS } from '../../core/codes/people';
import { isRecord } from '../../core/loose';
import { amount, count, line, list, readStrict, text, whole } from '../../core/schema';
import type { ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import type { QuestDefinition } from '../script/definition';
import type { QuestTables } from '../script/tables';
import { Quest, type QuestCommons } from './quest';
import type { QuestResource } from './resources';
import { makeTasks, unplacedFoes } from './setUp';

const name = line(120);
const code = text(200);
/** Factions and coats may be negative: none. */
const number = whole(-1, Number.MAX_SAFE_INTEGER);
const sex = v.picklist(['male', 'female']);
const figure = amount(1_000_000_000);

const site = v.object({
  siteType: v.picklist(['Building', 'Dungeon', 'Town']),
  mapId: count(Number.MAX_SAFE_INTEGER),
  buildingKey: number,
  buildingName: name,
  family: v.exactOptional(name),
  buildingType: v.exactOptional(number),
  owner: v.exactOptional(number),
  locationName: name,
  regionName: name,
  daysAway: figure,
});

const THING = v.variant('kind', [
  v.object({ kind: v.literal('Place'), symbol: code, siteDetails: site }),
  v.object({
    kind: v.literal('Person'),
    symbol: code,
    npc: code,
    name,
    sex,
    looks: v.exactOptional(v.object({ look: v.picklist(PERSON_LOOKS), coat: number })),
    faction: number,
    occupation: name,
    isIndividualNPC: v.boolean(),
    isQuestor: v.boolean(),
    home: v.nullable(site),
  }),
  v.object({ kind: v.literal('Item'), symbol: code, record: v.unknown(), gold: v.nullable(figure) }),
  v.object({ kind: v.literal('Foe'), symbol: code, type: number, typeName: name, name, sex, count: figure }),
  v.object({ kind: v.literal('Clock'), symbol: code, length: figure }),
]);

const SET_UP = v.object({
  key: code,
  /** Differs if the players have different versions of the script. */
  script: number,
  questor: code,
  regionName: name,
  things: list(THING, 200),
});
export type SharedSetUp = v.InferOutput<typeof SET_UP>;

function sumOf({ tasks }: QuestDefinition): number {
  const text = tasks.flatMap(({ symbol, lines }) => [symbol, ...lines.map((line) => line.text)]).join('\n');
  return [...text].reduce((sum, letter) => (Math.imul(sum, 31) + letter.charCodeAt(0)) >>> 0, 7);
}

/** Null if the quest has something that no friend's game would accept. */
export function setUpOf(quest: Quest): SharedSetUp | null {
  const { definition, questor, regionName, resources } = quest;
  const things = [...resources.values()].map((thing) => {
    // The friend may share it with others.
    if (thing.kind === 'Person') return { ...thing, npc: thing.likeness ?? thing.npc };
    if (thing.kind !== 'Item') return thing;
    // Items from others are refused if they belong to a quest.
    const { questItem: _, ...record } = thing.record;
    return { ...thing, record };
  });
  // Without the fields that change: those are parts of the news.
  return readSetUp({ key: definition.key, script: sumOf(definition), questor, regionName, things });
}

export const readSetUp = (raw: unknown): SharedSetUp | null => readStrict(SET_UP, raw) ?? null;

/** Null if it does not fit the script of this game. */
export function questFrom(
  { key, script, questor, regionName, things }: SharedSetUp,
  uid: number,
  definition: QuestDefinition,
  commons: QuestCommons,
  tables: QuestTables,
): Quest | null {
  if (definition.key !== key || sumOf(definition) !== script) return null;
  const quest = new Quest(uid, definition, commons, tables);
  quest.questor = questor;
  quest.regionName = regionName;
  for (const declared of definition.resources) {
    const thing = things.find(({ symbol, kind }) => symbol === declared.symbol && kind === declared.kind);
    const resource = thing && resourceOf(thing, uid);
    if (!resource) return null;
    quest.resources.set(resource.symbol, resource);
  }
  makeTasks(quest);
  return quest;
}

function resourceOf(thing: SharedSetUp['things'][number], uid: number): QuestResource | null {
  switch (thing.kind) {
    case 'Place':
      return thing;
    case 'Person': {
      const { npc } = thing;
      // People whom a quest has created are named after it.
      const isCreated = npc.endsWith(`:${thing.symbol}`);
      return {
        ...thing,
        npc: isCreated ? `${uid}:${thing.symbol}` : npc,
        ...(isCreated ? { likeness: npc } : {}),
        at: null,
        marker: -1,
        hidden: false,
        destroyed: false,
        muted: false,
        companion: false,
      };
    }
    case 'Item': {
      const read = isRecord(thing.record) ? readItemRecord(thing.record) : null;
      const record: ItemRecord | null = read && { ...read, questItem: true };
      return record && { ...thing, record, at: null, marker: -1, permanent: false };
    }
    case 'Foe':
      return { ...thing, ...unplacedFoes() };
    case 'Clock':
      return { ...thing, endsAt: null };
  }
}
