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
  const next = game();
  next.updates.section.load(undefined);
  expect(next.rebuildAll).toHaveBeenCalledOnce();
});
