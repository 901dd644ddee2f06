/** The beginning of an evening, by keys alone: a character is made, wakes, dresses, waits and is saved. */

import path from 'node:path';
import { expect, test } from 'vitest';
import { App, press, until, value } from '../drive/app';

const TITLE = 'document.querySelector(".layer:not([inert]) .window h2")?.textContent ?? ""';
const FOCUSED = 'document.activeElement?.textContent?.trim() ?? ""';

test('New Game by keys alone: from the first screen to the first save', async () => {
  const app = await App.start({ play: true, dataFolder: path.resolve('build/province') });
  try {
    const window = await app.window('game');
    const { page } = window;
    await app.loaded(window);
    const title = (wanted: string) =>
      until(
        `the window "${wanted}"`,
        async () => ((await value<string>(page, TITLE)) === wanted ? true : undefined),
        60,
      );
    /** Walks with an arrow key until something has the light. */
    const walkTo = async (wanted: string, arrow = 'ArrowDown') => {
      for (let step = 0; step < 12; step++) {
        if ((await value<string>(page, FOCUSED)).startsWith(wanted)) return;
        await press(page, arrow);
      }
      throw new Error(`The arrows do not lead to "${wanted}".`);
    };

    await until('the menu', async () => {
      await press(page, 'Enter');
      return (await value<string>(page, TITLE)) === 'Who are your people?' ? true : undefined;
    });
    await walkTo('Esc');
    await walkTo('Surprise me', 'ArrowLeft');
    await press(page, 'Enter');
    await until('the light on Begin', async () =>
      (await value<string>(page, FOCUSED)) === 'Begin' ? true : undefined,
    );
    await press(page, 'Enter');
    await until(
      'the world',
      () => value<true | undefined>(page, 'document.querySelector(".hud") ? true : undefined'),
      120,
    );
    await until(
      'the loading screen to lift',
      () => value<true | undefined>(page, 'document.querySelector(".loading") ? undefined : true'),
      120,
    );

    // The story may begin with a letter or a word: they are read.
    await until('a clear view', async () => {
      const open = await value<boolean>(page, 'document.querySelector(".layer") !== null');
      if (open) await press(page, 'Escape');
      return open ? undefined : true;
    });

    // What one wears comes off and goes on again.
    await press(page, 'KeyI');
    await title('Inventory');
    const worn = () => value<number>(page, 'document.querySelectorAll(".item.worn").length');
    const before = await worn();
    await press(page, 'Enter');
    expect(await worn()).toBe(before - 1);
    await press(page, 'KeyI');

    await press(page, 'KeyR');
    await title('Rest');
    await walkTo('Wait for');
    await press(page, 'Enter');
    await until(
      'the end of the waiting',
      async () =>
        (await value<string>(page, 'document.querySelector(".resting")?.textContent ?? ""')).includes(
          'waited',
        )
          ? true
          : undefined,
      60,
    );
    await press(page, 'Escape');

    await press(page, 'F9');
    await until(
      'the save',
      async () =>
        (await value<string | null>(page, 'corvelShell.storage.getItem("corvel.save.0")')) ?? undefined,
    );
    expect(app.errors).toEqual([]);
  } finally {
    await app.close();
  }
}, 400_000);
