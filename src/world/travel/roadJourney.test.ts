/*
 * Drives RoadJourney against a stub world and watches what the player would notice: HUD lines, key
 * bar rows and `world.haste`. Map, key bar, view and way are replaced, so no DOM or route finding
 * is involved. One test presses the follow key with no journey under way; the others go through
 * `setOut`, which begins a journey and emits one `played` tick, enough for a single pass of the
 * journey's update. A haste above zero then means the journey goes on, and zero means it was
 * interrupted.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { PlayerFighter } from '../../combat/playerFighter';
import { WorldClock } from '../../core/clock';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { testCharacter } from '../../rules/testCharacter';
import { AVOIDED_SECONDS } from '../../rules/travel/travelOptions';
import { type TestFighter, testFight } from '../../scenes/foes/testFights';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Guarded } from '../subjects/journeys';
import { testWorld } from '../testWorld';
import type { WorldRuntime } from '../worldRuntime';
import { RoadJourney } from './roadJourney';

/**
 * Vitest moves `vi.mock` calls above the imports, so the spy their factory uses must be hoisted
 * too.
 */
const shown = vi.hoisted(() => vi.fn<(rows: readonly (readonly string[])[]) => void>());
vi.mock('../../ui/hud/keyBar', () => ({
  KeyBar: class {
    show = shown;
    hide() {}
  },
}));
vi.mock('../../ui/map/junctionMap', () => ({
  JunctionMap: class {
    show() {}
    hide() {}
  },
}));
// `hideForJourney` must return a function, because the journey calls it to restore the view when
// it stops.
vi.mock('./travelView', () => ({
  hideForJourney: () => () => {},
  TravelView: class {
    begin() {}
    follow() {}
    end() {}
  },
}));
vi.mock('./wayAhead', () => ({
  WayAhead: class {
    /**
     * The key bar's hours are worked out from these 30 pixels.
     */
    pixelsLeft = 30;
    away = 10;
    begin() {}
  },
}));

/**
 * With no road or track on any pixel, following the road ends in the `walk.noRoad` message, which
 * shows that the key got past the loot check.
 */
const noWays = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);

it.each([
  { state: 'after it has emptied a heap', loots: true, follows: false },
  { state: 'with nothing to take', loots: false, follows: true },
])('the key that takes everything follows the road $state: $follows', ({ loots, follows }) => {
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({
    played,
    departing: new Emitter(),
    control: { camera: { yaw: 0 } },
    controller: { mode: 'exterior', entered: new Emitter() },
    data: { maps: { planes: { roads: noWays, tracks: noWays }, placeOn: () => null } },
    streamer: { current: { x: 5, y: 5 } },
    // The heap is gone, but its name is still shown.
    target: loots ? 'Heap' : '',
    // Looking at nothing counts as free, so in the first case `wheelTaken` alone holds the key
    // back.
    lookedAt: () => null,
  });
  world.hands.wheelTaken.answer('quickLoot', () => loots);
  world.sea.steers.answer('helm', () => false);
  world.sea.atGuns.answer('gunDeck', () => false);
  new RoadJourney(world, { struck: new Emitter() } as unknown as Fights, {} as HTMLElement);
  // Answers true for whichever key code is asked about, so the test does not depend on key
  // bindings.
  const key = vi.spyOn(input, 'pressedKey').mockReturnValue(true);
  const told: string[] = [];
  const stop = onHudText((line) => told.push(line));
  onTestFinished(() => {
    stop();
    key.mockRestore();
  });
  played.emit(0.1);
  expect(told).toEqual(follows ? [t('walk.noRoad')] : []);
});

const YARBRIDGE = { name: 'Yarbridge', region: '', kind: 'towns', rank: 1, pixel: { x: 9, y: 5 } } as const;

