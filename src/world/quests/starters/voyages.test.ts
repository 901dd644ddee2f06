/*
 * Puts a player on a ship whose voyage a raid has interrupted, then ends the raid in different
 * ways and checks whether they are moved to the destination. `raided` joins a real engine and two
 * real quest scripts to a `Voyages` in a stubbed world, with the callbacks of the host leading
 * back into it. Tests change the returned `pos` and `streamer` to move the player, then call
 * `update` or tear the quest down. Arrival happens in promises, hence the waiting.
 */
import { expect, test, vi } from 'vitest';
import raid from '../../../../data/quests/ships/VUR_SHIP_ATTACK_PIRATE.txt?raw';
import tidy from '../../../../data/quests/ships/VUR_SHIP_BASE.txt?raw';
import { pixelOf } from '../../../core/units';
import { QuestEngine } from '../../../quests/machine/engine';
import { completeHost, TestGame } from '../../../quests/machine/testGame';
import { QuestLibrary } from '../../../quests/script/library';
import { testCharacter } from '../../../rules/testCharacter';
import { writeModSetting } from '../../../systems/settings/modSettings';
import * as notify from '../../../ui/notify';
import { inMiddle } from '../../landings';
import { testWorld } from '../../testWorld';
import { Voyages } from './voyages';

const HARBOUR = { x: 10, y: 20 };

/** A voyage interrupted by pirates. The player is on the deck of a ship in a harbour. */
function raided(port = 'Whitgate') {
  const game = new TestGame();
  const library = new QuestLibrary();
  library.loadQuestPack({ scripts: { 'VUR_SHIP_ATTACK_PIRATE.txt': raid, 'VUR_SHIP_BASE.txt': tidy } });
  // The host needs these callbacks before `Voyages` exists, so they start empty and get their
  // behaviour once it is built.
  const [ended, leaveShip] = [vi.fn(), vi.fn()];
  const engine = new QuestEngine(
    completeHost(
      Object.assign(game, { leaveShip, onQuestEnded: (uid: number) => ended(engine.getQuest(uid)) }),
    ),
    library,
  );
  // The controller holds this same array, so a test moves the player by writing to `pos[0]`.
  const pos: [number, number, number] = [0, 3, 0];
  const moveTo = vi.fn(async () => {});
  const deck = { each: () => [{ what: { kind: 'start' }, position: [0, 3, 0] }] };
  const streamer = { current: HARBOUR };
  const untilVisible = vi.fn(async () => {});
  const world = testWorld({
    controller: { outsidePosition: pos },
    data: {
      maps: {
        placeOn: () => null,
        atMapId: () => ({ region: 0, location: 0 }),
        getRegion: () => ({ mapNames: [port] }),
      },
    },
    moveTo,
    streamer,
    untilVisible,
    // Compares by identity, so `streamer.current` must be `HARBOUR` itself. Anywhere else there is
    // no deck, and `#isAboard` compares map pixels instead.
    townOn: () => (streamer.current === HARBOUR ? { groups: [deck] } : null),
  } as never);
  const voyages = new Voyages(world, engine, { aboard: { mapPixel: HARBOUR } as never });
  ended.mockImplementation((quest) => voyages.ended(quest?.definition.key));
  leaveShip.mockImplementation(() => voyages.goOn());
  // Sets the destination directly, as a loaded save does, without the chance and the journey of
  // `#tryRaid`. Any number but 0 means an interrupted voyage.
  voyages.section.load(1234);
  engine.startQuest('VUR_SHIP_ATTACK_PIRATE');
  return { engine, voyages, pos, streamer, moveTo, untilVisible, world, game };
}

test.each([
  ['Whitgate', 'You step ashore at Whitgate.'],
  ['', 'You step ashore.'],
])('after a raid, a player on board arrives at the destination "%s", and reads where', async (port, line) => {
  const { engine, voyages, moveTo } = raided(port);
  const hud = vi.spyOn(notify, 'hudText');
  voyages.update();
  expect(engine.quests.size).toBe(1);
  engine.tearDown(engine.running('VUR_SHIP_ATTACK_PIRATE')!);
  await vi.waitFor(() => expect(hud).toHaveBeenCalledWith(line));
  expect(moveTo).toHaveBeenCalledTimes(1);
});

