/** Saves and loads the foes, missiles and item piles of a scene. Positions are relative to a fixed point. */

import * as v from 'valibot';
import type { Fighter } from '../../combat/battlefield';
import type { Missile } from '../../combat/missiles';
import type { Written } from '../../core/saveSection';
import { flag, list, moment, retired, type Value, within } from '../../core/schema';
import type { MutableVec3, Vec3 } from '../../core/units';
import { savedEntity } from '../../rules/character/entityFields';
import { loadCharacter, writeCharacter } from '../../rules/character/savedCharacter';
import { FOES } from '../../rules/foes/foeTable';
import { makeArrows } from '../../rules/items/makeItem';
import { DROPPED } from '../../rules/items/pack';
import { loadItems, savedItem, savedItems } from '../../rules/items/readItem';
import { savedSpell } from '../../rules/magic/spellRecord';
import { WILD_KEY } from '../exterior/wildStage';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';
import { OWNERS } from './foeOwner';
import { HEAP_RECORD, HOUSEHOLD, type ItemPile, restingPlace } from './itemPiles';
import { STUCK_REACH } from './missileSprites';
import { MAX_STUCK, stuckMissilePile } from './stuckMissilePile';

const point = v.tuple([v.number(), v.number(), v.number()]);
const text = v.optional(v.string(), '');
const number = v.optional(v.number(), 0);

/** A scene in a save. Positions are relative to a fixed point. */
export const savedScene = v.object({
  /** Game minute at which the player left it. */
  at: moment('minutes'),
  /** Map pixel of that fixed point: the player may return from another side. */
  pixel: v.optional(v.tuple([v.number(), v.number()])),
  foes: v.optional(
    list(
      v.object({
        key: v.string(),
        owner: v.optional(v.picklist(Object.keys(OWNERS) as (keyof typeof OWNERS)[]), 'wanderer'),
        quest: v.nullable(v.object({ uid: v.number(), symbol: v.string() })),
        site: text,
        archive: v.nullable(v.number()),
        size: v.optional(within(0.2, 5), 1),
        entity: savedEntity,
        feet: point,
        yaw: number,
        detected: flag(),
        /** Key of its target. */
        fights: text,
        /** Key of the last attacker, who gets the kill if the foe dies of poison. */
        hurtBy: text,
        stance: v.optional(v.picklist(['free', 'waits', 'yielded', 'leaves']), 'free'),
        yielded: retired,
        calmed: flag(),
        ourSide: flag(),
        team: v.nullable(v.number()),
        feuds: flag(),
        /** Sight radius in metres. Older saves lack it. */
        sight: v.exactOptional(v.number()),
        diedAt: v.nullable(moment('minutes')),
        game: flag(),
        loot: savedItems(100),
      }),
      100,
    ),
  ),
  piles: list(
    v.object({
      key: v.string(),
      owner: v.string(),
      label: v.nullable(v.string()),
      record: v.nullable(v.number()),
      noStore: flag(),
      at: point,
      items: savedItems(200),
    }),
    100,
  ),
  /** Arrows that stick, with the direction in which they flew. */
  stuck: list(v.object({ at: point, along: point }), MAX_STUCK),
  missiles: list(
    v.object({
      at: point,
      velocity: point,
      owner: v.string(),
      load: v.variant('kind', [
        v.object({ kind: v.literal('arrow'), bow: savedItem, draw: v.optional(v.number(), 1) }),
        v.object({ kind: v.literal('spell'), spell: savedSpell }),
      ]),
      age: number,
    }),
    100,
  ),
});
export type SavedScene = Written<Value<typeof savedScene>>;
type SavedFoe = NonNullable<SavedScene['foes']>[number];
type SavedMissile = SavedScene['missiles'][number];

type LyingPile = Pick<ItemPile, 'key' | 'owner' | 'label' | 'record' | 'noStore' | 'items'> & {
  readonly position: Vec3;
};

const plain = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T;
const placed = ([x, y, z]: Vec3, anchor: Vec3): [number, number, number] => {
  const rounded = (value: number) => Math.round(value * 1000) / 1000;
  return [rounded(x - anchor[0]), rounded(y - anchor[1]), rounded(z - anchor[2])];
};
const unplaced = (from: Vec3, anchor: Vec3): MutableVec3 => [
  from[0] + anchor[0],
  from[1] + anchor[1],
  from[2] + anchor[2],
];

/** A spared foe is on its way out of the scene. Quests still need theirs. */
const isLeaving = ({ owner, stance }: Pick<Foe, 'owner' | 'stance'>): boolean =>
  stance === 'leaves' && owner !== 'quest';

/** Companions are not part of the scene, even when wounded. */
const belongsHere = (foe: Foe): boolean =>
  foe.dead ? foe.saved || foe.owner !== 'companion' : foe.saved && !isLeaving(foe);

