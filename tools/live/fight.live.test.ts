/** The first fight of a new life, as a player has it: through the cell's door, against the rat in the corridor. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App, pause, press, until, value } from '../drive/app';

const PROVINCE = path.resolve('build/province');

let app: App | undefined;
afterEach(async () => {
  await app?.close();
  app = undefined;
});

interface SavedFoe {
  readonly entity: { readonly name: string; readonly health: number; readonly maxHealth: number };
  readonly fights: string;
}

const STRIKE = `for (const type of ['mousedown', 'mouseup']) window.dispatchEvent(new MouseEvent(type, { button: 2 }))`;

test('a rat is fought with keys, saved in the middle of the fight, and there again as hurt as it was', async () => {
  app = await App.start({ play: true, dataFolder: PROVINCE, query: 'place=cell&hands' });
  const window = await app.window('game');
  await app.loaded(window);
  const { page } = window;
  const foes = async (): Promise<readonly SavedFoe[]> => {
    await press(page, 'F9');
    await pause(300);
    const save = await value<string>(page, `corvelShell.storage.getItem('corvel.save.0')`);
    const scenes = Object.values(JSON.parse(save).sections.foes) as { readonly foes: SavedFoe[] }[];
    return scenes.flatMap((scene) => scene.foes);
  };
  const rat = (all: readonly SavedFoe[]) =>
    all.find(({ entity, fights }) => entity.name === 'Giant Rat' && fights === 'player');

  // Fists do not kill it at the first blow.
  await press(page, 'KeyH');
  expect(await value<boolean>(page, `hands.use('door')`)).toBe(true);
  await pause(1000);
  await press(page, 'KeyW:1000');
  const hurt = await until(
    'a wounded rat',
    async () => {
      await value(page, STRIKE);
      await pause(500);
      const found = rat(await foes());
      // On a slow machine one has not come far yet.
      if (!found) await press(page, 'KeyW:400');
      return found && found.entity.health < found.entity.maxHealth ? found : undefined;
    },
    90,
  );
  await press(page, 'F12');
  await pause(1000);
  await app.loaded(window);
  const again = await until('the rat after the load', async () => rat(await foes()), 30);
  expect(again.entity.health).toBeLessThanOrEqual(hurt.entity.health);
  expect(again.entity.maxHealth).toBe(hurt.entity.maxHealth);
  expect(app.errors).toEqual([]);
}, 150_000);
