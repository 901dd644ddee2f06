/** Foes, what flies and what lies about, as a save keeps them: places are told from a point that never moves. */

import type { Fighter } from '../../combat/battlefield';
import type { Missile } from '../../combat/missiles';
import {
  boundedOf,
  isNumber,
  isRecord,
  type Loose,
  numberOf,
  recordOf,
  recordsOf,
  textOf,
} from '../../core/loose';
import type { Json } from '../../core/saveSection';
import type { MutableVec3, Vec3 } from '../../core/units';
import { loadCharacter, writeCharacter } from '../../rules/character/savedCharacter';
import type { SpellRecord } from '../../rules/entity';
import { FOES } from '../../rules/foes/foeTable';
import { makeArrows } from '../../rules/items/makeItem';
import { loadItems } from '../../rules/items/readItem';
import { normalizeSpellRecord } from '../../rules/magic/spellRecord';
import type { FightStage } from './fightStage';
import type { Foe, FoeQuest } from './foe';
import { isOwner } from './foeOwner';
import { DROPPED, HEAP_RECORD, type ItemPile, restingPlace } from './itemPiles';

type SavedPile = Pick<ItemPile, 'key' | 'owner' | 'label' | 'record' | 'items'> & { readonly position: Vec3 };
type JsonRecord = { readonly [key: string]: Json };

const plain = (value: unknown): Json => JSON.parse(JSON.stringify(value)) as Json;
const placed = (point: Vec3, anchor: Vec3): Json =>
  point.map((value, axis) => Math.round((value - anchor[axis]!) * 1000) / 1000);

function vector(value: unknown): MutableVec3 | null {
  if (!Array.isArray(value) || value.length !== 3) return null;
  const parts = value.map((part) => numberOf(part, Number.NaN));
  return parts.every(Number.isFinite) ? (parts as MutableVec3) : null;
}

const unplaced = (value: unknown, anchor: Vec3): MutableVec3 | null => {
  const point = vector(value);
  return point && [point[0] + anchor[0], point[1] + anchor[1], point[2] + anchor[2]];
};

/** Whoever lies wounded beside the player is no body of this place. */
const belongsHere = (foe: Foe): boolean => foe.saved || (foe.dead && foe.owner !== 'companion');

export function writeFoes(stage: FightStage, anchor: Vec3, minutes: number): JsonRecord {
  const keyOf = (fighter: Fighter) =>
    fighter === stage.player ? 'player' : (stage.foes.find(({ ai }) => ai === fighter)?.key ?? '');
  return {
    at: minutes,
    foes: stage.foes.filter(belongsHere).map((foe) => ({
      key: foe.key,
      owner: foe.owner,
      quest: foe.quest && { ...foe.quest },
      site: foe.site,
      archive: foe.figure?.archive ?? null,
      size: foe.figure?.scale ?? 1,
      entity: writeCharacter(foe.entity),
      feet: placed(foe.feet, anchor),
      yaw: foe.yaw,
      detected: foe.ai.detected,
      fights: foe.ai.target ? keyOf(foe.ai.target) : '',
      stance: foe.stance,
      calmed: foe.ai.calmed,
      ourSide: foe.ai.ourSide,
      team: foe.ai.team,
      feuds: foe.ai.feuds,
      diedAt: foe._diedAt,
      game: foe.isGame,
      loot: plain(foe.loot),
    })),
    piles: [...[...stage.piles.all].filter(({ unsaved }) => !unsaved), ...thrownThings(stage)].map(
      (pile) => ({
        key: pile.key,
        owner: pile.owner,
        label: pile.label,
        record: pile.record,
        at: placed(pile.position, anchor),
        items: plain(pile.items),
      }),
    ),
    missiles: stage.missiles.flying
      .filter(({ load }) => load.kind !== 'thrown')
      .map(({ position, velocity, owner, load, age }) => ({
        at: placed(position, anchor),
        velocity: [...velocity],
        owner: keyOf(owner),
        load: plain(load),
        age,
      })),
  };
}

/** What is still in the air as one saves or leaves lies on the ground afterwards. */
const thrownThings = ({ missiles, stage }: FightStage): SavedPile[] =>
  missiles.flying.flatMap(({ load, position }, index) =>
    load.kind === 'thrown'
      ? {
          key: `thrown${index}`,
          owner: DROPPED,
          label: null,
          record: HEAP_RECORD,
          position: restingPlace(stage.collider, position),
          items: [load.item],
        }
      : [],
  );

