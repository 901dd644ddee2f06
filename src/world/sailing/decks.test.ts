import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { FloatingOrigin } from '../../core/floatingOrigin';
import type { Vec3 } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import { HeightField } from '../../physics/heightField';
import { SolidWorld } from '../../physics/solidWorld';
import { MOTOR_STEP, type MotorWish, PlayerMotor } from '../../player/playerMotor';
import { makeByName } from '../../rules/items/makeItem';
import { DROPPED } from '../../rules/items/pack';
import type { FightStage } from '../../scenes/foes/fightStage';
import { IN_FURNITURE } from '../../scenes/foes/itemPiles';
import type { SceneArt } from '../../scenes/sceneArt';
import { type SceneServices, Stage } from '../../scenes/stage';
import { writeModSetting } from '../../systems/settings/modSettings';
import { testWorld } from '../testWorld';
import type { Boat } from './boat';
import { keepDeckGoods } from './deckGoods';
import { Fleet } from './fleet';
import { returnHired } from './harbour/shipyard';
import { MOD } from './seaMod';

const galley = HULLS.find(({ name }) => name === 'Large Galley')!;
const [, POOP, ASTERN] = galley.helm;
/** Vertices of her main deck and of the deck with the wheel. */
const PLANKS = [
  ...[-4, 2, -18, 4, 2, -18, 4, 2, 18, -4, 2, 18],
  ...[-3, POOP, -18, 3, POOP, -18, 3, POOP, -11, -3, POOP, -11],
];
const DRAWING = {
  positions: new Float32Array(PLANKS),
  indices: new Uint32Array([0, 2, 1, 0, 3, 2, 4, 6, 5, 4, 7, 6]),
  subMeshes: [],
};
const IDLE: MotorWish = {
  x: 0,
  z: 0,
  gait: 'walk',
  crouch: false,
  jump: false,
  rise: 0,
  yaw: 0,
  pitch: 0,
};

/** A galley in a storm. */
async function inStorm(hull = galley) {
  const collider = new SolidWorld();
  const body = new PlayerMotor(collider);
  body.waterAt = () => 0;
  const renderer = {
    waveSeconds: 0,
    look: { stirs: true },
    createFigure: () => ({ release: () => {} }),
  };
  const art = {
    data: { mesh: () => DRAWING, archive: async () => null },
    prepareModels: async () => {},
    showArchives: async () => {},
    gpuMesh: () => ({}),
    renderer,
  };
  const stage = new Stage(
    art as unknown as SceneArt,
    collider,
    body,
    {} as unknown as SceneServices,
    new FloatingOrigin(),
  );
  const [played, drawing, departing] = [new Emitter<[number]>(), new Emitter(), new Emitter()];
  const world = testWorld({
    played,
    drawing,
    departing,
    body,
    renderer,
    controller: { inner: null, mode: 'exterior', scene: { stage } },
    origin: new FloatingOrigin(),
    streamer: { pixelTranslation: (_x, _y, into = [0, 0, 0]) => into.fill(0) as typeof into },
    sky: { environment: { minutes: 0, air: { wind: 16 } } },
  });
  const fleet = new Fleet(world);
  const boat = fleet.add(hull, { x: 0, z: 0, yaw: 0.4 }, null);
  played.emit(0.1);
  await new Promise((done) => setTimeout(done));
  const pass = (seconds: number, wish: Partial<MotorWish> = {}, look = () => {}) => {
    for (let passed = 0; passed < seconds; passed += 0.05) {
      renderer.waveSeconds += 0.05;
      for (let step = 0; step < 3; step++) body.step({ ...IDLE, ...wish });
      played.emit(3 * MOTOR_STEP);
      look();
    }
  };
  const comeAboard = () => {
    fleet.solidify(boat);
    const at = fleet.deckPoint(boat, galley.helm);
    body.place([at[0], at[1] + 0.05, at[2]]);
  };
  /** Metres above the deck with the wheel, and metres astern of the wheel. */
  const stands = () => {
    const [, y, z] = fleet.pointOn(boat, body.pos);
    return { over: y - POOP, astern: ASTERN - z };
  };
  return { fleet, boat, body, collider, things: stage.things, pass, comeAboard, stands };
}

it('a player who jumps on a heaving deck lands on it', async () => {
  const { body, pass, comeAboard, stands } = await inStorm();
  comeAboard();
  let lowest = 0;
  pass(60, { jump: true }, () => {
    lowest = Math.min(lowest, stands().over);
  });
  expect(lowest).toBeGreaterThan(-0.1);
  expect(body.groundKey).toBe('boat:1');
});

