/*
 * Checks how a boarding fight starts, fails to start and survives a save, with a test fight stage
 * and a stubbed fleet and world. Each test builds fresh decks, starts or restores a fight and then
 * advances it step by step, because the fight reacts to played events and finishes its work in
 * promises. The save tests pass JSON from one set of decks to a second one, so the fighters there
 * can come only from what was written.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { Vec3 } from '../../../core/units';
import { HULLS } from '../../../life/sea/hulls';
import { SEA_SHIPS } from '../../../life/sea/ships';
import { loadFoes, writeFoes } from '../../../scenes/foes/savedFoes';
import { testFight } from '../../../scenes/foes/testFights';
import type { Fights } from '../../fights/fights';
import { testWorld } from '../../testWorld';
import { type Boat, launch } from '../boat';
import type { Fleet } from '../fleet';
import { Boarding } from './boarding';
import { meetShip } from './seaShip';
import type { ShipWorld } from './shipWorld';

const hull = HULLS.find(({ name }) => name === 'Small Ship')!;
const own = { ...launch(1, hull, { x: 0, z: 0, yaw: 0 }), crew: 9 };
const pirate = SEA_SHIPS.find(({ name }) => name === 'Merry Noose')!;
const ship = meetShip({ ...launch(2, hull, { x: 8, z: 0, yaw: 0 }), crew: 12 }, pirate, '', '');
/**
 * The player stands at the origin, which is place 10, so that place sorts first. Place 0 at [-2,
 * 0, -5] is the farthest and goes to the first foe.
 */
const DECK: readonly Vec3[] = Array.from({ length: 20 }, (_, place) => [(place % 4) - 2, 0, place / 2 - 5]);

/** A boarding fight with test decks. */
function decks() {
  const { stage } = testFight();
  const played = new Emitter<[number]>();
  // `Boarding` reads `peopled` from this object at each use, so a test can replace the promise
  // after construction.
  const fights = { stage, peopled: Promise.resolve() };
  // Deck and world coordinates are the same here, and deck and player are both at the origin, so
  // the player never counts as having fled.
  const fleet = {
    heldStill: new Set<Boat>(),
    deckOf: () => DECK,
    holdStill: () => {},
    at: () => [0, 0, 0],
    deckPoint: (_: Boat, place: Vec3) => [...place],
    pointOn: (_: Boat, place: Vec3) => place,
    byUid: (uid: number) => [own, ship.boat].find((boat) => boat.uid === uid) ?? null,
    isInScene: () => true,
    isMissing: () => false,
  };
  const world = testWorld({
    played,
    departing: new Emitter(),
    player: { level: 6 },
    control: { face: () => {} },
    body: { pos: [0, 0, 0], place: () => {} },
  });
  const boarding = new Boarding(
    world,
    fights as unknown as Fights,
    fleet as unknown as Fleet,
    { shipOf: () => ship } as unknown as ShipWorld,
  );
  const look = async () => {
    played.emit(0.1);
    // A timer runs after the queued promise callbacks, so the fighters can be placed before this
    // returns.
    await new Promise((done) => setTimeout(done));
  };
  return { stage, fights, boarding, look };
}

it('a boarding fight is restored from a save with its wounded, dead and surrendered', async () => {
  const before = decks();
  before.boarding.begin('defend', ship, own);
  await before.look();
  // A crew of 12 at level 6 gives min(7, 6 + 1, 12 / 3 + 1) = 5 foes. They are added before the
  // friends, so these three are foes and the first is the captain.
  const [fallen, wounded, beaten] = before.stage.foes;
  before.stage.kill(fallen!, before.stage.player);
  wounded!.entity.health = 3;
  before.stage.mercy.yield(beaten!, false);
  const status = before.boarding.boardingFightStatus();
  // The wounded foe still fights; only the dead one and the surrendered one count as down.
  expect(status).toMatchObject({ kind: 'defend', name: 'Merry Noose', down: 2 });
  const saved = JSON.parse(
    JSON.stringify([before.boarding.section.write(), writeFoes(before.stage, [0, 0, 0], 0)]),
  );

  const after = decks();
  after.boarding.section.load(saved[0]);
  expect(after.boarding.awaited).toBe(true);
  after.fights.peopled = loadFoes(after.stage, saved[1], () => [0, 0, 0]);
  await after.look();
  // If it is saved again before the fighters are restored, nothing is lost.
  expect(after.boarding.section.write()).toEqual(saved[0]);
  await after.look();
  expect(after.boarding.boardingFightStatus()).toEqual(status);
  const people = ({ stage }: typeof before) =>
    stage.foes.map(({ key, entity, dead, stance, ai }) => [key, entity.health, dead, stance, ai.ourSide]);
  expect(people(after)).toEqual(people(before));
  // Only friends are given a leader, the player: min(5, 5 - 1, 9 / 3) = 3.
  expect(after.stage.foes.filter(({ leader }) => leader).length).toBe(3);
});

it('the captain of a ship leads her crew, by name and as a man or a woman', async () => {
  const { stage, boarding, look } = decks();
  boarding.begin('defend', ship, own);
  await look();
  const { name, gender } = stage.foes[0]!.entity;
  expect([name, gender]).toEqual(['Black Annis Tull', 'female']);
});

it('after a fight the fallen stay on deck with what they carry, also through a save', async () => {
  const before = decks();
  before.boarding.begin('defend', ship, own);
  await before.look();
  const [fallen] = before.stage.foes;
  before.stage.kill(fallen!, before.stage.player);
  // The boarding section is left out, so the second `Boarding` knows of no fight and removes the
  // living fighters as stragglers.
  const saved = JSON.parse(JSON.stringify(writeFoes(before.stage, [0, 0, 0], 0)));
  const after = decks();
  after.fights.peopled = loadFoes(after.stage, saved, () => [0, 0, 0]);
  await after.look();
  await after.look();
  expect(after.stage.foes.map(({ key, dead }) => [key, dead])).toEqual([[fallen!.key, true]]);
});

it('a boarding fight whose fighters cannot be loaded ends', async () => {
  const { stage, boarding, look } = decks();
  stage.prepare = () => Promise.reject(new Error('no such file'));
  boarding.begin('board', ship, own);
  // The fight is registered before the loading is awaited, so it already counts as on.
  expect(boarding.on).toBe(true);
  await look();
  expect(boarding.on).toBe(false);
});
