/** Adds foes at a scene's markers, and loot to its containers. */

import type { Marker, PlacedFlat } from '../../assets/records';
import { isInDeepWater } from '../../combat/foes/enemySteering';
import { MASTER_OF_PLACE } from '../../core/codes/foes';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { giveRank } from '../../rules/foes/captains';
import { createFoe } from '../../rules/foes/createFoe';
import { dangerOf, drawAnyFoe, drawFoe, drawMaster, encounterPlaceOf } from '../../rules/foes/encounters';
import { containerName, holdsThings } from '../../rules/items/containerFlats';
import { makeByName } from '../../rules/items/makeItem';
import { STORED } from '../../rules/items/pack';
import { findFor, rollLoot } from '../../rules/loot/lootTables';
import { readSetting } from '../../systems/settings/settings';
import type { InnerScene } from '../innerScene';
import type { Scene } from '../scene';
import type { Found } from '../stagedGroup';
import type { FightStage } from './fightStage';
import { IN_CHESTS } from './itemPiles';

/** The row of the loot table for each record of the loot archive. */
const HOLDS: readonly string[] = [
  'heap',
  'chest',
  'chest',
  'heap',
  'crypt',
  'crypt',
  'heap',
  'heap',
  'wardrobe',
  'household',
  'library',
  'larder',
];
/** Records for remains and chests. */
const BODIES: readonly number[] = [4, 5];
const CHESTS: readonly number[] = [1, 2];
/**
 * The best chest is within this distance in metres of the master's position, and is drawn for a higher level.
 */
const GUARDED_WITHIN_M = 14;
const GUARDED_LEVELS = 3;
/** A place is filled again after this many days. */
const REFILL_DAYS = 30;

/** From this player level and this fraction of the way in, some foes are `seasoned`. */
const SEASONED_MIN_LEVEL = 4;
const SEASONED_MIN_DEPTH = 0.5;
const SEASONED_CHANCE = 0.12;

const isInner = (scene: Scene): scene is InnerScene => scene.mode !== 'exterior';

/** The danger of a scene's place; 0 except in dungeons. */
export const dangerIn = (scene: Scene): number =>
  isInner(scene) && scene.mode === 'dungeon' ? dangerOf(encounterPlaceOf(scene.location)) : 0;

const apart = (a: Vec3, b: Vec3) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);

/** Adds the foes and loot of a dungeon. */
export async function populate(
  stage: FightStage,
  scene: Scene,
  level: number,
  minutes: number,
): Promise<void> {
  if (!isInner(scene)) return;
  const { mapId } = scene.location.mapTableData;
  const random = seededRandom(mapId + Math.floor(minutes / 1440 / REFILL_DAYS) * 7919);
  // Only dungeons have foes and free loot. Furniture in houses has an owner.
  if (scene.mode !== 'dungeon') return;
  const place = encounterPlaceOf(scene.location);
  const isDeep = ({ position }: { readonly position: Vec3 }) => isInDeepWater(stage, position);
  // In flooded caves, some rooms are dry. Swimmers would sink into their floor.
  const markers = [...scene.markers()].filter(
    (marker) => marker.what.kind === 'foe' && (place !== 'flooded' || isDeep(marker)),
  );
  const door = scene.arrival(0).position;
  const fromDoor = ({ position }: { readonly position: Vec3 }) => apart(position, door);
  const farthest = Math.max(1, ...markers.map(fromDoor));
  const rules = masterAmong(markers, fromDoor);
  const isVaried = place !== 'start' && readSetting('World', 'VariedDungeonMonsters');
  const foes = markers.map((marker, index) => {
    const depth = fromDoor(marker) / farthest;
    const home = place !== 'flooded' && isDeep(marker) ? 'water' : place;
    const entity =
      (marker === rules ? drawMaster(home, level, random) : null) ??
      (marker.what.value >= 0
        ? createFoe(marker.what.value, level, random)
        : isVaried
          ? drawAnyFoe(home, level, random)
          : drawFoe(home, level, random, depth));
    const isSeasoned =
      level >= SEASONED_MIN_LEVEL && depth > SEASONED_MIN_DEPTH && random() < SEASONED_CHANCE;
    if (isSeasoned && !entity.rank && !entity.grown) giveRank(entity, 'seasoned');
    return { ...marker, entity, key: `foe${index}` };
  });
  await stage.prepare(foes.map(({ entity }) => entity.careerIndex));
  if (stage.life.over) return;
  // Both are added in the same step: if the player leaves before, neither exists.
  fillChests(stage, scene, { level, random, guardedAt: rules?.position ?? null });
  for (const { entity, position, yaw, key } of foes)
    stage.add(entity, { feet: position, yaw, key, owner: 'place' });
}

/** The master's marker: the one marked as such, or the one farthest from the entrance. */
function masterAmong<M extends Found<Marker>>(
  markers: readonly M[],
  fromDoor: (marker: M) => number,
): M | null {
  const free = markers.filter(({ what }) => what.value < 0);
  const marked = free.find(({ what }) => what.value === MASTER_OF_PLACE);
  return (
    marked ?? free.reduce<M | null>((far, one) => (far && fromDoor(far) > fromDoor(one) ? far : one), null)
  );
}

interface Filling {
  readonly level: number;
  readonly random: () => number;
  readonly owner?: string;
  /** Position of a guard, near which the best chest is. */
  readonly guardedAt?: Vec3 | null;
}

/** Adds loot to all chests, cupboards and heaps of a scene. */
export function fillChests(
  stage: FightStage,
  scene: InnerScene,
  { level, random, owner = IN_CHESTS, guardedAt = null }: Filling,
): void {
  const holders = [...scene.flats()].filter(({ what }) => holdsThings(what));
  const near = ({ what, position }: Found<PlacedFlat>) =>
    guardedAt && what.archive === LOOT_ARCHIVE && CHESTS.includes(what.record)
      ? apart(position, guardedAt)
      : Infinity;
  const best = holders.reduce<Found<PlacedFlat> | null>(
    (nearest, one) => (near(one) < (nearest ? near(nearest) : GUARDED_WITHIN_M) ? one : nearest),
    null,
  );
  const stored = new Set(stage.piles.ofOwner(STORED).map(({ key }) => key));
  for (const [index, holder] of holders.entries()) {
    const { what, position } = holder;
    const key = `chest${index}`;
    const isLoot = what.archive === LOOT_ARCHIVE;
    const isBody = isLoot && BODIES.includes(what.record);
    const find = { ...findFor(stage.player.entity, stage.danger), level };
    const items =
      holder === best
        ? rollLoot('hoard', { ...find, level: level + GUARDED_LEVELS }, random)
        : rollLoot((isLoot && HOLDS[what.record]) || 'chest', find, random);
    // The first dungeon always has a sword, because the player starts without a weapon.
    const blade = isBody && encounterPlaceOf(scene.location) === 'start' ? makeByName('Shortsword') : null;
    if (blade && !items.some(({ templateIndex }) => templateIndex === blade.templateIndex)) items.push(blade);
    if (stored.has(key)) continue;
    stage.piles.seedPile(items, position, {
      key,
      owner,
      // Houses refill their chests, which would delete the player's things.
      noStore: owner !== IN_CHESTS,
      label: containerName(what),
      radius: 0.5,
      height: 0.9,
    });
  }
}
