/*
 * Builds interiors from a fresh model store and proves on a navigation mesh that people in them
 * can be reached. The placed models of a part are merged into one triangle list, and the ways are
 * read from the mesh built of it. One test searches a way from the entrance of a palace to its
 * people, the other only asks whether a point in a dungeon is walkable.
 */
import { expect, test } from 'vitest';
import type { ScenePart } from '../../../../src/assets/records';
import { exportNavmesh, navmeshBuild } from '../../../../src/physics/navmeshBuild';
import { NavWays } from '../../../../src/physics/navWays';
import { builtAbode } from '../dungeon/built/abode';
import { DungeonBuilder } from '../dungeon/dungeonBuilder';
import { THEMES } from '../dungeon/themes';
import { palace } from '../interiors/palace';
import { placed } from '../kit/mesh';
import { ModelStore } from '../stage';

/** The ways from a point, for which doors are open. */
function waysOf(store: ModelStore, part: ScenePart, from: readonly [number, number, number]): NavWays {
  const corners: number[] = [];
  const indices: number[] = [];
  for (const { modelId, position, yaw } of part.models) {
    const { positions, indices: own } = store.models.get(modelId)!;
    // Indices count from a model's own first vertex, so they are shifted by the vertices gathered
    // before it: after a model with 24 vertices, index 0 becomes 24.
    const first = corners.length / 3;
    for (let at = 0; at < positions.length; at += 3)
      corners.push(...placed([positions[at]!, positions[at + 1]!, positions[at + 2]!], position, yaw));
    for (const index of own) indices.push(first + index);
  }
  return NavWays.read(exportNavmesh(navmeshBuild(corners, indices, { floor: -20, anchor: from })));
}

test.each([0xc35e, 0xc36a, 0xc36c, 0xc370])('all people at the court of %i can be reached', (town) => {
  const store = new ModelStore();
  const part = palace(store, 'palace', town);
  const door = part.markers.find(({ kind }) => kind === 'enter')!.position;
  const ways = waysOf(store, part, door);
  const people = part.flats.filter(({ person }) => (person?.factionId ?? 0) > 0);
  const corners = new Float32Array(192);
  // A result of 0 counts as no way. The searches can share one buffer because its content is not
  // read here.
  const lost = people.filter(({ position }) => ways.findWay(door, position, corners) === 0);
  expect(lost).toEqual([]);
});

test('a person of the story who lives in a dungeon can be reached', () => {
  const d = new DungeonBuilder(new ModelStore(), 'abode', THEMES[0]);
  builtAbode(d);
  const part = d.finish();
  const [x, y, z] = part.markers.at(-1)!.position;
  expect(waysOf(d.store, part, [x, 0, 2]).isWalkable(x, z)).toBe(true);
  expect(y).toBe(0);
});