export function writeFoes(stage: FightStage, anchor: Vec3, minutes: number): SavedScene {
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
      entity: writeCharacter(foe.entity) as SavedFoe['entity'],
      feet: placed(foe.feet, anchor),
      yaw: foe.yaw,
      detected: foe.ai.detected,
      fights: foe.ai.target ? keyOf(foe.ai.target) : '',
      hurtBy: foe.hurtBy ? keyOf(foe.hurtBy) : '',
      stance: foe.stance,
      calmed: foe.ai.calmed,
      ourSide: foe.ai.ourSide,
      team: foe.ai.team,
      feuds: foe.ai.feuds,
      sight: foe.ai.sightRadius,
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
        noStore: pile.noStore,
        at: placed(pile.position, anchor),
        items: plain(pile.items),
      }),
    ),
    stuck: [...stage.piles.all].flatMap(({ stuckDir, position: [x, y, z] }) =>
      stuckDir ? { at: placed([x, y + STUCK_REACH, z], anchor), along: plain(stuckDir) } : [],
    ),
    missiles: stage.missiles.flying.flatMap(({ position, velocity, owner, load, age }) =>
      load.kind === 'thrown'
        ? []
        : {
            at: placed(position, anchor),
            velocity: plain(velocity),
            owner: keyOf(owner),
            load: plain(load),
            age,
          },
    ),
  };
}

/** Items that are still in the air become piles on the ground. */
const thrownThings = ({ missiles, stage }: FightStage): LyingPile[] =>
  missiles.flying.flatMap(({ load, position }, index) =>
    load.kind === 'thrown'
      ? {
          key: `thrown${index}`,
          owner: DROPPED,
          label: null,
          record: HEAP_RECORD,
          noStore: false,
          position: restingPlace(stage.collider, position),
          items: [load.item],
        }
      : [],
  );

function takeUp(foe: Foe, saved: SavedFoe, { mercy }: FightStage): void {
  const { ai, figure } = foe;
  foe.saved = true;
  foe._diedAt = saved.diedAt;
  foe.isGame = saved.game;
  ai.calmed = saved.calmed;
  ai.ourSide = saved.ourSide;
  ai.team = saved.team;
  ai.feuds = saved.feuds;
  ai.sightRadius = saved.sight ?? ai.sightRadius;
  if (figure) figure.scale = saved.size;
  if (saved.stance === 'yielded') mercy.yield(foe, false);
  else if (saved.stance === 'waits') mercy.hold(foe);
}

/** Adds the saved piles. */
export function loadPiles(stage: FightStage, { piles }: SavedScene, anchor: Vec3): void {
  for (const { items, at, ...wishes } of piles) {
    // Older saves allow storing in strangers' chests, which are refilled after some days.
    const noStore = wishes.noStore || wishes.owner === HOUSEHOLD;
    // In older saves, the heaps of a ruin have no sprite: the ruin itself showed them.
    const isInRuin = wishes.label === null && wishes.owner.startsWith(WILD_KEY);
    const record = wishes.record ?? (isInRuin ? HEAP_RECORD : null);
    stage.piles.seedPile(loadItems(items), unplaced(at, anchor), { ...wishes, record, noStore });
  }
}

/**
 * Adds the saved foes, missiles and stuck arrows. `locate` returns the fixed point's current position, which can change
 * while textures load.
 */
export async function loadFoes(
  stage: FightStage,
  { foes: known = [], missiles, stuck }: SavedScene,
  locate: () => Vec3,
): Promise<void> {
  const foes = known.flatMap((saved) => {
    // Older saves have spared foes, too. They would attack again.
    if (isLeaving(saved) && saved.diedAt === null) return [];
    // The arena clears its sand between two visits. Here instead of in `writeFoes`, as older saves have bodies on it.
    if (saved.owner === 'arena') return [];
    const entity = loadCharacter(saved.entity);
    return entity && FOES.some(({ id }) => id === entity.careerIndex) ? [{ saved, entity }] : [];
  });
  await Promise.all([
    stage.prepare(foes.map(({ entity }) => entity.careerIndex)),
    stage.stage.art.showArchives(foes.flatMap(({ saved }) => saved.archive ?? [])),
  ]);
  if (stage.life.over) return;
  const anchor = locate();
  const fighters = new Map<string, Fighter>([['player', stage.player]]);
  for (const { saved, entity } of foes) {
    const { key, owner, quest, site, yaw, archive } = saved;
    const foe = stage.add(entity, {
      feet: unplaced(saved.feet, anchor),
      yaw,
      key,
      owner,
      quest,
      site,
      loot: loadItems(saved.loot),
      ...(archive === null ? {} : { archive }),
    });
    takeUp(foe, saved, stage);
    fighters.set(foe.key, foe.ai);
  }
  for (const { saved } of foes) {
    const target = fighters.get(saved.fights);
    const foe = stage.foes.find(({ key }) => key === saved.key);
    if (foe) foe.hurtBy = fighters.get(saved.hurtBy) ?? null;
    if (foe && !foe.dead && target && saved.detected) foe.ai.struckBy(target, 0, stage);
  }
  for (const { at, along } of stuck)
    stuckMissilePile(stage.piles, unplaced(at, anchor), along, makeArrows(1));
  for (const saved of missiles) {
    const owner = fighters.get(saved.owner);
    if (owner) stage.missiles.add(missileOf(saved, owner, anchor));
  }
}

function missileOf({ at, velocity, age, load }: SavedMissile, owner: Fighter, anchor: Vec3): Missile {
  return {
    position: unplaced(at, anchor),
    velocity: [...velocity],
    owner,
    age,
    spent: false,
    load: plain(load.kind === 'arrow' ? { ...load, arrow: makeArrows(1) } : load) as Missile['load'],
  };
}
