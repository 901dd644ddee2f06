/** A first voyage, as a player has it: rowed out of the harbour, saved on the water, and there again at the helm. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App, pause, press, until, value } from '../drive/app';

const PROVINCE = path.resolve('build/province');

let app: App | undefined;
afterEach(async () => {
  await app?.close();
  app = undefined;
});

interface SavedBoats {
  readonly boats: readonly { readonly x: number; readonly z: number }[];
  readonly aboard: { readonly at: unknown } | null;
}

test('a boat is rowed, saved on the water, and there again with the player at her oars', async () => {
  const query = 'place=harbour&boat=Rowboat&out=450&heading=180';
  app = await App.start({ play: true, dataFolder: PROVINCE, query });
  const window = await app.window('game');
  await app.loaded(window, 120);
  const { page } = window;
  const saved = async (): Promise<SavedBoats> => {
    const kept = () => value<string | null>(page, `corvelShell.storage.getItem('corvel.save.0')`);
    const before = await kept();
    await press(page, 'F9');
    const save = await until(
      'the save',
      async () => {
        const now = await kept();
        return now !== null && now !== before ? now : undefined;
      },
      20,
    );
    return JSON.parse(save).sections.boats as SavedBoats;
  };
  const before = (await saved()).boats[0]!;
  const rowed = await until(
    'a boat under way',
    async () => {
      await press(page, 'KeyW:2000');
      const now = await saved();
      return Math.hypot(now.boats[0]!.x - before.x, now.boats[0]!.z - before.z) > 3 ? now : undefined;
    },
    60,
  );
  expect(rowed.aboard).toMatchObject({ at: null });

  await press(page, 'F12');
  await pause(1000);
  await app.loaded(window, 120);
  await pause(3000);
  // Until the save is there again, she glides on from where she was rowed.
  const again = await until(
    'the boat where she was saved',
    async () => {
      const now = await saved();
      const [was, is] = [rowed.boats[0]!, now.boats[0]!];
      return Math.hypot(is.x - was.x, is.z - was.z) < 1 ? now : undefined;
    },
    60,
  );
  expect(again.aboard).toMatchObject({ at: null });
  expect(app.errors).toEqual([]);
}, 300_000);
