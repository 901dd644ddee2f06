/*
 * Runs the packing rules against a stub world in which the player stands inside an interior.
 * `inRooms` wires a fleet and a `Packing` to that world and returns a `leave` function that fires
 * the controller's `left` event. The tests put boats in the fleet, leave, and then compare the
 * fleet with the player's items. Item use is tested in the same world, since `Packing` also
 * answers for the boat item.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { FloatingOrigin } from '../../core/floatingOrigin';
import { readSaved } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import { makeByName, makeItem } from '../../rules/items/makeItem';
import { registerModItems } from '../../rules/items/modItems';
import { ITEM_TEMPLATES, templateNamed } from '../../rules/items/templates';
import { testCharacter } from '../../rules/testCharacter';
import type { Scene } from '../../scenes/scene';
import { usePlayerItem } from '../character/itemUse';
import { testWorld } from '../testWorld';
import { Fleet } from './fleet';
import type { SeaPorts } from './harbour/seaPorts';
import { Packing } from './packing';
import { boatOf, SAVED_BOAT, writeBoat } from './savedBoat';

/**
 * The packing test needs the first hull to weigh no more than `MAX_PORTABLE_WEIGHT`; a heavier one
 * would be skipped on leaving and yield no parts.
 */
const [rowboat, galley] = [HULLS[0]!, HULLS.find(({ name }) => name === 'Large Galley')!];

/** A world with the player in an interior whose scene key is `rooms`. */
function inRooms(rooms: string) {
  const left = new Emitter<[Scene]>();
  const inner = { plan: { key: rooms }, waterAt: () => null, toScene: (): Vec3 => [0, 0, 0] };
  const world = testWorld({
    player: testCharacter(),
    controller: { mode: 'dungeon', inner, left, scene: { stage: { art: { showArchives: async () => {} } } } },
    body: { eye: [0, 0, 0], pos: [0, 0, 0], groundKey: null },
    clock: { ownMinutes: 0 },
    data: { maps: { getRegionIndex: () => null, getRegion: () => null } },
    streamer: { current: { x: 0, y: 0 } },
    playAt: () => {},
    renderer: {},
    played: new Emitter(),
    drawing: new Emitter(),
    departing: new Emitter(),
    origin: new FloatingOrigin(),
  });
  const fleet = new Fleet(world);
  // Nothing keeps the result: the constructor hooks itself to `useTool` and `left`. An empty
  // `SeaPorts` is enough because ports are asked only in exterior mode, and the mode here is
  // `dungeon`.
  new Packing(world, fleet, {} as SeaPorts);
  return { world, fleet, leave: () => left.emit({} as Scene) };
}

it('an item of every kind can be used, mod items included', () => {
  registerModItems(() => true);
  const { world } = inRooms('cave');
  // Books are left out: they open a window.
  const kinds = ITEM_TEMPLATES.filter(({ group }) => group !== 'Books');
  for (const { index, name } of [...kinds, templateNamed('Boat Parts'), templateNamed('Light Flail')]) {
    const item = makeItem(index);
    // The pack is replaced for each kind, so an item left from an earlier round cannot affect the
    // next.
    world.player.items = [item];
    expect(
      usePlayerItem(world, item, () => {}),
      name,
    ).toBeTypeOf('string');
  }
});

it('a boat in a dungeon is packed when the player leaves, unless she has cargo', () => {
  registerModItems(() => true);
  const { world, fleet, leave } = inRooms('cave');
  const berth = { x: 0, z: 0, yaw: 0 };
  fleet.add(rowboat, berth, null);
  const laden = fleet.add(rowboat, berth, null);
  // Hull and berth are the same for both boats, so cargo alone decides. One key in `hold` counts
  // as cargo, whatever its amount.
  laden.hold['Wool'] = 2;
  leave();
  expect(fleet.boats).toEqual([laden]);
  // One set of parts for two boats: the laden one gives none.
  expect(world.player.items).toEqual([makeByName('Boat Parts')]);
});

it('a ship bought at a bank is in her harbour, not in the bank', () => {
  const { fleet, leave } = inRooms('bank');
  // On leaving, only boats whose `within` equals the key of the rooms are handled.
  const ship = fleet.sendTo(galley, { x: 300, y: 200 });
  leave();
  expect(fleet.boats).toEqual([ship]);
  expect(ship.within).toBe('');
  // Older saves have `within: 'bank'`.
  const read = readSaved(SAVED_BOAT, { ...writeBoat(ship), within: 'bank' }, []);
  expect(boatOf(read!).within).toBe('');
});