/** What is still known of a scene; null when nobody was there, or too long ago. */
export function readKept(raw: Json | undefined, since: number): Loose | null {
  return isRecord(raw) && (numberOf(raw['at'], -Infinity) >= since || isAwaited(raw)) ? raw : null;
}

/** Whether a quest waits for somebody there: then nobody else moves in. */
export const isAwaited = (kept: Json): boolean =>
  recordsOf(recordOf(kept)['foes']).some((foe) => foe['owner'] === 'quest' && foe['diedAt'] === null);

/** The quest that somebody in a save belongs to. */
function questOf(raw: unknown): FoeQuest | null {
  const { uid, symbol } = recordOf(raw);
  return isNumber(uid) && typeof symbol === 'string' ? { uid, symbol } : null;
}

function takeUp(foe: Foe, saved: Loose, { mercy }: FightStage): void {
  const { ai, figure } = foe;
  foe.saved = true;
  foe._diedAt = isNumber(saved['diedAt']) ? saved['diedAt'] : null;
  foe.isGame = saved['game'] === true;
  ai.calmed = saved['calmed'] === true;
  ai.ourSide = saved['ourSide'] === true;
  ai.team = isNumber(saved['team']) ? saved['team'] : null;
  ai.feuds = saved['feuds'] === true;
  if (figure) figure.scale = boundedOf(saved['size'], 0.2, 5, 1);
  if (saved['stance'] === 'yielded') mercy.yield(foe, false);
  else if (saved['stance'] === 'waits') mercy.hold(foe);
}

/** Lays down again what a save or an earlier visit has left lying about. */
export function loadPiles(stage: FightStage, raw: Loose, anchor: Vec3): void {
  for (const pile of recordsOf(raw['piles'])) {
    const at = unplaced(pile['at'], anchor);
    if (!at) continue;
    stage.piles.seedPile(loadItems(pile['items']), at, {
      key: String(pile['key']),
      owner: String(pile['owner']),
      label: typeof pile['label'] === 'string' ? pile['label'] : null,
      record: typeof pile['record'] === 'number' ? pile['record'] : null,
    });
  }
}

/** Brings back whoever was there, and what was in the air; what cannot be read stays away. */
export async function loadFoes(stage: FightStage, raw: Loose, anchor: Vec3): Promise<void> {
  const foes = recordsOf(raw['foes']).flatMap((saved) => {
    const entity = loadCharacter(saved['entity']);
    const feet = unplaced(saved['feet'], anchor);
    const known = entity && FOES.some(({ id }) => id === entity.careerIndex);
    const archive = isNumber(saved['archive']) ? saved['archive'] : undefined;
    return known && feet ? [{ saved, entity, feet, archive }] : [];
  });
  await Promise.all([
    stage.prepare(foes.map(({ entity }) => entity.careerIndex)),
    stage.stage.art.showArchives(foes.flatMap(({ archive }) => archive ?? [])),
  ]);
  if (stage.life.over) return;
  const fighters = new Map<string, Fighter>([['player', stage.player]]);
  for (const { saved, entity, feet, archive } of foes) {
    const foe = stage.add(entity, {
      feet,
      yaw: numberOf(saved['yaw']),
      key: String(saved['key']),
      owner: isOwner(saved['owner']) ? saved['owner'] : 'wanderer',
      quest: questOf(saved['quest']),
      site: textOf(saved['site']),
      loot: loadItems(saved['loot']),
      ...(archive === undefined ? {} : { archive }),
    });
    takeUp(foe, saved, stage);
    fighters.set(foe.key, foe.ai);
  }
  for (const { saved } of foes) {
    const target = fighters.get(String(saved['fights']));
    const foe = stage.foes.find(({ key }) => key === saved['key']);
    if (foe && !foe.dead && target && saved['detected'] === true) foe.ai.struckBy(target, 0, stage);
  }
  for (const saved of recordsOf(raw['missiles'])) {
    const missile = readMissile(saved, anchor, fighters);
    if (missile) stage.missiles.add(missile);
  }
}

function readMissile(saved: Loose, anchor: Vec3, fighters: ReadonlyMap<string, Fighter>): Missile | null {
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
