/*
 * Checks that the generated province is consistent in itself, without writing any file. The
 * pictures, models and blocks are built once when the module loads, and the tests look things up
 * in them by id or name. One test follows the references from models, blocks and wilderness
 * layouts, another measures the surfaces of houses for sale against the texture swaps, and the
 * last plans places and counts the portals into and out of their dungeons.
 */
import { vec3 } from 'gl-matrix';
import { expect, it } from 'vitest';
import { texName } from '../../../src/assets/classic/textureFile';
import type { ScenePart } from '../../../src/assets/records';
import { BUILDING, CLIMATE, DUNGEON, LOCATION } from '../../../src/core/codes/places';
import { SOUND } from '../../../src/core/codes/sounds';
import { WILDERNESS_LAYOUT_NAMES, wildernessLayout } from '../../../src/land/wilderness/catalogue';
import { isFurniture } from '../../../src/rules/property/furnishings';
import { retextureSets } from '../../../src/rules/property/retextureSets';
import { architecture, art } from '../makers';
import type { PlaceRequest } from '../parts';

const pictures = new Map(art.listPictures().map(({ name, records }) => [name, records]));
/**
 * Records count from 0, so a picture with 3 records has 0 to 2. An unknown archive has none and
 * fails for any record.
 */
const hasPicture = (archive: number, record: number) => record < (pictures.get(texName(archive)) ?? 0);
const models = architecture.buildModels();
const towns = new Map(architecture.buildTownBlocks().map((block) => [block.name, block]));
const dungeons = new Map(architecture.buildDungeonBlocks().map((block) => [block.name, block]));

it('every image, model and sound that the province refers to exists', () => {
  // Collects the gaps instead of stopping at the first, so that one run lists them all, and
  // repeated ones once.
  const missing = new Set<string>();
  for (const [id, { subMeshes }] of models) {
    for (const { textureArchive, textureRecord } of subMeshes) {
      if (!hasPicture(textureArchive, textureRecord))
        missing.add(`model ${id}: texture ${textureArchive}/${textureRecord}`);
    }
  }
  const sounds = new Set<number>(Object.values(SOUND));
  // Checks one scene; the name only tells in the message where the gap is.
  const look = (name: string, scene: ScenePart) => {
    for (const { modelId } of [...scene.models, ...scene.doors]) {
      if (!models.has(modelId)) missing.add(`${name}: model ${modelId}`);
    }
    for (const { archive, record } of scene.flats) {
      if (!hasPicture(archive, record)) missing.add(`${name}: flat ${archive}/${record}`);
    }
    for (const action of scene.actions) {
      // Sound 0 means that the action is silent.
      if (action.sound !== 0 && !sounds.has(action.sound)) missing.add(`${name}: sound ${action.sound}`);
    }
  };
  for (const [name, block] of towns) {
    look(name, block.scenery);
    for (const building of block.buildings) {
      look(name, building.exterior);
      look(name, building.interior);
    }
  }
  for (const [name, block] of dungeons) look(name, block.scene);
  for (const name of WILDERNESS_LAYOUT_NAMES) {
    for (const { modelId } of wildernessLayout(name).objects) {
      // Wilderness objects may have no model, and those are passed over here.
      if (modelId !== undefined && !models.has(modelId)) missing.add(`${name}: model ${modelId}`);
    }
  }
  expect([...missing]).toEqual([]);
});

/**
 * Floor, ceiling and walls; the letters are also the keys of the wish given to `retextureSets`.
 */
type Side = 'f' | 'c' | 'w';
/** Square metres of a texture from which it covers a floor, ceiling or walls, and not only beams or stairs. */
const LARGE_M2 = 25;

