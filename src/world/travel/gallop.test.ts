/*
 * Checks when Gallop lets the rider run, reading the canRun flag that update writes to the shared
 * control object.
 */
import { expect, it, vi } from 'vitest';
import type { Upkeep } from '../../rules/lifeRecords';
import { writeSetting } from '../../systems/settings/settings';
import { testWorld } from '../testWorld';
import { Gallop } from './gallop';

// Stands in for the bar, which these tests do not look at; update needs only its show method.
vi.mock('../../ui/home/breathBar', () => ({
  BreathBar: class {
    show() {}
  },
}));

// With the clock at 0, fedAt -10,000 means almost seven days without food.
it.each<[string, Partial<Upkeep>, 'off' | 'boons' | 'hard', boolean]>([
  ['a fed horse', {}, 'boons', true],
  ['a starving horse', { fedAt: -10_000 }, 'boons', false],
  ['a horse out of breath', { breath: 0.2, blown: true }, 'hard', false],
  ['a starving horse without horse care', { fedAt: -10_000 }, 'off', true],
])('%s runs only if it can: %o, %s', (_, state, care, runs) => {
  writeSetting('World', 'HorseCare', care);
  const control = { canRun: true, asksToRun: true };
  const gallop = new Gallop(
    testWorld({ control, clock: { ownMinutes: 0 }, body: { velocity: [5, 0, 0] } }),
    {} as HTMLElement,
  );
  gallop.update(0.1, true, { fedAt: 0, bond: 0, wear: 0, ...state }, false);
  expect(control.canRun).toBe(runs);
  // Dismounting must give running back, even after a horse that could not gallop.
  gallop.update(0.1, false, { fedAt: 0, bond: 0, wear: 0 }, false);
  expect(control.canRun).toBe(true);
});
