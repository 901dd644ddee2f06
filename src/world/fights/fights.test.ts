/*
 * Checks how Fights reacts to events and which labels, removals and town borders it works out,
 * without running the game loop. Each test builds its own Fights over a stubbed world. A stage
 * exists only after a scene has been emitted through the entered emitter, so tests that skip this
 * step run with a null stage. The house tests emit the same object that the controller holds as
 * its inner scene, because the start of a scene reads both.
 */
import { expect, it, vi } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { LOCATION, type LocationType } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { PeerRecord } from '../../net/relay/peer';
import type { NavWays } from '../../physics/navWays';
import { createFoe } from '../../rules/foes/createFoe';
import { testCharacter } from '../../rules/testCharacter';
import { type ItemPile, OF_VICTIM } from '../../scenes/foes/itemPiles';
import { writeFoes } from '../../scenes/foes/savedFoes';
import { testFight } from '../../scenes/foes/testFights';
import type { InnerScene } from '../../scenes/innerScene';
import type { Scene } from '../../scenes/scene';
import { setLanguage, t } from '../../text/textManager';
import { PeerFighter } from '../online/peerFighter';
import { testWorld } from '../testWorld';
import { Fights, isInTown } from './fights';

function openFights(inner: InnerScene | null = null) {
  const art = { showArchives: async () => {}, renderer: { hasArchive: () => false } };
  const entered = new Emitter<[Scene]>();
  const world = testWorld({
    player: testCharacter(),
    controller: { entered, left: new Emitter(), scene: { stage: { art } }, inner: inner as never },
    departing: new Emitter(),
    played: new Emitter(),
    drawing: new Emitter(),
    origin: { register: () => () => {} },
    clock: { ownMinutes: 0, worldMinutes: 0 },
  });
  world.homes.keepsScene.answer('holdings', () => false);
  const fights = new Fights(world);
  return { fights, entered };
}

/**
 * The plan key becomes the key under which the fight remembers this scene, and the stage comes
 * from a test fight, so foes can be added to it.
 */
const houseScene = () =>
  ({
    mode: 'interior',
    plan: { key: 'in:1:2' },
    location: { mapTableData: { mapId: 1 } },
    stage: testFight().stage.stage,
  }) as unknown as InnerScene;

it('foes in a house know the way up and down its stairs', async () => {
  const house = houseScene();
  const { fights, entered } = openFights(house);
  const ways = {} as NavWays;
  // The ways are fetched asynchronously after the scene has begun, hence the wait below. Comparing
  // by identity shows that the stage got this very object.
  vi.spyOn(fights.navigation, 'waysOf').mockResolvedValue(ways);
  entered.emit(house);
  await vi.waitFor(() => expect(fights.stage?.ways).toBe(ways));
});

it('a battle goes on while foes fight a companion, not while they fight another player', () => {
  const house = houseScene();
  const { fights, entered } = openFights(house);
  vi.spyOn(fights.navigation, 'waysOf').mockResolvedValue({} as NavWays);
  entered.emit(house);
  // The stage is set synchronously while the event is emitted, so it can be read at once.
  const stage = fights.stage!;
  const add = (id: number, z: number) =>
    stage.add(createFoe(id, 1, stage.random), { feet: [0, 0, z], yaw: 0, owner: 'place' }).ai;
  const [friend, orc] = [add(FOE.Knight, 2), add(FOE.Orc, 4)];
  // Only a target whose companion field is 'armed' counts as one of ours besides the player.
  Object.assign(friend, { ourSide: true, companion: 'armed' });
  const peer = { id: 'ann', name: 'Ann', feet: [0, 0, 6], forward: [0, 0, 1], height: 1.8 };
  orc.struckBy(new PeerFighter(peer as unknown as PeerRecord, null), 1, stage);
  // The orc has noticed the blow, so the false comes from whom it targets and not from an idle
  // orc.
  expect([orc.detected, fights.enemiesNearby]).toEqual([true, false]);
  orc.struckBy(friend, 1, stage);
  expect(fights.enemiesNearby).toBe(true);
});

it('guards do not wait in a palace for a player who was arrested in the street', () => {
  const { stage } = testFight();
  for (const owner of ['watch', 'wanderer'] as const)
    stage.add(createFoe(FOE.Knight, 1, stage.random), { feet: [0, 0, 5], yaw: 0, owner });
  const { fights } = openFights();
  fights.section.load({ palace: writeFoes(stage, [0, 0, 0], 0) } as unknown as Json);
  // No scene has been entered, so there are no present guards to remove and only the remembered
  // palace can change.
  fights.dismissWatch();
  const { palace } = fights.section.write() as Record<string, ReturnType<typeof writeFoes>>;
  expect(palace?.foes?.map(({ owner }) => owner)).toEqual(['wanderer']);
});

it('an empty chest is labelled as empty, but its window is not', () => {
  const { fights } = openFights();
  const chest = { key: 'chest0', label: 'Chest', items: [] } as unknown as ItemPile;
  // The sign adds the note because the item list is empty and no foe has the key of the chest. The
  // name ignores the contents.
  expect([fights.pileSign(chest), fights.pileName(chest)]).toEqual(['Chest (empty)', 'Chest']);
});

it('the items of a murdered person are labelled as their remains', () => {
  // The owner alone marks this pile as a body, so no stage or foe is needed.
  const remains = { key: 'pile0', owner: OF_VICTIM, label: 'Ann', items: [] } as unknown as ItemPile;
  expect(openFights().fights.pileName(remains)).toBe(t('combat.remains', { name: 'Ann' }));
});

it('the name of a chest follows a change of language', () => {
  const { fights } = openFights();
  const chest = { key: 'chest0', label: 'combat.chest', items: [] } as unknown as ItemPile;
  setLanguage('de', { table: new Map([['combat.chest', 'Truhe']]) });
  expect(fights.pileName(chest)).toBe('Truhe');
  // The label is looked up again at each call. This also puts the language back for the tests that
  // follow.
  setLanguage('en');
  expect(fights.pileName(chest)).toBe('Chest');
});

it('towns have guards up to their outskirts, graveyards have none', () => {
  const isAt = (locationType: LocationType, metresEast: number) =>
    isInTown(
      testWorld({
        body: { pos: [metresEast, 0, 50] },
        streamer: { pixelAt: () => ({ x: 5, y: 5 }) },
        location: () => ({ mapTableData: { locationType } }),
        // With one block at the corner, x counts from -25 up to the block size plus 25 metres: 50
        // lies within, 300 beyond.
        townOn: () => ({ corner: [0, 0, 0], plan: { blocks: [{ x: 0, z: 0 }] } }) as never,
      }),
    );
  const { City, Graveyard } = LOCATION;
  // The graveyard fails by its type alone, as its position is the one that passes for the city.
  expect([isAt(City, 50), isAt(City, 300), isAt(Graveyard, 50)]).toEqual([true, false, false]);
});
