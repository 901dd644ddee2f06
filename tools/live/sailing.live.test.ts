/** Boats: rowing, saving at sea, decks in a storm, and pirates. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App, pause, press, quickLoad, until, value } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';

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

test('a boat that is rowed and saved at sea is there after a load, with the player at the oars', async () => {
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
  const distance = (from: SavedBoats, to: SavedBoats) =>
    Math.hypot(to.boats[0]!.x - from.boats[0]!.x, to.boats[0]!.z - from.boats[0]!.z);
  const before = await saved();
  await until(
    'a boat under way',
    async () => {
      await press(page, 'KeyW:2000');
      return distance(before, await saved()) > 3 || undefined;
    },
    60,
  );
  // A boat that was saved under way glides on after loading.
  const rested = await until(
    'a boat at rest',
    async () => {
      const was = await saved();
      await pause(2000);
      const now = await saved();
      return distance(was, now) < 0.2 ? now : undefined;
    },
    60,
  );
  expect(rested.aboard).toMatchObject({ at: null });

  await press(page, 'KeyW:3000');
  await quickLoad(page);
  await app.loaded(window, 120);
  await pause(3000);
  const again = await saved();
  expect(distance(rested, again)).toBeLessThan(1);
  expect(again.aboard).toMatchObject({ at: null });
  expect(app.errors).toEqual([]);
}, 300_000);

test('a boat comes along on a journey by map, and is moored at the quay', async () => {
  const player = await KeyPlayer.start(
    { dataFolder: PROVINCE, query: 'hands&place=harbour&boat=LargeBoat', noRendering: true },
    240,
  );
  app = player.app;
  // The player is at the helm.
  await player.waitForTextIn('body', 'No crew');
  await player.press('KeyV');
  await player.waitForWindow('Travel Map');
  // The search field is above the list.
  await player.press('ArrowUp');
  await player.type('Corvelline');
  await player.press('ArrowDown');
  await player.press('Enter');
  await player.waitForText('Your Large Boat comes along.');
  await player.choose('Set out');
  await player.waitForWorld();
  await until('Corvelline', async () => (await player.look()).place.includes('Corvelline') || undefined, 120);
  await player.waitForObject('thing', 'Your Large Boat');
  expect(await player.act('use', 'thing', 'Your Large Boat')).toBe(true);
  await player.waitForTextIn('body', 'No crew');
  expect(app.errors).toEqual([]);
}, 400_000);

test('the player never falls through a deck: of any boat, in a storm, at the helm, running, and after a load', async () => {
  const query = 'place=harbour&boat=SmallShip&out=700&weather=thunder&trial=decks';
  app = await App.start({ play: true, dataFolder: PROVINCE, query });
  const report = await app.loaded(await app.window('game'), 840);
  expect(report.figures).toMatchObject({ decks: 5, faults: 0 });
}, 900_000);

test('pirates who have boarded are the same people after a load, and as hurt', async () => {
  const query = 'hands&place=harbour&boat=SmallShip&out=700&crew=12&meets=RatsShare&away=90';
  app = await App.start({ play: true, dataFolder: PROVINCE, query });
  const window = await app.window('game');
  await app.loaded(window, 240);
  const { page } = window;
  interface Foe {
    readonly key: string;
    readonly owner: string;
    readonly feet: readonly number[];
    readonly entity: { readonly name: string; readonly health: number };
  }
  const fight = async () => {
    await press(page, 'F9');
    const save = await value<string | null>(page, `corvelShell.storage.getItem('corvel.save.0')`);
    const { boarding, foes, boats } = JSON.parse(save ?? '{"sections":{}}').sections;
    if (!boarding?.foes?.length) return undefined;
    const aboard = (Object.values(foes) as { readonly foes: readonly Foe[] }[])
      .flatMap((scene) => scene.foes)
      .filter(({ owner }) => owner === 'boarding');
    return { boarding, aboard, deck: (boats as SavedBoats).boats[0]! };
  };
  const before = await until('pirates on the deck', fight, 180);
  await quickLoad(page);
  await app.loaded(window, 240);
  const after = await until('the fight after the load', fight, 90);
  expect(after.boarding).toEqual(before.boarding);
  expect(after.deck).toMatchObject({ x: before.deck.x, z: before.deck.z });
  const names = (all: readonly Foe[]) => all.map(({ key, entity }) => [key, entity.name]);
  expect(names(after.aboard)).toEqual(names(before.aboard));
  for (const [at, { feet, entity }] of after.aboard.entries()) {
    expect(entity.health).toBeLessThanOrEqual(before.aboard[at]!.entity.health);
    // They stand on the deck, although the boat moves with the waves.
    expect(Math.abs(feet[1]! - before.aboard[at]!.feet[1]!)).toBeLessThan(0.6);
  }
  expect(app.errors).toEqual([]);
}, 600_000);

test('a ship with the wind behind it escapes a pirate', async () => {
  const query = 'hands&place=harbour&boat=LargeBoat&out=700&crew=6&meets=RatsShare&away=320';
  app = await App.start({ play: true, dataFolder: PROVINCE, query });
  const window = await app.window('game');
  await app.loaded(window, 240);
  expect(await value<boolean>(window.page, 'seaHands.flee()')).toBe(true);
  expect(app.errors).toEqual([]);
}, 600_000);
