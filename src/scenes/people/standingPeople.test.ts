import { expect, test, vi } from 'vitest';
import { PEOPLE } from '../../core/codes/people';
import { CLIMATE } from '../../core/codes/places';
import { PEOPLE_ARCHIVE } from '../../core/codes/textures';
import type { MutableVec3 } from '../../core/units';
import { residentOf } from '../../life/towns/resident';
import type { Resident } from '../../life/towns/residents';
import type { Figure } from '../../render/types';
import { AT_ORIGIN } from '../placing';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import type { StagedGroup } from '../stagedGroup';
import { type Thing, Things } from '../things';
import { Creatures } from './creatures';
import { type Part, partsOf, StandingPeople } from './standingPeople';

const barman: Part = {
  look: 'servantMan',
  coat: 0,
  factionId: 0,
  nameSeed: 1,
  sits: false,
  spot: 'bar',
  yaw: 0,
  locate: () => [0, 0, 0],
};
const guest: Part = { ...barman, sits: true, spot: 'seat', nameSeed: 2, locate: () => [5, 0, 0] };

const release = vi.fn();
const emptyMesh = { positions: [], normals: [], uvs: [], indices: [], subMeshes: [] };

async function room(isShunned = false) {
  const art = {
    renderer: {
      createFigure: () => ({ pose: 'stand', opacity: 1, release: () => {} }) as unknown as Figure,
      // biome-ignore lint/correctness/useYield: there is nothing to wait for.
      *createStatics() {
        return { release };
      },
    },
    data: { mesh: () => emptyMesh },
    showArchives: async () => {},
  };
  const collider = { raycast: () => Infinity };
  const stage = { art, collider, things: new Things(), creatures: new Creatures(), body: { radius: 0.3 } };
  const people = new StandingPeople(
    stage as unknown as Stage,
    { location: null } as Scene,
    { streetsShunned: () => isShunned } as SceneHost,
  );
  await people.show(
    new Map([
      ['barman', barman],
      ['guest', guest],
    ]),
  );
  const live = (seconds: number, player: MutableVec3) => {
    for (let left = seconds; left > 0; left -= 0.05) people.update(0.05, player);
  };
  return { ...stage, people, live };
}

test('a person who is pushed steps aside, and returns when the player has passed', async () => {
  const { creatures, things, live } = await room();
  const [pushed] = creatures.all;
  const [talksAt] = things;
  live(0.3, [0, 0, 0.6]);
  expect(pushed?.letsBy ?? false).toBe(false);
  live(1, [0, 0, 0.6]);
  expect(pushed?.letsBy).toBe(true);
  expect(Math.abs(pushed?.shown?.[0] ?? 0)).toBeGreaterThan(0.4);
  expect(talksAt?.position).toEqual(pushed?.shown);
  live(1, [0, 0, -2]);
  expect([pushed?.letsBy, pushed?.shown?.[0]]).toEqual([false, 0]);
});

test('an attack makes everybody in the room stand up, and the dead stay but cannot be talked to', async () => {
  const { creatures, things, people, live } = await room();
  const [victim, onlooker] = creatures.all;
  live(0.1, [0, 0, 1]);
  expect(onlooker?.figure?.pose).toBe('sit');
  victim?.struck?.(false);
  live(0.1, [0, 0, 1]);
  expect(onlooker?.figure?.pose).toBe('stand');
  victim?.struck?.(true);
  expect([...things]).toHaveLength(1);
  await people.show(new Map([['guest', guest]]));
  live(30, [0, 0, 1]);
  expect(creatures.all).toContain(victim);
  expect([victim?.figure?.pose, onlooker?.figure?.pose]).toEqual(['dead', 'sit']);
});

test.each([{ from: 'a beast' }, { from: 'a killing' }])(
  'people run from $from once the door is free, and come back later',
  async ({ from }) => {
    const { creatures, things, people, live } = await room(from === 'a beast');
    const door = { kind: 'portal', position: [0, 0, 6], radius: 1, height: 2 } as unknown as Thing;
    things.add(door);
    if (from === 'a killing') creatures.all[0]?.struck?.(true);
    const alive = () => creatures.all.filter(({ dead }) => !dead).length;
    const before = alive();
    live(5, [0, 0, 5]);
    expect(alive()).toBe(before);
    live(8, [0, 0, -2]);
    expect(alive()).toBe(0);
    await people.show(new Map([['guest', guest]]));
    expect([alive(), people.isEmpty, people.canReturn]).toEqual([0, false, false]);
    live(30, [0, 0, -2]);
    expect(people.canReturn).toBe(from === 'a killing');
    await people.show(new Map([['guest', guest]]));
    expect(alive()).toBe(from === 'a beast' ? 0 : 1);
  },
);

test('a sleeper sees nothing until they are woken, and then stands beside the bed', async () => {
  const { things, people } = await room();
  const who = { id: 'ann' } as Resident;
  const bed = { model: 1, side: 0, locate: () => [9, 0, 0] as const, bedside: () => [9, 0, 2] as const };
  await people.show(
    new Map([['ann', { ...barman, who, nameSeed: 3, spot: 'bed', bed, locate: () => [9, 0.4, 1] }]]),
  );
  expect([[...things].map(({ kind }) => kind), people.witnesses([9, 0, 1])]).toEqual([['sleeper'], []]);
  for (const { wake } of people.present()) wake?.();
  expect([...things].map(({ kind, position }) => [kind, position])).toEqual([['person', [9, 0, 2]]]);
  expect([people.witnesses([9, 0, 1]), release.mock.calls.length]).toEqual([[who], 1]);
});

test('a person turns to a player who talks to them from a few steps away, but not on a seat', async () => {
  const { creatures } = await room();
  const [standing, sitting] = creatures.all;
  creatures.turnTo([3, 0, 0], [0, 0, 0]);
  creatures.turnTo([3, 0, 0], [5, 0, 0]);
  expect(standing!.yaw).toBeCloseTo(Math.PI / 2);
  expect(sitting!.yaw).toBe(0);
});

test('stallkeepers of two equal blocks in a town are two people', () => {
  const flat = { archive: PEOPLE_ARCHIVE, record: PEOPLE.indexOf('guardMan'), position: [0, 0, 0] };
  const part = { flats: [{ ...flat, person: { factionId: 0, nameSeed: 7, yaw: 0 } }] };
  const group = { key: 'market', parts: [{ part, place: AT_ORIGIN, name: 'scenery' }] };
  const names = [0, 1].map((block) => {
    const parts = partsOf(
      group as unknown as StagedGroup,
      { location: null } as Scene,
      CLIMATE.Woodlands,
      block,
    );
    return [...parts.values()].map(({ nameSeed }) => residentOf(flat, nameSeed, CLIMATE.Woodlands).name);
  });
  expect(names[0]).not.toEqual(names[1]);
});
