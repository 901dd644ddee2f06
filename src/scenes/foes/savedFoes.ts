/** Foes, what flies and what lies about, as a save keeps them: places are told from a point that never moves. */

import type { Fighter } from '../../combat/battlefield';
import type { Missile } from '../../combat/missiles';
import type { Json } from '../../core/saveSection';
import type { MutableVec3, Vec3 } from '../../core/units';
import { loadCharacter, writeCharacter } from '../../rules/character/savedCharacter';
import type { SpellRecord } from '../../rules/entity';
import { FOES } from '../../rules/foes/foeTable';
import { makeArrows } from '../../rules/items/makeItem';
import { loadItems } from '../../rules/items/readItem';
import { normalizeSpellRecord } from '../../rules/magic/spellRecord';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';
import { isPassing } from './roadParty';

type JsonRecord = { readonly [key: string]: Json };

const plain = (value: unknown): Json => JSON.parse(JSON.stringify(value)) as Json;
const placed = (point: Vec3, anchor: Vec3): Json =>
  point.map((value, axis) => Math.round((value - anchor[axis]!) * 1000) / 1000);

const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const numberOf = (value: unknown, otherwise = 0): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;
const listOf = (value: unknown): readonly JsonRecord[] =>
  Array.isArray(value) ? (value as unknown[]).filter(isRecord) : [];

function vector(value: unknown): MutableVec3 | null {
  if (!Array.isArray(value) || value.length !== 3) return null;
  const parts = value.map((part) => numberOf(part, Number.NaN));
  return parts.every(Number.isFinite) ? (parts as MutableVec3) : null;
}

const unplaced = (value: unknown, anchor: Vec3): MutableVec3 | null => {
  const point = vector(value);
  return point && [point[0] + anchor[0], point[1] + anchor[1], point[2] + anchor[2]];
};

/** Foes of quests come and go with their quest, guards with the need for them, travellers with the hour. */
export const QUEST_FOE = 'quest:';
const belongsHere = (foe: Foe) =>
  foe.dead || (!foe.ai.ourSide && !foe.key.startsWith(QUEST_FOE) && !isPassing(foe));

export function writeFoes(stage: FightStage, anchor: Vec3, minutes: number): JsonRecord {
  const keyOf = (fighter: Fighter) =>
    fighter === stage.player ? 'player' : (stage.foes.find(({ ai }) => ai === fighter)?.key ?? '');
  return {
    at: minutes,
    foes: stage.foes.filter(belongsHere).map((foe) => ({
      key: foe.key,
      entity: writeCharacter(foe.entity),
      feet: placed(foe.feet, anchor),
      yaw: foe.yaw,
      detected: foe.ai.detected,
      fights: foe.ai.target ? keyOf(foe.ai.target) : '',
      yielded: foe.yielded,
      calmed: foe.ai.calmed,
      diedAt: foe._diedAt,
      loot: plain(foe.loot),
    })),
    piles: [...stage.piles.all]
      .filter(({ unsaved }) => !unsaved)
      .map((pile) => ({
        key: pile.key,
        owner: pile.owner,
        label: pile.label,
        record: pile.record,
        at: placed(pile.position, anchor),
        items: plain(pile.items),
      })),
    missiles: stage.missiles.flying.map(({ position, velocity, owner, load, age }) => ({
      at: placed(position, anchor),
      velocity: [...velocity],
      owner: keyOf(owner),
      load: plain(load),
      age,
    })),
  };
}

/** What is still known of a scene; null when nobody was there, or too long ago. */
export function readKept(raw: Json | undefined, since: number): JsonRecord | null {
  return isRecord(raw) && numberOf(raw['at'], -Infinity) >= since ? raw : null;
}

/** Brings back what a save or an earlier visit has left; what cannot be read stays away. */
export async function loadFoes(stage: FightStage, raw: JsonRecord, anchor: Vec3): Promise<void> {
  for (const pile of listOf(raw['piles'])) {
    const at = unplaced(pile['at'], anchor);
    if (!at) continue;
    stage.piles.seedPile(loadItems(pile['items']), at, {
      key: String(pile['key']),
      owner: String(pile['owner']),
      label: typeof pile['label'] === 'string' ? pile['label'] : null,
      record: typeof pile['record'] === 'number' ? pile['record'] : null,
    });
  }
  const foes = listOf(raw['foes']).flatMap((saved) => {
    const entity = loadCharacter(saved['entity']);
    const feet = unplaced(saved['feet'], anchor);
    const known = entity && FOES.some(({ id }) => id === entity.careerIndex);
    return known && feet ? [{ saved, entity, feet }] : [];
  });
  await stage.prepare(foes.map(({ entity }) => entity.careerIndex));
  if (stage.closed) return;
  const fighters = new Map<string, Fighter>([['player', stage.player]]);
  for (const { saved, entity, feet } of foes) {
    const loot = loadItems(saved['loot']);
    const foe = stage.add(entity, feet, numberOf(saved['yaw']), String(saved['key']), loot);
    if (saved['yielded'] === true) stage.mercy.yield(foe, false);
    foe.ai.calmed = saved['calmed'] === true;
    foe._diedAt = typeof saved['diedAt'] === 'number' ? saved['diedAt'] : null;
    fighters.set(foe.key, foe.ai);
  }
  for (const { saved } of foes) {
    const target = fighters.get(String(saved['fights']));
    const foe = stage.foes.find(({ key }) => key === saved['key']);
    if (foe && !foe.dead && target && saved['detected'] === true) foe.ai.struckBy(target, 0, stage);
  }
  for (const saved of listOf(raw['missiles'])) {
    const missile = readMissile(saved, anchor, fighters);
    if (missile) stage.missiles.add(missile);
  }
}

function readMissile(
  saved: JsonRecord,
  anchor: Vec3,
  fighters: ReadonlyMap<string, Fighter>,
): Missile | null {
  const position = unplaced(saved['at'], anchor);
  const velocity = vector(saved['velocity']);
  const owner = fighters.get(String(saved['owner']));
  const load = saved['load'];
  if (!position || !velocity || !owner || !isRecord(load)) return null;
  const common = { position, velocity, owner, age: numberOf(saved['age']), spent: false };
  if (load['kind'] === 'arrow') {
    const [bow] = loadItems([load['bow'] ?? null]);
    return bow
      ? { ...common, load: { kind: 'arrow', bow, arrow: makeArrows(1), draw: numberOf(load['draw'], 1) } }
      : null;
  }
  const spell = normalizeSpellRecord(load['spell']);
  return spell ? { ...common, load: { kind: 'spell', spell: spell as SpellRecord } } : null;
}
