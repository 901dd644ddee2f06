/** Who lives behind a scene's markers, and what lies in its chests. */

import type { Marker, PlacedFlat } from '../../assets/records';
import { MASTER_OF_PLACE } from '../../core/codes/foes';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { raise } from '../../rules/foes/captains';
import { createFoe } from '../../rules/foes/createFoe';
import { dangerOf, meetAnybody, meetFoe, meetMaster, placeUnder } from '../../rules/foes/encounters';
import { holdsThings } from '../../rules/items/containerFlats';
import { makeByName } from '../../rules/items/makeItem';
import { rollLoot } from '../../rules/loot/lootTables';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import type { InnerScene } from '../innerScene';
import type { Scene } from '../scene';
import type { Found } from '../stagedGroup';
import type { FightStage } from './fightStage';

/** What lies in each record of the loot archive, by the rows of the loot table. */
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
/** Somebody's last remains, and heaps on the floor; the others are chests and furniture. */
const BODIES: readonly number[] = [4, 5];
const CHESTS: readonly number[] = [1, 2];
const HEAPS: readonly number[] = [0, 3, 4, 5, 6, 7];
/** Metres around whoever rules a place in which the best chest stands, and the levels by which it is better. */
const GUARDED = 14;
const BETTER = 3;
/** Days after which a place has filled again: another draw, other people. */
const SEASON_DAYS = 30;

/** From this level of the visitor, and this share of the way in, now and then somebody is above their kind. */
const SEASONED_FROM = 4;
const DEEP = 0.5;
const SEASONED = 0.12;

const isInner = (scene: Scene): scene is InnerScene => scene.mode !== 'exterior';

/** How much worse than others a place is. */
export const dangerIn = (scene: Scene): number =>
  isInner(scene) && scene.mode === 'dungeon' ? dangerOf(placeUnder(scene.location)) : 0;

const apart = (a: Vec3, b: Vec3) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);

/** Fills a scene that nobody has been in for long. */
export async function populate(
  stage: FightStage,
  scene: Scene,
  level: number,
  minutes: number,
): Promise<void> {
  if (!isInner(scene)) return;
  const { mapId } = scene.location.mapTableData;
  const random = seededRandom(mapId + Math.floor(minutes / 1440 / SEASON_DAYS) * 7919);
  // What stands in houses belongs to somebody.
  if (scene.mode !== 'dungeon') return;
  const markers = [...scene.markers()].filter(({ what }) => what.kind === 'foe');
  const door = scene.arrival(0).position;
  const fromDoor = ({ position }: { readonly position: Vec3 }) => apart(position, door);
  const farthest = Math.max(1, ...markers.map(fromDoor));
  const place = placeUnder(scene.location);
  const rules = masterAmong(markers, fromDoor);
  const isVaried = place !== 'start' && readSetting('World', 'VariedDungeonMonsters');
  const foes = markers.map((marker, index) => {
    const depth = fromDoor(marker) / farthest;
    const entity =
      (marker === rules ? meetMaster(place, level, random) : null) ??
      (marker.what.value >= 0
        ? createFoe(marker.what.value, level, random)
        : isVaried
          ? meetAnybody(place, level, random)
          : meetFoe(place, level, random, depth));
    const isSeasoned = level >= SEASONED_FROM && depth > DEEP && random() < SEASONED;
    if (isSeasoned && !entity.rank && !entity.grown) raise(entity, 'seasoned');
    return { ...marker, entity, key: `foe${index}` };
  });
  await stage.prepare(foes.map(({ entity }) => entity.careerIndex));
  if (stage.life.over) return;
  // In the same moment as those who live there: whoever is gone before that has taken nothing.
  fillChests(stage, scene, { level, random, guardedAt: rules?.position ?? null });
  for (const { entity, position, yaw, key } of foes)
    stage.add(entity, { feet: position, yaw, key, owner: 'place' });
}

/** Who rules the place: the one whose seat is marked, or whoever lives farthest from the door. */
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
  /** Where somebody watches over the best of it. */
  readonly guardedAt?: Vec3 | null;
}

/** Puts something into every chest, cupboard and heap of a scene. */
export function fillChests(
  stage: FightStage,
  scene: InnerScene,
  { level, random, owner = 'chests', guardedAt = null }: Filling,
): void {
  const holders = [...scene.flats()].filter(({ what }) => holdsThings(what));
  const near = ({ what, position }: Found<PlacedFlat>) =>
    guardedAt && what.archive === LOOT_ARCHIVE && CHESTS.includes(what.record)
      ? apart(position, guardedAt)
      : Infinity;
  const best = holders.reduce<Found<PlacedFlat> | null>(
    (nearest, one) => (near(one) < (nearest ? near(nearest) : GUARDED) ? one : nearest),
    null,
  );
  for (const [index, holder] of holders.entries()) {
    const { what, position } = holder;
    const key = `chest${index}`;
    const isLoot = what.archive === LOOT_ARCHIVE;
    const isBody = isLoot && BODIES.includes(what.record);
    const find = { level, danger: stage.danger };
    const items =
      holder === best
        ? rollLoot('hoard', { ...find, level: level + BETTER }, random)
        : rollLoot((isLoot && HOLDS[what.record]) || 'chest', find, random);
    // Whoever wakes with nothing finds the blade of the last one who tried.
    const blade = isBody && placeUnder(scene.location) === 'start' ? makeByName('Shortsword') : null;
    if (blade && !items.some(({ templateIndex }) => templateIndex === blade.templateIndex)) items.push(blade);
    stage.piles.seedPile(items, position, {
      key,
      owner,
      label: isLoot && HEAPS.includes(what.record) ? null : t('combat.chest'),
      radius: 0.5,
      height: 0.9,
    });
  }
}
