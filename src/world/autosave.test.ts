/*
 * Plays the autosave timer against a mocked save, with frames emitted by hand instead of real
 * time. One test measures the play time between saves during an hour with various fights; the
 * other checks that a save which falls due during a journey waits for the arrival.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../core/emitter';
import { saveGame } from '../systems/saves/saveGame';
import { Autosave } from './autosave';
import type { WorldQuests } from './quests/worldQuests';
import { testWorld } from './testWorld';

const HOUR = 3600;

test.each([
  { meanwhile: 'nothing happens', fights: () => false },
  {
    meanwhile: 'a fight begins whenever a save is due',
    // Fighting from 191 to 259 s after a save covers the moment when the next one falls due, at
    // 201 s. With 20 of 30 health it comes at 231 s, when the required share, 59/90, is first
    // below 2/3. With 6 health that takes until 273 s.
    fights: (sinceLast: number) => sinceLast % 260 > 190,
  },
  { meanwhile: 'one foe after another', fights: () => true },
  { meanwhile: 'a fight that goes badly', fights: () => true, health: 6 },
])('death in a long dungeon costs at most five minutes: $meanwhile', ({ fights, health = 20 }) => {
  const playedFrame = new Emitter<[seconds: number]>();
  let second = 0;
  let last = 0;
  const lost: number[] = [];
  const save = vi.spyOn(saveGame, 'autosave').mockImplementation(async () => {
    lost.push(second - last);
    last = second;
    return true;
  });
  const world = testWorld({
    playedFrame,
    isPlaceVisible: true,
    // Runs at once, so the new character's save is due before the first frame.
    deferWork: (work: () => void) => work(),
    player: { health, maxHealth: 30 },
    body: { velocity: [0, 0, 0] },
    clock: { ownMinutes: 0 },
    controller: { mode: 'dungeon', inner: { plan: { key: 'cave' } } },
  });
  world.combat.battles.answer('fights', () => (fights(second - last) ? health / 30 : null));
  const autosave = new Autosave(world, { engine: { quests: new Map() } } as unknown as WorldQuests);
  autosave.begin(true);
  for (; second < HOUR; second++) playedFrame.emit(1);
  autosave.end();
  save.mockRestore();
  // The time since the last save would be lost as well.
  lost.push(second - last);
  expect(lost.length).toBeGreaterThan(HOUR / 300);
  expect(Math.max(...lost)).toBeLessThanOrEqual(300);
});

test('a journey is saved at its end, not while the picture fades at its start', () => {
  const playedFrame = new Emitter<[seconds: number]>();
  const save = vi.spyOn(saveGame, 'autosave').mockResolvedValue(true);
  const clock = { ownMinutes: 0 };
  const world = testWorld({
    playedFrame,
    clock,
    isPlaceVisible: true,
    deferWork: () => {},
    player: { health: 30, maxHealth: 30 },
    body: { velocity: [0, 0, 0] },
    controller: { mode: 'dungeon', inner: { plan: { key: 'cave' } } },
  });
  const autosave = new Autosave(world, { engine: { quests: new Map() } } as unknown as WorldQuests);
  autosave.begin(false);
  // Nine days are far more than the 55 minutes that count as a time skip, so a save falls due.
  clock.ownMinutes = 9 * 1440;
  Object.assign(world, { isPlaceVisible: false });
  playedFrame.emit(2);
  expect(save).not.toHaveBeenCalled();
  Object.assign(world, { isPlaceVisible: true });
  // The clock stands still now: this save comes from the request kept since the hidden frame.
  playedFrame.emit(2);
  expect(save).toHaveBeenCalledOnce();
  autosave.end();
  save.mockRestore();
});
