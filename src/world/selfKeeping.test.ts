/*
 * Plays an hour in one dungeon second by second and measures how much play lies between two saves.
 * The world is a stub with only what SelfKeeping reads, and keepByItself is replaced by a
 * recorder, so each save notes the seconds since the one before.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../core/emitter';
import { saveGame } from '../systems/saves/saveGame';
import type { WorldQuests } from './quests/worldQuests';
import { SelfKeeping } from './selfKeeping';
import type { WorldRuntime } from './worldRuntime';

const HOUR = 3600;

test.each([
  { meanwhile: 'nothing happens', fights: () => false },
  {
    meanwhile: 'a fight begins whenever a save is due',
    fights: (sinceLast: number) => sinceLast % 260 > 190,
  },
  { meanwhile: 'one foe after another', fights: () => true },
  { meanwhile: 'a fight that goes badly', fights: () => true, health: 6 },
])('whoever dies in one long dungeon loses five minutes at most: $meanwhile', ({ fights, health = 20 }) => {
  const played = new Emitter<[seconds: number]>();
  let second = 0;
  let last = 0;
  const lost: number[] = [];
  const keep = vi.spyOn(saveGame, 'keepByItself').mockImplementation(async () => {
    lost.push(second - last);
    last = second;
    return true;
  });
  const world = {
    played,
    // Of 30 health, 20 is a share of 0.67, which exceeds (290 - s) / 90 from 231 seconds on; with
    // 6 the share is 0.2, and the save waits until 273.
    afterwards: (work: () => void) => work(),
    player: { health, maxHealth: 30 },
    body: { velocity: [0, 0, 0] },
    clock: { ownMinutes: 0 },
    controller: { mode: 'dungeon', inner: { plan: { key: 'cave' } } },
    hooks: { inBattle: () => fights(second - last) },
  } as unknown as WorldRuntime;
  const keeping = new SelfKeeping(world, { engine: { quests: new Map() } } as unknown as WorldQuests);
  keeping.begin(true);
  for (; second < HOUR; second++) played.emit(1);
  keeping.end();
  keep.mockRestore();
  // The stretch after the last save counts too.
  lost.push(second - last);
  expect(lost.length).toBeGreaterThan(HOUR / 300);
  expect(Math.max(...lost)).toBeLessThanOrEqual(300);
});
