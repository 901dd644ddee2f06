/*
 * Runs a town with one resident through simulated time, with stubbed assets and plans, and checks
 * where the resident's body ends up. The market helper settles the town and returns probes: one
 * advances time, others read the creatures on the stage. The last test needs no town and records
 * the sounds of two pets.
 */
import { expect, test, vi } from 'vitest';
import type { CpuMesh } from '../../assets/records';
import { SOUND } from '../../core/codes/sounds';
import { runToEnd } from '../../core/steps';
import { AUTOMAP } from '../../land/places/automap';
import type { Outing } from '../../life/towns/outings';
import type { Resident } from '../../life/towns/residents';
import type { TownPlan } from '../exterior/townPlan';
import type { TownStage } from '../exterior/townStage';
import type { Scene, SceneHost } from '../scene';
import type { Stage } from '../stage';
import { Things } from '../things';
import { Creatures } from './creatures';
import { Footprints } from './streetGrid';
import { petThing, Townsfolk } from './townsfolk';

const STALL = { x: 50, z: 50, yaw: 0 };
vi.mock(import('../../life/towns/outings'), async (original) => ({
  ...(await original()),
  // Sends everyone abroad to the stall, whatever the real planner would choose. Vitest hoists the
  // mock above the imports, but STALL is read only when this generator runs, after it is set.
  *planOutings(abroad): Generator<undefined, Outing[]> {
    return abroad.map((res) => ({ res, spot: STALL, group: null, stays: true }));
  },
}));

/** A customer at a market stall, and the player beside it. */
function market(blocks = 1) {
  const customer = { id: 'ada', home: 1, job: 'hand', look: 'northWomanA', coat: 0, seed: 1 };
  // The customer's home 1 is the key of the only door, 30 metres east of the stall.
  const living = {
    watching: new Set(),
    people: () => [customer as unknown as Resident],
    whereabouts: () => 'street',
    find: () => customer,
    places: { doors: new Map([[1, { x: 80, z: 50 }]]) },
  };
  const block = {
    name: '',
    fldHeader: { autoMapData: new Uint8Array(64 * 64).fill(AUTOMAP.way) },
    scenery: { models: [], flats: [] },
  };
  const location = { exterior: { exteriorData: { width: 1, height: 1 } }, mapTableData: { mapId: 1 } };
  const plan = {
    location,
    blocks: Array(blocks).fill({ block, column: 0, row: 0, x: 0, z: 0 }),
  } as unknown as TownPlan;
  const stage = {
    art: { showArchives: async () => {}, renderer: { createFigure: () => ({ release() {} }) } },
    creatures: new Creatures(),
    things: new Things(),
  };
  const host = {
    isShunned: false,
    // biome-ignore lint/correctness/useYield: there is nothing to wait for.
    *settleTown() {
      return living;
    },
    // Reads the flag at each call, so a test can change it on the returned host after settling.
    streetsShunned: () => host.isShunned,
  };
  const folk = runToEnd(
    Townsfolk.settle(
      stage as unknown as Stage,
      {} as Scene,
      host as unknown as SceneHost,
      { plan, corner: [0, 0, 0], obstacles: [] } as unknown as TownStage,
      new Footprints(() => ({}) as CpuMesh),
    ),
  );
  const pass = async (seconds: number) => {
    for (let left = seconds; left > 0; left -= 0.1) {
      folk.update(0.1, [0, 0, 0], [45, 0, 50], 600, 'sunny');
      // Lets pending promise callbacks, such as those after showArchives, run between updates.
      await Promise.resolve();
    }
  };
  const bodies = (kind: 'guard' | 'walker') => stage.creatures.all.filter((one) => one.kind === kind);
  const away = () => {
    const body = stage.creatures.all.find(({ living }) => living);
    // The corner is zero, so feet and STALL compare directly. Infinity means that no resident has
    // a body on the stage.
    return body ? Math.hypot(body.feet[0] - STALL.x, body.feet[2] - STALL.z) : Infinity;
  };
  return { host, stage, pass, away, bodies };
}

test('a customer at a market stall runs home after an attack', async () => {
  const { stage, pass, away } = market();
  await pass(20);
  expect(away()).toBeLessThan(1);
  // The check above also proves that there is a body to strike, because away() would be Infinity
  // without one.
  stage.creatures.all.find(({ living }) => living)?.struck?.(false);
  await pass(5);
  expect(away()).toBeGreaterThan(5);
});

test('a danger in the streets sends people home, but not the guards', async () => {
  // The 16 entries repeat one block in one place, so the grid stays 64 by 64 cells.
  const { host, pass, away, bodies } = market(16);
  await pass(20);
  const guards = bodies('guard');
  expect([away() < 1, guards.length > 0]).toEqual([true, true]);
  host.isShunned = true;
  await pass(60);
  expect([away(), bodies('guard')]).toEqual([Infinity, guards]);
});

test('a dog barks at a player who uses it, and a cat mews', () => {
  const heard: unknown[] = [];
  const stage = { services: { playAt: (sound: number) => heard.push(sound) } } as unknown as Stage;
  for (const kind of ['dog', 'cat'] as const) petThing(stage, kind, { animalName: () => kind }).use();
  expect(heard).toEqual([SOUND.BarkLoud, SOUND.MeowLoud]);
});
