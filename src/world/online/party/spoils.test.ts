import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { makeGold, makeItem } from '../../../rules/items/makeItem';
import { testCharacter } from '../../../rules/testCharacter';
import type { ItemPile } from '../../../scenes/foes/itemPiles';
import { testWorld } from '../../testWorld';
import type { Mates } from './mates';
import type { Party } from './party';
import { Spoils } from './spoils';

const PILE = {} as ItemPile;

/** A player with friends nearby. Messages go to all others. */
function player(self: string, near: readonly string[], sent: Emitter<[from: string, spoils: unknown]>) {
  const line = {
    peers: new Map(['ann', 'ben', 'cid', 'dee'].map((id) => [id, id])),
    on: (_kind: string, take: (from: string, spoils: unknown) => void) =>
      sent.on((from, spoils) => from !== self && take(from, spoils)),
    send: (_kind: string, spoils: unknown) => {
      sent.emit(self, spoils);
      return true;
    },
  };
  const party = { self, line, isMate: () => true, nameOf: (id: string) => id } as unknown as Party;
  const mates = { around: () => near, isDown: (id: string) => id === 'cid' } as unknown as Mates;
  const world = testWorld({ player: testCharacter() });
  world.player.gold = 0;
  new Spoils(world, party, mates, (pile) => pile === PILE);
  return world;
}

test('gold from a body is divided among friends who stand nearby, and none is lost or made', () => {
  const sent = new Emitter<[from: string, spoils: unknown]>();
  // Ben has just gone through a door, Cid has fallen, Dee is far away, and Eve's connection to the party is lost.
  const ann = player('ann', ['ben', 'cid', 'eve'], sent);
  const others = [player('ben', [], sent), player('cid', ['ann'], sent), player('dee', [], sent)];
  const find = (gold: number, pile = PILE) => {
    ann.player.gold += gold;
    const taken = [makeGold(gold), makeItem(0)].map((item) => ({ item, count: item.stackCount ?? 1 }));
    ann.events.looted.emit(pile, taken);
    return [ann, ...others].map((world) => world.player.gold);
  };
  expect(find(105)).toEqual([53, 52, 0, 0]);
  // What the player keeps in a chest at home is theirs alone.
  expect(find(100, {} as ItemPile)).toEqual([153, 52, 0, 0]);
});
