import { expect, test, vi } from 'vitest';
import { DeathCheckpoint } from './deathCheckpoint';
import { questRespawn, type RecallBinding, type RespawnWorld, recallRespawnReady } from './respawn';

const online = { rarezi: true, spawned: true, seatOut: false, duel: false, walkWaiting: false };

test('a death checkpoint saves the player with 1 health and then restores the real value', () => {
  const player = { health: -5 };
  const saved: number[] = [];
  // Notes the health at the moment of saving. `push` returns the new length, so this save always
  // reports success.
  const target = { lost: false, quickSave: () => saved.push(player.health) > 0 };
  const checkpoint = new DeathCheckpoint(
    () => player,
    () => 7,
  );
  expect(checkpoint.write(online, target, () => false)).toBe(true);
  expect(checkpoint.write(online, { ...target, lost: true }, () => true)).toBe(false);
  // Offline characters get no checkpoint.
  expect(checkpoint.write({ ...online, rarezi: false }, target, () => true)).toBe(false);
  const silence = vi.spyOn(console, 'error').mockImplementation(() => {});
  const broken = {
    lost: false,
    // A save that throws must not break the respawn: `write` logs the error once and returns
    // false.
    quickSave: () => {
      throw new Error('full');
    },
  };
  expect(checkpoint.write(online, broken, () => true)).toBe(false);
  expect(silence).toHaveBeenCalledOnce();
  silence.mockRestore();
  // One entry in `saved` shows that the refused attempts never reached `quickSave`. The player is
  // back at -5, not left at the 1 that was saved.
  expect({ saved, health: player.health, at: checkpoint.at }).toEqual({ saved: [1], health: -5, at: 7 });
});

test('a quest respawn completes outside if the dungeon has no entrance', async () => {
  const steps: string[] = [];
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const world: RespawnWorld = {
    // Awaits `onward` before it notes the arrival, so an error thrown in there would leave
    // "arrived" out of the steps.
    moveTo: async ({ pixel: { x, y } }, onward) => {
      steps.push(`to ${x},${y}`);
      await onward();
      steps.push('arrived');
    },
    startInDungeon: async () => false,
  };
  const mapTableData = {
    longitude: 12 * 128,
    latitude: 0,
    mapId: 1,
    locationId: 0,
    locationType: 0,
    dungeonType: null,
    discovered: true,
  } as const;
  await questRespawn(world, { mapTableData });
  expect(steps).toEqual(['to 12,499', 'arrived']);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

// Each row changes one thing about a recall that has arrived. An x of -1 means that the mark names
// no pixel, so only the dungeon has to match.
test.each([
  { name: 'there', binding: {}, loading: false, ready: true },
  { name: 'a mark without a map pixel', binding: { TemplateMapX: -1 }, loading: false, ready: true },
  { name: 'another map pixel', binding: { TemplateMapX: 4 }, loading: false, ready: false },
  { name: 'another dungeon', binding: { TemplateLocationIndex: 9 }, loading: false, ready: false },
  { name: 'still loading', binding: {}, loading: true, ready: false },
])('a recall has arrived in its dungeon, or not: $name', ({ binding, loading, ready }) => {
  const mark: RecallBinding = {
    TemplateMapX: 3,
    TemplateMapY: 5,
    TemplateRegionIndex: 1,
    TemplateLocationIndex: 2,
    ...binding,
  };
  // `anchor` returns the very object passed as `mark`, so the comparison by identity holds in each
  // row and only the place or the loading decides.
  const state = { isRespawning: () => true, loadInProgress: () => loading, anchor: () => mark };
  const here = { pixel: { x: 3, y: 5 }, dungeon: { regionIndex: 1, locationIndex: 2 } };
  expect(recallRespawnReady(state, mark, (a, b) => a === b, here)).toBe(ready);
});
