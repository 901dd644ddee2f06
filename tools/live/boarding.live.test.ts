/** Pirates come aboard, the game is saved in the middle of it, and comes back as it was: nobody has fallen through the deck. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { until } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
});

interface Deck {
  readonly deck: string;
  readonly fight: { readonly down: number; readonly yieldAt: number } | null;
  readonly player: readonly number[];
  readonly people: readonly {
    readonly key: string;
    readonly health: number;
    readonly dead: boolean;
    readonly ours: boolean;
    readonly at: readonly number[];
  }[];
}

/** Metres under the deck's planks at which somebody would lie in the hold, or in the sea. */
const FALLEN = 0.6;

test('a fight on a deck comes back out of a save as it was', async () => {
  const query = 'hands&place=harbour&boat=SmallShip&crew=12&out=300&meets=MerryNoose&away=90';
  player = await KeyPlayer.start({ dataFolder: path.resolve('build/province'), query }, 240);
  const { read } = player;
  const deck = () => read.call(player, 'seaHands.deck()') as Promise<Deck>;
  const fights = () =>
    until(
      'a fight aboard',
      async () => {
        const now = await deck();
        return now.fight && now.people.length > 0 ? now : undefined;
      },
      180,
    );

  const before = await fights();
  expect(before.deck).toBe('Small Ship');
  const savedAt = () => read.call(player, `corvelShell.storage.getItem('corvel.save.0')`);
  const old = await savedAt();
  await player.press('F9');
  await until('the save', async () => (await savedAt()) !== old || undefined, 20);
  const saved = await deck();
  await player.press('F12');
  await until(
    'the old world to end',
    async () => (await deck().catch(() => null))?.fight === null || undefined,
    60,
  ).catch(() => {});
  const after = await fights();

  expect(after.deck).toBe(saved.deck);
  expect(after.people.map(({ key }) => key).sort()).toEqual(saved.people.map(({ key }) => key).sort());
  const [floor = 0] = [after.player[1]];
  for (const { at, dead } of after.people) if (!dead) expect(at[1]).toBeGreaterThan(floor - FALLEN);
  expect(Math.hypot(after.player[0]! - saved.player[0]!, after.player[2]! - saved.player[2]!)).toBeLessThan(
    3,
  );
  expect(player.app.errors).toEqual([]);
}, 600_000);