test('after a raid, the player does not arrive in the middle of a dangerous place', async () => {
  const { engine, moveTo, world } = raided();
  world.journeys.keepAwayM.answer('breach', () => 330);
  engine.tearDown(engine.running('VUR_SHIP_ATTACK_PIRATE')!);
  const south = inMiddle(pixelOf(1234), 0, -330);
  await vi.waitFor(() => expect(moveTo).toHaveBeenCalledWith(south));
});

test('nobody from the land reaches a player whose ship is raided, until they swim ashore', () => {
  const { world, pos } = raided();
  expect(world.sea.afloat.first()).toBe(true);
  pos[0] = 90;
  // The deck is at 0 and the range is 40 m, so 90 m is off the ship. The answer is then null, not
  // false.
  expect(world.sea.afloat.first()).toBeNull();
});

test('the ship sails on if the raid is missing after loading', async () => {
  const { engine, voyages, moveTo } = raided();
  // Clearing the map does not report an ended quest, so only `update` can notice that the raid is
  // gone.
  engine.quests.clear();
  voyages.update();
  await vi.waitFor(() => expect(moveTo).toHaveBeenCalledTimes(1));
});

test('a raid that ends while the player travels elsewhere does not bring them back', async () => {
  const { engine, streamer, moveTo, untilVisible } = raided();
  // The player leaves during the wait in `goOn`, so `#land` must check again whether they are on
  // board.
  untilVisible.mockImplementation(async () => {
    streamer.current = { x: 1, y: 1 };
  });
  engine.tearDown(engine.running('VUR_SHIP_ATTACK_PIRATE')!);
  // `goOn` starts this quest after `#land` has finished, so a move would have happened by now.
  await vi.waitFor(() => expect(engine.ended.map(({ key }) => key)).toContain('VUR_SHIP_BASE'));
  expect(moveTo).not.toHaveBeenCalled();
});

test.each([
  { leaves: 'swims ashore', east: 90, pixel: HARBOUR },
  { leaves: 'is in another town', east: 0, pixel: { x: 1, y: 1 } },
])('a player who $leaves stays there, and the raid ends', ({ east, pixel }) => {
  const { engine, voyages, pos, streamer, moveTo } = raided();
  pos[0] = east;
  streamer.current = pixel;
  voyages.update();
  // The quest that restores the deck starts later, in a promise, so the engine is empty right
  // after `update`.
  expect(engine.quests.size).toBe(0);
  expect(moveTo).not.toHaveBeenCalled();
});

test('pirates who withdraw let the ship sail on, and may attack once more on land', async () => {
  const { engine, voyages, streamer, moveTo, world, game } = raided();
  // After the arrival no voyage is left, and `update` asks for the player's own boat. With a no,
  // only the `_retreat` task keeps the raid alive.
  world.sea.isAtOwnBoat.answer('sailing', () => false);
  const quest = engine.running('VUR_SHIP_ATTACK_PIRATE')!;
  const pass = (minutes: number) => {
    game.minutes += minutes;
    engine.passTime();
    voyages.update();
  };
  const killed = { kind: 'killed', uid: quest.uid, symbol: '_warrior' } as const;
  engine.handle(killed, killed, killed, killed, killed);
  pass(59);
  expect(moveTo).not.toHaveBeenCalled();
  pass(1);
  await vi.waitFor(() => expect(moveTo).toHaveBeenCalledTimes(1));
  // `moveTo` is a stub and leaves the player where they were, so the test changes the place
  // itself.
  streamer.current = { x: 1, y: 1 };
  pass(24 * 60);
  expect(engine.quests.size).toBe(1);
  pass(5);
  expect(engine.quests.size).toBe(0);
});

test('a raid on the boat of the player ends when they leave her', () => {
  const { engine, voyages, world } = raided();
  // With 0 there is no voyage, so `update` goes by `isAtOwnBoat` alone and `goOn` has nowhere to
  // land.
  voyages.section.load(0);
  let isAtBoat = true;
  world.sea.isAtOwnBoat.answer('sailing', () => isAtBoat);
  voyages.update();
  expect(engine.quests.size).toBe(1);
  isAtBoat = false;
  voyages.update();
  expect(engine.quests.size).toBe(0);
});

test('pirates board as usual if the quest of their raid cannot begin', () => {
  const { world } = raided();
  Object.assign(world, { player: testCharacter() });
  // With the setting off, `raidByQuest` returns false before it tries any quest, and the test
  // would prove nothing.
  writeModSetting('veroRudedShips', 'Enabled', true);
  // The library lacks the raid for beginners.
  expect(world.sea.raidByQuest()).toBe(false);
  writeModSetting('veroRudedShips', 'Enabled', false);
});
