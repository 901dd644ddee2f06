/*
 * Checks how Instances decides whose copy of a dungeon the player enters. `owner` holds the
 * result: null is the dungeon that everybody shares, and an id is the private one of that
 * character. The tests reach it in three ways: through the answer to a message box, through scenes
 * entered and left, and through a quest.
 */
import { expect, test } from 'vitest';
import type { LocationRecord } from '../../../assets/records';
import { Emitter } from '../../../core/emitter';
import { type MessageBoxRequest, registerPresenter } from '../../../ui/notify';
import { Instances } from './instances';
import type { Mates } from './mates';
import type { Party } from './party';

/**
 * The map id 7 is what ties the cave to rooms such as `dungeon.7` and `own.ann.7`. Ann in
 * `own.ann.8` is elsewhere, so following her is not offered.
 */
const CAVE = { storedName: 'Cave', mapTableData: { mapId: 7 } } as LocationRecord;
const [EVERYBODY, OURS, OUT] = ['Where everybody goes', 'Only you and your party', 'Leave'];

/** Ben stands at the door. Ann leads the party. */
test.each([
  ['nobody is inside', 'land.3', [EVERYBODY, OURS, OUT], null],
  ['Ann is in the public dungeon', 'dungeon.7', ['Follow Ann', OURS, OUT], null],
  ["Ann is in the party's own dungeon", 'own.ann.7', ['Follow Ann', EVERYBODY, OUT], 'ann'],
  ['Ann is in a dungeon that she shares with Cid', 'own.cid.7', ['Follow Ann', EVERYBODY, OURS, OUT], 'cid'],
  ['Ann is in another dungeon', 'own.ann.8', [EVERYBODY, OURS, OUT], null],
  ['a quest leads to the dungeon', 'land.3', [OURS, OUT], 'ann', true],
])('if %s, the first choice leads there', async (_, room, buttons, owner, hasQuest = false) => {
  // Ann leads, so the party's own dungeon belongs to her even when Ben opens it. In `own.cid.7`
  // the owner is Cid, who is not in the party, and following Ann leads there all the same.
  const members = [
    { id: 'ann', name: 'Ann' },
    { id: 'ben', name: 'Ben' },
  ];
  const party = {
    state: { leader: 'ann', members },
    isMate: (id: string) => id === 'ann',
  } as unknown as Party;
  const mates = { newsOf: () => ({ spot: { p: room } }) } as unknown as Mates;
  const world = {
    controller: { entered: new Emitter(), left: new Emitter(), scene: { mode: 'exterior', location: null } },
    quests: { leadsTo: () => hasQuest },
  } as unknown as ConstructorParameters<typeof Instances>[0];
  const instances = new Instances(world, party, mates, 'ben', () => true);
  const asked: MessageBoxRequest[] = [];
  // The box is caught while `choose` is being called, so it must ask before it first waits for
  // anything.
  const stop = registerPresenter((request) => asked.push(request) > 0);
  const chosen = instances.choose(CAVE);
  stop();
  expect(asked[0]?.buttons).toEqual(buttons);
  asked[0]?.answer(0);
  expect([await chosen, instances.owner]).toEqual([true, owner]);
});

test('a loaded game and the recall spell lead back into the private dungeon', () => {
  const [entered, left] = [new Emitter<[unknown]>(), new Emitter<[unknown]>()];
  const [land, cave] = [{ mode: 'exterior' }, { mode: 'dungeon', location: CAVE }];
  const world = {
    controller: { entered, left, scene: { mode: 'exterior', location: null } },
  } as unknown as ConstructorParameters<typeof Instances>[0];
  const instances = new Instances(world, {} as Party, {} as Mates, 'ben', () => true);
  instances.owner = 'ben';
  const owners: (string | null)[] = [];
  // The second round starts with no owner, yet entering the cave brings Ben back as its owner.
  // Leaving it clears the owner, which gives the final null.
  for (const times of [1, 2]) {
    entered.emit(land);
    entered.emit(cave);
    owners.push(instances.owner);
    left.emit(cave);
    if (times === 2) owners.push(instances.owner);
    // A journey to a friend in a house, on which the player is in no dungeon.
    instances.owner = null;
    entered.emit({ mode: 'interior' });
  }
  expect(owners).toEqual(['ben', 'ben', null]);
});

test('a quest that moves the player into its dungeon opens one of their own', () => {
  const entered = new Emitter<[unknown]>();
  const world = {
    controller: { entered, left: new Emitter(), scene: { mode: 'exterior', location: null } },
    quests: { leadsTo: (mapId: number) => mapId === 7 },
  } as unknown as ConstructorParameters<typeof Instances>[0];
  const instances = new Instances(world, { state: null } as Party, {} as Mates, 'ben', () => true);
  instances.owner = null;
  instances.begin();
  // The scene changes without a call to `choose`, so no box is shown. The quest leads to map 7,
  // and without a party the dungeon becomes Ben's own.
  entered.emit({ mode: 'dungeon', location: CAVE });
  expect(instances.owner).toBe('ben');
});