/** The textures of large surfaces in a scene that face up, down or aside. */
function largeSurfaces({ models: placed }: ScenePart, side: Side): readonly string[] {
  // Areas add up over the whole scene, so many small triangles can make a large surface, and a
  // model placed twice counts twice.
  const areas = new Map<string, number>();
  for (const { modelId } of placed) {
    if (isFurniture(modelId)) continue;
    const { positions, normals, indices, subMeshes } = models.get(modelId)!;
    for (const { textureArchive, textureRecord, startIndex, primitiveCount } of subMeshes) {
      const texture = `${textureArchive}_${textureRecord}`;
      // `startIndex` counts indices but `primitiveCount` counts triangles, hence the factor of 3.
      for (let at = startIndex; at < startIndex + primitiveCount * 3; at += 3) {
        const [a, b, c] = [0, 1, 2].map((corner) => {
          const from = indices[at + corner]! * 3;
          return vec3.fromValues(positions[from]!, positions[from + 1]!, positions[from + 2]!);
        }) as [vec3, vec3, vec3];
        // The upward part of the first corner's normal stands for the whole triangle. The limit of
        // 0.7 lies about 45 degrees from the vertical.
        const up = normals[indices[at]! * 3 + 1]!;
        if ((up > 0.7 ? 'f' : up < -0.7 ? 'c' : 'w') !== side) continue;
        // Half the length of the cross product of two edges. `b` and `c` are overwritten with the
        // edges before `a` receives the product, so `a` is still the corner when both are
        // subtracted.
        const area = vec3.length(vec3.cross(a, vec3.sub(b, b, a), vec3.sub(c, c, a))) / 2;
        areas.set(texture, (areas.get(texture) ?? 0) + area);
      }
    }
  }
  return [...areas].flatMap(([texture, area]) => (area > LARGE_M2 ? [texture] : []));
}

it.each(['f', 'c', 'w'] as const)(
  'a new style for one surface (%s) changes it in every house for sale',
  (side) => {
    const swaps = retextureSets(null, { [side]: 'keep' }, true)!;
    const forSale = [...towns.values()]
      .flatMap(({ buildings }) => buildings)
      .filter(({ data }) => data.buildingType === BUILDING.HouseForSale);
    // Without a house for sale the loop below would check nothing and pass.
    expect(forSale.length).toBeGreaterThan(0);
    for (const { interior } of forSale) {
      for (const other of ['f', 'c', 'w'] as const) {
        const changed = largeSurfaces(interior, other).filter((texture) => swaps.has(texture));
        // On the chosen side every large texture must have a swap, on the other two none. A
        // texture that is large on both a floor and a wall would therefore fail.
        expect(changed).toEqual(other === side ? largeSurfaces(interior, other) : []);
      }
    }
  },
);

/**
 * The wishes of the cases below are laid over this plain ruin, so they name only what differs.
 */
const place: PlaceRequest = {
  name: 'Somewhere',
  locationType: LOCATION.Ruin,
  dungeonType: null,
  climate: CLIMATE.Woodlands,
  size: 1,
  port: false,
  waterSide: null,
  walled: false,
  capital: false,
  startingDungeon: false,
  seed: 3,
};

it.each([
  ...Object.entries(DUNGEON).map(([name, dungeonType]) => ({ name, dungeonType })),
  { name: 'the first dungeon', dungeonType: DUNGEON.HumanStronghold, startingDungeon: true },
  {
    name: 'under a city',
    dungeonType: DUNGEON.HumanStronghold,
    locationType: LOCATION.City,
    size: 6,
    walled: true,
    capital: true,
  },
])('a dungeon can be entered and left: $name', ({ name: _, ...wish }) => {
  // The case's name is taken out first, or it would replace the name of the place.
  const { exterior, dungeon } = architecture.planPlace({ ...place, ...wish });
  // Gathers what can be seen outdoors: the scenery and the outsides of buildings. Interiors are
  // left out, so an entrance hidden in a house would not count.
  const above = exterior.exteriorData.blockNames.flatMap((name) => {
    const block = towns.get(name);
    return block ? [block.scenery, ...block.buildings.map((building) => building.exterior)] : [];
  });
  const ways = (scenes: readonly (ScenePart | undefined)[], to: string) =>
    scenes.flatMap((scene) => scene?.portals.filter((portal) => portal.to === to) ?? []).length;
  // Exactly one way down: none would close the dungeon, and two would make the entrance ambiguous.
  expect(ways(above, 'dungeon')).toBe(1);
  // The way out must lie in the one block marked as the start; a portal elsewhere in the dungeon
  // does not satisfy the test.
  const start = dungeon?.blocks.filter(({ start }) => start) ?? [];
  expect(start.length).toBe(1);
  expect(
    ways(
      start.map(({ name }) => dungeons.get(name)?.scene),
      'outside',
    ),
  ).toBeGreaterThan(0);
});