/** Begins a journey, and plays a moment of it. */
function setOut(fights: Partial<Fights>, pace = 1, guarded: Guarded | null = null): WorldRuntime {
  const world = testWorld({
    played: new Emitter<[seconds: number]>(),
    departing: new Emitter(),
    player: testCharacter(),
    body: { pace, pos: [0, 0, 0] },
    clock: new WorldClock(0),
    control: { camera: { yaw: 0 }, face() {} },
    controller: { mode: 'exterior', entered: new Emitter() },
    data: { maps: { planes: { roads: noWays, tracks: noWays } } },
    streamer: { current: { x: 5, y: 5 }, pixelAt: () => ({ x: 5, y: 5 }) },
    townOn: () => null,
  });
  world.mount.pace.answer('riding', () => 1);
  world.journeys.guarded.answer('wayfarers', () => guarded);
  const journey = new RoadJourney(
    world,
    { struck: new Emitter(), ...fights } as unknown as Fights,
    {} as HTMLElement,
  );
  // Passing the way explicitly skips the default `wayTo` search, which this stub world could not
  // serve.
  journey.begin(YARBRIDGE, false, [YARBRIDGE.pixel]);
  world.played.emit(0.1);
  return world;
}

it('the hours left count what slows the traveller', () => {
  const hoursAt = (pace: number) => {
    setOut({}, pace);
    // If the text has no hours, this gives NaN and the expectation fails.
    return Number(/about (\d+) hours/.exec(shown.mock.lastCall?.[0][0]?.[1] ?? '')?.[1]);
  };
  // Minutes are divided by `body.pace`, so half the pace doubles them. The bar shows whole hours,
  // hence the tolerance of 0.05.
  expect(hoursAt(0.5) / hoursAt(1)).toBeCloseTo(2, 1);
});

const walker = ({ feet: pos, entity }: TestFighter): PlayerFighter =>
  new PlayerFighter(
    { pos, velocity: [0, 0, 3], radius: 0.3, height: 1.8, crouching: false },
    () => entity,
    () => 0,
  );

it('foes do not run after a traveller who passes unseen', () => {
  const { stage, player, add, pass } = testFight();
  const own = walker(player);
  // Getters keep the foe's view of the player live, so hiding `own` during the journey takes
  // effect at once.
  Object.defineProperties(player, { seen: { get: () => own.seen }, heard: { get: () => own.heard } });
  const { ai } = add(FOE.GrizzleyBear, 0, 15);
  pass(3, () => ai.detected);
  expect(ai.detected).toBe(true);
  // A random 0 makes `roll100` return 1, its lowest roll, and the encounter is avoided.
  vi.spyOn(Math, 'random').mockReturnValueOnce(0);
  // Replaces the emitter that `setOut` supplies, so the test can report a blow itself.
  const struck: Fights['struck'] = new Emitter();
  const world = setOut({ struck, enemiesNearby: true, player: own, stage });
  own.notice(1, 1);
  pass(5);
  expect([ai.detected, world.haste > 0]).toEqual([false, true]);
  // The same number of seconds that slipping past gave to `hide`; once they are used up, the foe
  // notices the player again.
  own.notice(1, AVOIDED_SECONDS);
  pass(3);
  expect(ai.detected).toBe(true);
  // Time must not run faster while it strikes.
  struck.emit(5, ai);
  expect(world.haste).toBe(0);
});

const CALM = { fights: false, rests: false, enemiesNearby: false };

it.each([
  { state: 'nobody attacks', ...CALM, walksOn: true },
  { state: 'robbers attack the merchants', ...CALM, fights: true, walksOn: false },
  { state: 'robbers attack the guard', ...CALM, enemiesNearby: true, walksOn: false },
  { state: 'the merchants camp', ...CALM, rests: true, walksOn: false },
])('a guard of merchants walks on while $state: $walksOn', ({ enemiesNearby, walksOn, ...state }) => {
  // Others would pass unseen.
  vi.spyOn(Math, 'random').mockReturnValue(0);
  // Unlike a single mocked roll, this one persists and would leak into later tests.
  onTestFinished(() => void vi.restoreAllMocks());
  const merchants = { ...YARBRIDGE, speed: 1, share: 1, ...state };
  const world = setOut({ enemiesNearby, player: walker(testFight().player) }, 1, merchants);
  // An incautious journey starts at haste 5; any interruption sets it to 0.
  expect(world.haste > 0).toBe(walksOn);
});
