/** Who lives behind a scene's markers, and what lies in its chests. */

import { LOOT_ARCHIVE } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { createFoe } from '../../rules/foes/createFoe';
import { drawFoe, type EncounterPlace } from '../../rules/foes/encounters';
import { makeByName } from '../../rules/items/makeItem';
import { rollLoot } from '../../rules/loot/lootTables';
import { t } from '../../text/textManager';
import type { InnerScene } from '../innerScene';
import type { Scene } from '../scene';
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
const HEAPS: readonly number[] = [0, 3, 4, 5, 6, 7];
/** Days after which a place has filled again: another draw, other people. */
const SEASON_DAYS = 30;

const isInner = (scene: Scene): scene is InnerScene => scene.mode !== 'exterior';

/** Where a new life begins, its first foes are those that one can beat. */
const placeOf = (scene: InnerScene): EncounterPlace =>
  scene.marked('start') && scene.plan.parts.length === 1
    ? 'start'
    : (scene.location.mapTableData.dungeonType ?? 'start');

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
  fillChests(stage, scene, level, random);
  const markers = [...scene.markers()].filter(({ what }) => what.kind === 'foe');
  const door = scene.arrival(0).position;
  const farthest = Math.max(1, ...markers.map(({ position }) => apart(position, door)));
  const place = placeOf(scene);
  const foes = markers.map((marker, index) => {
    const depth = apart(marker.position, door) / farthest;
    const id = marker.what.value >= 0 ? marker.what.value : drawFoe(place, level, random, depth);
    return { ...marker, entity: createFoe(id, level, random), key: `foe${index}` };
  });
  await stage.prepare(foes.map(({ entity }) => entity.careerIndex));
  if (stage.closed) return;
  for (const { entity, position, yaw, key } of foes) stage.add(entity, position, yaw, key);
}

/** Puts something into every chest, cupboard and heap of a scene. */
export function fillChests(
  stage: FightStage,
  scene: InnerScene,
  level: number,
  random: () => number,
  owner = 'chests',
): void {
  let index = 0;
  for (const { what, position } of scene.flats()) {
    if (what.archive !== LOOT_ARCHIVE) continue;
    const key = `chest${index++}`;
    const isBody = BODIES.includes(what.record);
    const items = rollLoot(HOLDS[what.record] ?? 'chest', { level }, random);
    // Whoever wakes with nothing finds the blade of the last one who tried.
    if (isBody && placeOf(scene) === 'start') items.push(makeByName('Shortsword'));
    stage.piles.seedPile(items, position, {
      key,
      owner,
      label: HEAPS.includes(what.record) ? null : t('combat.chest'),
      radius: 0.5,
      height: 0.9,
    });
  }
}
