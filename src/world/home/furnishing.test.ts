/*
 * Checks that belongings on a boat's deck are neither lost nor doubled. Furnishing gets a test
 * world with bare emitters and a fleet of plain objects. One test reports a boat as gone and looks
 * at the player's pack, gold and stock; the other settles a trade through `giveAway` and looks at
 * the deck.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { HULLS } from '../../life/sea/hulls';
import { makeByName, makeGold } from '../../rules/items/makeItem';
import { settleDeals } from '../../rules/online/trade';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import type { Boat } from '../sailing/boat';
import type { Fleet } from '../sailing/fleet';
import { testWorld } from '../testWorld';
import type { Holdings } from '../towns/holdings';
import { Furnishing } from './furnishing';

/** Furnishing without houses, and with these boats. */
function furnish(boats: readonly Boat[] = []) {
  const player = testCharacter();
  const world = testWorld({
    player,
    controller: { entered: new Emitter(), left: new Emitter() },
    departing: new Emitter(),
    drawing: new Emitter(),
    played: new Emitter(),
  });
  const gone = new Emitter<[Boat]>();
  const fleet = { gone, boats, furnish: () => {} } as unknown as Fleet;
  return { player, gone, furnishing: new Furnishing(world, {} as Fights, {} as Holdings, fleet) };
}

it('everything that was aboard a boat is still there after she is wrecked', () => {
  const { player, gone, furnishing } = furnish();
  // Starts from nothing, so that whatever the player has at the end came from the boat.
  Object.assign(player, { items: [], gold: 0 });
  const [inChest, inCupboard, onDeck] = ['Dagger', 'Torch', 'Buckler'].map(makeByName);
  const coins = makeGold(70);
  // The cupboard is furniture with something inside, while the Buckler is itself set down as a
  // piece.
  const pieces = [
    { key: 'cupboard', holds: [inCupboard] },
    { key: '', item: onDeck, holds: [] },
  ];
  const boat = { hull: HULLS[0], chest: [inChest, coins], deck: { pieces } } as unknown as Boat;
  // Wrecks fire again when they sink.
  gone.emit(boat);
  // The second report must add nothing: gold stays at 70 instead of 140, and there is one
  // cupboard, not two.
  gone.emit(boat);
  expect(player.gold).toBe(70);
  // Sorted on both sides, as the order in which things reach the pack does not matter.
  expect(player.items.map(({ name }) => name).sort()).toEqual(
    [inChest, inCupboard, onDeck].map((one) => one!.name).sort(),
  );
  // Furniture returns to the stock as a count by key, and not to the pack.
  expect([...furnishing.stock]).toEqual([['cupboard', 1]]);
});

it('a piece of gear that the winner of a duel claims is taken from its place on a wall', () => {
  const [sword, shield] = ['Steel:Broadsword', 'Buckler'].map((name) => ({
    ...makeByName(name),
    stackCount: 1,
  }));
  const pieces = [sword, shield].map((item) => ({ key: '', item: item!, holds: [] }));
  const deck = { pieces };
  const { player, furnishing } = furnish([{ deck } as unknown as Boat]);
  // This sword is made anew, so it has to be matched with the one on deck by what it is, not as
  // the same object.
  const gives = { items: [makeByName('Steel:Broadsword')], gold: 0, silver: 0 };
  const gets = { items: [], gold: 0, silver: 0 };
  // `atHome` passes the displayed gear to the settling, and what is taken there has to vanish from
  // the deck as well.
  furnishing.giveAway((atHome) => settleDeals(player, { silver: 0 }, [{ gives, gets }], atHome));
  expect(deck.pieces.map(({ item }) => item)).toEqual([shield]);
});