it('a hired boat is not taken back from under a player who climbs aboard her, or who loads a game there', async () => {
  const { fleet, boat, body, pass, comeAboard } = await inStorm();
  boat.due = 0;
  const world = testWorld({ clock: { ownMinutes: 1 }, player: { gold: 0 } });
  const isLeft = () => {
    returnHired(world, fleet);
    return fleet.boats.includes(boat);
  };
  comeAboard();
  body.guide = { shift: () => {}, guide: () => true, letGo: () => {} };
  pass(0.1);
  expect(isLeft()).toBe(true);
  body.place([200, 0, 0]);
  fleet.isAwaited = () => true;
  expect(isLeft()).toBe(true);
  fleet.isAwaited = () => false;
  expect(isLeft()).toBe(false);
});

it('the chest below deck keeps its place while the deck heaves', async () => {
  const { fleet, boat, things, pass, comeAboard } = await inStorm();
  comeAboard();
  const chest = [...things].find(({ kind }) => kind === 'loot')!;
  const height = () => fleet.pointOn(boat, chest.position)[1];
  const before = height();
  pass(10, {}, () => expect(height()).toBeCloseTo(before));
});

it.each([
  ['is sent to a harbour', (fleet: Fleet, boat: Boat) => fleet.sendOn(boat, { x: 300, y: 200 })],
  ['sinks', (fleet: Fleet, boat: Boat) => fleet.abandon(boat)],
  ['is sold', (fleet: Fleet, boat: Boat) => fleet.remove(boat)],
])('dropped things and the loot of the dead are in the chest when a boat %s', async (_, leave) => {
  const { fleet, boat } = await inStorm();
  const pile = (owner: string, thing: string, place: Vec3 = galley.helm) => ({
    owner,
    position: fleet.deckPoint(boat, place),
    items: [makeByName(thing)],
    unsaved: owner !== DROPPED,
  });
  const [chest, ashore] = [pile(IN_FURNITURE, 'Oats'), pile(DROPPED, 'Oats', [40, 1, 0])];
  const all = new Set([chest, pile(DROPPED, 'Oats'), pile('pirate', 'Steel:Broadsword'), ashore]);
  const pirate = { dead: true, feet: fleet.deckPoint(boat, galley.helm) };
  const foes = [pirate];
  const stage = {
    foes,
    piles: { all, removePile: (gone: typeof chest) => all.delete(gone) },
    remove: () => foes.pop(),
  };
  keepDeckGoods({ stage: stage as unknown as FightStage }, fleet);
  leave(fleet, boat);
  expect(boat.chest.map(({ name }) => name)).toEqual(['Oats', 'Steel Broadsword']);
  expect([[...all], foes]).toEqual([[chest, ashore], []]);
});

it('a ship that starts to move carries a player on her deck along', async () => {
  const { boat, pass, comeAboard, stands } = await inStorm();
  comeAboard();
  pass(10, {}, () => {
    boat.motion.speed = 5;
    boat.motion.yaw += 0.01;
    boat.x += 0.2;
    boat.z += 0.1;
  });
  expect(Math.abs(stands().over)).toBeLessThan(0.05);
  expect(Math.abs(stands().astern)).toBeLessThan(0.1);
});

it('boats are hidden while the mod is off, and are back in their place when it is on again', async () => {
  const { fleet, boat, pass } = await inStorm(HULLS[0]);
  const isThere = async (wanted: boolean) => {
    writeModSetting(MOD, 'Enabled', wanted);
    pass(0.1);
    await new Promise((done) => setTimeout(done));
    return fleet.isInScene(boat);
  };
  expect([await isThere(true), await isThere(false), await isThere(true)]).toEqual([true, false, true]);
  expect(fleet.boats).toEqual([boat]);
});

it('a ship that is bought in a room takes nothing of what lies there', async () => {
  const { fleet } = await inStorm();
  const pile = { owner: DROPPED, position: [0, 3, 0], items: [makeByName('Oats')] };
  const stage = { piles: { all: [pile], removePile: () => {} }, foes: [] };
  keepDeckGoods({ stage: stage as unknown as FightStage }, fleet);
  expect(fleet.sendTo(galley, { x: 300, y: 200 }).chest).toEqual([]);
  expect(pile.items).toHaveLength(1);
});

it('a rowboat fits under the deck of a jetty, but no boat with a mast', async () => {
  const { fleet, collider } = await inStorm();
  collider.addGround('bed', new HeightField({ cells: 8, cellSize: 100, height: () => -20 }, -400, 0, -400));
  const deck = new Float32Array([-20, 4, -50, 20, 4, -50, 20, 4, 50, -20, 4, 50]);
  const unmoved = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  collider.addMesh('jetty', deck, new Uint32Array([0, 2, 1, 0, 3, 2]), unmoved, [100, 0, 0]);
  const fits = (x: number) => HULLS.filter((hull) => fleet.obstacle(hull, x, 0, 0) === null);
  expect([fits(100), fits(200)]).toEqual([[HULLS[0]], HULLS]);
});
