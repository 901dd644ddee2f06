import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { HULLS } from '../../life/sea/hulls';
import type { ItemRecord } from '../../rules/items/item';
import { makeByName, makeGold } from '../../rules/items/makeItem';
import type { Fights } from '../fights/fights';
import type { Boat } from '../sailing/boat';
import type { Fleet } from '../sailing/fleet';
import { testWorld } from '../testWorld';
import type { Holdings } from '../towns/holdings';
import { Furnishing } from './furnishing';

it('everything that was aboard a boat is still there after she is wrecked', () => {
  const player = { items: [] as ItemRecord[], gold: 0 };
  const world = testWorld({
    player,
    controller: { entered: new Emitter(), left: new Emitter() },
    departing: new Emitter(),
    drawing: new Emitter(),
    played: new Emitter(),
  });
  const gone = new Emitter<[Boat]>();
  const fleet = { gone, furnish: () => {} } as unknown as Fleet;
  const furnishing = new Furnishing(world, {} as Fights, {} as Holdings, fleet);
  const [inChest, inCupboard, onDeck] = ['Dagger', 'Torch', 'Buckler'].map(makeByName);
  const coins = makeGold(70);
  const pieces = [
    { key: 'cupboard', holds: [inCupboard] },
    { key: '', item: onDeck, holds: [] },
  ];
  const boat = { hull: HULLS[0], chest: [inChest, coins], deck: { pieces } } as unknown as Boat;
  // Wrecks fire again when they sink.
  gone.emit(boat);
  gone.emit(boat);
  expect(player.gold).toBe(70);
  expect(player.items.map(({ name }) => name).sort()).toEqual(
    [inChest, inCupboard, onDeck].map((one) => one!.name).sort(),
  );
  expect([...furnishing.stock]).toEqual([['cupboard', 1]]);
});
