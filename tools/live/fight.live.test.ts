/** Saves and loads in the middle of a fight. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App, pause, press, quickLoad, until, value } from '../drive/app';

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

test('an orc that is saved in the middle of a fight is as hurt after the load', async () => {
  app = await App.start({ play: true, dataFolder: PROVINCE, query: 'place=crypt&duel=Orc&hands' });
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
  const orc = (all: readonly SavedFoe[]) =>
    all.find(({ entity, fights }) => entity.name === 'Orc' && fights === 'player');

  expect(await value<boolean>(page, `hands.fight('Orc', 'blood')`)).toBe(true);
  const hurt = await until('the orc in the save', async () => orc(await foes()), 30);
  expect(hurt.entity.health).toBeLessThan(hurt.entity.maxHealth);
  await quickLoad(page);
  await app.loaded(window);
  const again = await until('the orc after the load', async () => orc(await foes()), 30);
  expect(again.entity.health).toBeLessThanOrEqual(hurt.entity.health);
  expect(again.entity.maxHealth).toBe(hurt.entity.maxHealth);
  expect(app.errors).toEqual([]);
}, 150_000);
