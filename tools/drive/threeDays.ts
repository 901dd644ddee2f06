/**
 * Plays a character's first days until the third morning: work, a bed, and a day typical for the class. After every
 * night the game is closed and continued, and nothing may be missing.
 */

import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { SAVES_DIR } from '../../app/lib/fileStorage';
import type { Json } from '../../src/core/saveSection';
import type { AppStart } from './app';
import { KeyPlayer } from './keyPlayer';
import { type Calling, Newcomer } from './newcomer';
import { removeFolder } from './removeFolder';

const NIGHTS_PLAYED = 2;
/** Steps per day. */
const STEPS_PER_DAY = 12;
/**
 * Data that changes between two saves without the player's doing: time, all that depends on it, and waiting stories.
 */
const EXPECTED_CHANGES =
  /^(clock|weather|place|wayfarers|foes|seaShips)\b|heave|^quest\.quests\.\d+\.(resources|tasks)|^questJournal\.changed|^character\.survival|[mM]inute|[tT]ime|fatigue/;

/** An activity typical for the class. */
const CLASS_ACTIVITY: Readonly<Record<Calling, (player: KeyPlayer) => Promise<unknown>>> = {
  Warrior: async (player) => {
    for (let blow = 0; blow < 5; blow++) await player.press('KeyZ:100');
  },
  Archer: (player) => player.press('KeyZ'),
  /** Picks a pocket. */
  Thief: async (player) => {
    await player.press('F1');
    await player.act('use', 'person');
    await player.closeWindows();
    // Otherwise the next use would pick a pocket again instead of talking.
    await player.wait(1);
    await player.press('F2');
  },
  Mage: async (player) => {
    for (let spell = 0; spell < 3; spell++) await player.press('KeyQ:100');
  },
};

/** Throws if something is missing or an error was logged. `tell` is called with progress messages. */
export async function playThreeDays(
  start: AppStart,
  calling: Calling,
  seed: number,
  tell: (line: string) => void = () => {},
): Promise<void> {
  const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-days-'));
  let player = await KeyPlayer.start({ ...start, storageRoot });
  try {
    let newcomer = new Newcomer(player, tell);
    await newcomer.begin(calling, seed);
    await newcomer.playUntilPaid();
    for (let night = 1; night <= NIGHTS_PLAYED; night++) {
      await newcomer.spendNight();
      const evening = await saveGame(player, storageRoot);
      await player.app.close();
      player = await KeyPlayer.start({ ...start, storageRoot });
      newcomer = new Newcomer(player, tell);
      await player.disableRendering();
      await player.pressMenuEntry('Continue');
      await player.waitForWorld();
      const morning = await saveGame(player, storageRoot);
      const lost = lostBetween(evening.sections, morning.sections);
      if (lost.length > 0) throw new Error(`After night ${night} it is not as it was: ${lost.join('; ')}`);
      tell(`Night ${night} is over: ${morning.info.place}, ${morning.info.gold} gold.`);
      await CLASS_ACTIVITY[calling](player);
      for (let deed = 0; deed < STEPS_PER_DAY && night < NIGHTS_PLAYED; deed++) await newcomer.playStep();
    }
  } catch (error) {
    tell(await player.describe());
    throw error;
  } finally {
    await player.app.close();
    removeFolder(storageRoot);
  }
}

interface Save {
  readonly info: { readonly stamp: string; readonly place: string; readonly gold: number };
  readonly sections: Json;
}

/** Reads the quick save from disk. */
function readQuickSave(folder: string): Save | null {
  const file = path.join(folder, SAVES_DIR, 'SAVE0', 'SaveData.txt');
  return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Save) : null;
}

async function saveGame(player: KeyPlayer, folder: string): Promise<Save> {
  const before = readQuickSave(folder)?.info.stamp;
  await player.closeWindows();
  await player.press('F9');
  const save = readQuickSave(folder);
  if (!save || save.info.stamp === before) throw new Error('Nothing was saved.');
  const { errors } = player.app;
  if (errors.length > 0) throw new Error(`The log has errors: ${errors.join('; ')}`);
  return save;
}

/** What the second save lacks or has changed, without the data in `FLOWS`. */
export const lostBetween = (before: Json, after: Json): readonly string[] =>
  differences(before, after).filter((line) => !EXPECTED_CHANGES.test(line));

/** Paths at which two values differ. Additions, such as a new letter, do not count. */
function differences(before: Json | undefined, after: Json | undefined, at = ''): readonly string[] {
  if (before !== null && after !== null && typeof before === 'object' && typeof after === 'object') {
    const there = after as Readonly<Record<string, Json>>;
    return Object.entries(before).flatMap(([key, value]) =>
      differences(value, there[key], at === '' ? key : `${at}.${key}`),
    );
  }
  return before === after ? [] : [`${at}: ${JSON.stringify(before)} is ${JSON.stringify(after)}`];
}
