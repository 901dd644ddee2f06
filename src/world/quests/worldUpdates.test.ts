/*
 * Checks that WorldUpdates rebuilds land when the quest changes in force are replaced, and holds
 * back a rebuild under the player's feet. Stubbed streamers record the calls.
 */
import { expect, it, vi } from 'vitest';
import { testWorld } from '../testWorld';
import { WorldUpdates } from './worldUpdates';

it('land that was loaded with the changes of another game is loaded again', () => {
  const game = () => {
    const rebuildAll = vi.fn();
    const updates = new WorldUpdates(
      testWorld({ data: { maps: { atMapId: () => null } }, streamer: { rebuildAll } }),
    );
    return { updates, rebuildAll };
  };
  const burnt = game();
  burnt.updates.section.load({ buildingVariants: { '1/2/TOWN.RMB/3': '_burnt' } });
  // The changes are shared between instances, so this constructor finds '_burnt', clears it and
  // rebuilds. The load after it changes nothing more, hence one call.
  const next = game();
  next.updates.section.load(undefined);
  expect(next.rebuildAll).toHaveBeenCalledOnce();
});

it('the town where a ship arrives after a raid stays, though her deck is tidied', () => {
  const rebuild = vi.fn();
  const current = { x: 10, y: 20 };
  const streamer = { current, rebuild, rebuildAll: () => {} };
  const updates = new WorldUpdates(
    testWorld({ data: { maps: { getLocation: () => null } }, streamer } as never),
  );
  // A copy of the pixel, so the harbour stays at 10, 20 when the player moves to 11.
  updates.aboard = { mapPixel: { ...current }, exterior: { exteriorData: { blockNames: [] } } } as never;
  const tidy = { block: 'SHIPAA00.RMB', record: null, location: 1, region: 31, variant: 'NoVariant' };
  updates.update(tidy);
  expect(rebuild).not.toHaveBeenCalled();
  current.x = 11;
  updates.update(tidy);
  expect(rebuild).toHaveBeenCalledWith(10, 20);
});
