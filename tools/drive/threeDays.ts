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
import { throwAway } from './throwAway';

const NIGHTS = 2;
/** Steps per day. */
const DEEDS = 12;
/**
 * Data that changes between two saves without the player's doing: time, all that depends on it, and waiting stories.
 */
const FLOWS =
  /^(clock|weather|place|wayfarers|foes|seaShips)\b|heave|^quest\.quests\.\d+\.(resources|tasks)|^questJournal\.changed|^character\.survival|[mM]inute|[tT]ime|fatigue/;

/** An activity typical for the class. */
const OWN_WORK: Readonly<Record<Calling, (player: KeyPlayer) => Promise<unknown>>> = {
  Warrior: async (player) => {
    for (let blow = 0; blow < 5; blow++) await player.press('KeyZ:100');
  },
  Archer: (player) => player.press('KeyZ'),
  /** Picks a pocket. */
  Thief: async (player) => {
    await player.press('F1');
    await player.does('use', 'person');
    await player.takesLeave();
    // Otherwise the next use would pick a pocket again instead of talking.
    await player.waits(1);
    await player.press('F2');
  },
  Mage: async (player) => {
    for (let spell = 0; spell < 3; spell++) await player.press('KeyQ:100');
  },
};

/** Throws if something is missing or an error was logged. `tell` is called with progress messages. */
export async function livesThreeDays(
  start: AppStart,
  calling: Calling,
  seed: number,
  tell: (line: string) => void = () => {},
): Promise<void> {
  const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-days-'));
  let player = await KeyPlayer.start({ ...start, storageRoot });
  try {
    let newcomer = new Newcomer(player, tell);
    await newcomer.begins(calling, seed);
    await newcomer.earns();
    for (let night = 1; night <= NIGHTS; night++) {
      await newcomer.sleepsOut();
      const evening = await keeps(player, storageRoot);
      await player.app.close();
      player = await KeyPlayer.start({ ...start, storageRoot });
      newcomer = new Newcomer(player, tell);
      await player.playsBlindfold();
      await player.fromTitle('Continue');
      await player.inWorld();
      const morning = await keeps(player, storageRoot);
      const lost = lostBetween(evening.sections, morning.sections);
      if (lost.length > 0) throw new Error(`After night ${night} it is not as it was: ${lost.join('; ')}`);
      tell(`Night ${night} is over: ${morning.info.place}, ${morning.info.gold} gold.`);
      await OWN_WORK[calling](player);
      for (let deed = 0; deed < DEEDS && night < NIGHTS; deed++) await newcomer.goesOn();
    }
  } catch (error) {
    tell(await player.tells());
    throw error;
  } finally {
    await player.app.close();
    throwAway(storageRoot);
  }
}

interface Save {
  readonly info: { readonly stamp: string; readonly place: string; readonly gold: number };
  readonly sections: Json;
}

/** Reads the quick save from disk. */
function quickSave(folder: string): Save | null {
  const file = path.join(folder, SAVES_DIR, 'SAVE0', 'SaveData.txt');
  return existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as Save) : null;
}

async function keeps(player: KeyPlayer, folder: string): Promise<Save> {
  const before = quickSave(folder)?.info.stamp;
  await player.takesLeave();
  await player.press('F9');
  const save = quickSave(folder);
  if (!save || save.info.stamp === before) throw new Error('Nothing was saved.');
  const { errors } = player.app;
  if (errors.length > 0) throw new Error(`The log has errors: ${errors.join('; ')}`);
  return save;
}

/** What the second save lacks or has changed, without the data in `FLOWS`. */
export const lostBetween = (before: Json, after: Json): readonly string[] =>
  differences(before, after).filter((line) => !FLOWS.test(line));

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
