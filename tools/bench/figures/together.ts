/** Measures how soon a second player sees that a foe has died. */

import path from 'node:path';
import { until } from '../../drive/app';
import { KeyPlayer } from '../../drive/keyPlayer';
import { registerCharacter, temporaryFolder } from '../../drive/onlinePlayer';
import { removeFolder } from '../../drive/removeFolder';
import { host } from '../../online/host';
import type { Figures } from '../figure';

/**
 * Sets the number of rats in Ann's duel, the number both games must see before the fight, and the
 * number of falls to wait for.
 */
const FOES = 5;

/** Records when foes fall, and the page's frame times. */
const WATCH = `{
  globalThis.seen = { falls: [], frames: [] };
  let [left, before] = [hands.look().foes, performance.now()];
  const look = () => {
    const now = performance.now();
    seen.frames.push(now - before);
    before = now;
    for (const { foes } = hands.look(); left > foes; left--) seen.falls.push(Date.now());
    requestAnimationFrame(look);
  };
  look();
}`;

interface Seen {
  readonly falls: readonly number[];
  readonly frames: readonly number[];
}

/**
 * The median, taken from a sorted copy so that the order of the falls is kept. With an even count
 * it is the upper of the two middle values: 1, 2, 3, 4 gives 3. An empty list gives NaN.
 */
const middleOf = (values: readonly number[]): number =>
  [...values].sort((one, other) => one - other)[Math.floor(values.length / 2)] ?? Number.NaN;

async function measureFalls(): Promise<{ readonly apart: number; readonly frame: number }> {
  const folder = temporaryFolder();
  const hosted = await host(folder);
  const games: KeyPlayer[] = [];
  try {
    // Only Ann asks for the duel. Ben enters the same place on the same host, so whatever he sees
    // of the rats comes from the shared game.
    for (const [name, wish] of [
      ['Ann', `&duel=${Array(FOES).fill('Giant Rat')}`],
      ['Ben', ''],
    ] as const) {
      const storageRoot = path.join(folder, name);
      const query = `hands&place=crypt&character=${await registerCharacter(hosted, storageRoot, name)}${wish}`;
      const dataFolder = path.resolve('build/province');
      const game = await KeyPlayer.start({ query, dataFolder, storageRoot }, 180);
      // Added before the next step that may fail, so that the `finally` block closes this game
      // too.
      games.push(game);
      await game.disableRendering();
    }
    const [ann, ben] = games as [KeyPlayer, KeyPlayer];
    // The dungeon's own foes count as well, so there may be more than `FOES`.
    const areSeen = async () => {
      const [one, other] = [(await ann.look()).foes, (await ben.look()).foes];
      // Equal counts matter as well as enough foes: `WATCH` takes the current count as its start,
      // and the falls are later paired by their order.
      return (one >= FOES && one === other) || undefined;
    };
    await until('both to see them', areSeen, 120);
    for (const game of games) await game.read(WATCH);
    const seen = async (game: KeyPlayer) => game.read<Seen>('seen');
    // Ann fights until her page has recorded enough falls. A fight that reports failure ends the
    // loop too, and the wait below then decides.
    while ((await seen(ann)).falls.length < FOES && (await ann.act('fight', 'Rat')));
    const [one, other] = await until('both to have seen all fall', async () => {
      const both = [await seen(ann), await seen(ben)] as const;
      return both.every(({ falls }) => falls.length >= FOES) ? both : undefined;
    });
    // Pairs the first fall in one game with the first in the other, and so on. The times come from
    // `Date.now`, because `performance.now` counts from a different start in each page. Gaps of
    // 12, 40, 18, 15 and 20 ms give 18, so a single late one does not set the figure.
    return {
      apart: middleOf(one.falls.map((at, fall) => Math.abs(at - other.falls[fall]!))),
      frame: middleOf(other.frames),
    };
  } finally {
    // Games close before their host stops, and the folder goes last because both keep their data
    // in it.
    for (const { app } of games) await app.close();
    await hosted.stop();
    removeFolder(folder);
  }
}

export const figures: Figures = {
  async "online: a foe's fall, until the other game sees it"() {
    const { apart, frame } = await measureFalls();
    return { value: apart, unit: 'ms', yardstick: frame, yardstickIs: 'a frame of that game' };
  },
};
