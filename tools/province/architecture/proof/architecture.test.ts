import { describe, expect, test } from 'vitest';
import type { ScenePart } from '../../../../src/assets/records';
import { buildDungeonBlocks, buildModels, buildTownBlocks } from '../index';
import { findGap, type PlacedPart, solidsOf, Walk } from './walk';

const models = buildModels();

/** What is wrong with a closed place: everything in it must be reached from where one comes in. */
function faults(parts: readonly PlacedPart[]): string[] {
  const world = solidsOf(parts, models);
  const all = parts.flatMap(({ part }) => part.markers);
  const enter = all.find(({ kind }) => kind === 'enter' || kind === 'start');
  if (!enter) return ['no way in'];
  const walk = new Walk(world, enter.position);
  // Ladders join places that no step reaches.
  for (const bottom of all.filter(({ kind }) => kind === 'ladderBottom')) {
    const top = all.find(({ kind, value }) => kind === 'ladderTop' && value === bottom.value);
    if (top && walk.reaches(bottom.position)) walk.goOn(top.position);
  }
  const found = all
    .filter(({ position }) => !walk.reaches(position))
    .map(({ kind, position }) => `${kind} at ${position.map((v) => v.toFixed(1))} is out of reach`);
  for (const { doors, portals } of parts.map(({ part }) => part)) {
    for (const { position } of portals) {
      if (!walk.reaches(position, 0.9)) found.push(`portal at ${position} is out of reach`);
    }
    for (const { hinge } of doors) {
      if (!walk.reaches(hinge, 1)) found.push(`door at ${hinge.map((v) => v.toFixed(1))} is out of reach`);
    }
  }
  const gap = findGap(world, walk.places);
  return gap ? [...found, gap] : found;
}

const interiors = new Map<ScenePart, string>();
for (const block of buildTownBlocks()) {
  for (const { interior, data } of block.buildings) {
    if (!interiors.has(interior))
      interiors.set(interior, `${block.name}, building type ${data.buildingType}`);
  }
}

describe('one gets everywhere', () => {
  test.each([...interiors])('inside: %#', (interior, name) => {
    expect(faults([{ part: interior, position: [0, 0, 0], yaw: 0 }]), name).toEqual([]);
  });
  test.each(buildDungeonBlocks().map((block) => [block.name, block] as const))('%s', (_, { scene }) => {
    expect(faults([{ part: scene, position: [0, 0, 0], yaw: 0 }])).toEqual([]);
  });
});
