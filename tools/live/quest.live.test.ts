/**
 * Quests in the real game: one is accepted in a guild hall, finished in a dungeon and paid; all others find their
 * places; one is loaded in a house; one goes on during a journey.
 */

import path from 'node:path';
import { expect, test } from 'vitest';
import { App } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';

test('a quest can be accepted, finished and paid', async () => {
  const query = 'place=square&trial=quest';
  const app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query });
  try {
    const { figures } = await app.loaded(await app.window('game'), 200);
    expect(figures['questPaid']).toBeGreaterThan(0);
    expect(figures['questsRefused']).toBe(0);
  } finally {
    await app.close();
  }
}, 240_000);

test('what quests put into houses, palaces, temples and dungeons is found there', async () => {
  const query = 'place=square&visit=N0B21Y14,N0B30Y15,N0B00Y08,N0C00Y10';
  const app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query });
  try {
    const { figures } = await app.loaded(await app.window('game'), 200);
    expect(figures['questThings']).toBe(7);
  } finally {
    await app.close();
  }
}, 240_000);

const startAt = (place: string): Promise<KeyPlayer> =>
  KeyPlayer.start({
    dataFolder: path.resolve('build/province'),
    query: `place=${place}&hands`,
    noRendering: true,
  });

/** Murderers wait in the street for the player and a friend whom the player meets in a house. */
const AMBUSH = 'M0B11Y18';

test('a player who loads a game in a house has not left it', async () => {
  const player = await startAt('tavern');
  const whatHappened = () =>
    player.read(`(() => {
      const quest = hands.quests.engine.running('${AMBUSH}');
      const foes = quest.getFoe('_F.03').spawned;
      return [hands.look().mode, foes, quest.isSet('_S.06') && 'met', quest.isSet('_S.09') && 'ambushed'];
    })()`);
  try {
    await player.read(`hands.takeQuest('${AMBUSH}')`);
    await player.waitForText('Walk beside');
    await player.closeWindows();
    await player.read(`(async () => {
      const { engine, travels } = hands.quests;
      const quest = engine.running('${AMBUSH}');
      await travels.moveTo(quest.getPlace('_targethouse').siteDetails, null);
      quest.setTask('_S.06');
      quest.getFoe('_F.03').spawned = 3;
      engine.handle();
    })()`);
    await player.waitForText('the right sleeve');
    await player.closeWindows();
    await player.press('F9');
    await player.read('hands.fall()');
    await player.reloadAfterDeath();
    expect(await whatHappened()).toEqual(['interior', 3, 'met', false]);
  } finally {
    await player.app.close();
  }
}, 150_000);

/** A warrior comes for the player every quarter of an hour. */
const PURSUED = 'Q0C00Y03';

test('pursuers meet the player at the end of a journey, not where it began', async () => {
  const player = await startAt('gate');
  try {
    await player.read(`hands.takeQuest('${PURSUED}')`);
    await player.waitForText('Close');
    await player.closeWindows();
    const travel = `(async () => {
      const { world, quests } = hands;
      const { x, y } = world.streamer.current;
      world.clock.advance(600);
      await world.moveTo({ pixel: { x: x + 12, y }, outside: [400, 0, 400], yaw: 0 });
      const { spawned, leftBehind = 0 } = quests.engine.running('${PURSUED}').getFoe('_warrior');
      return { spawned, leftBehind };
    })()`;
    expect(await player.read(travel)).toEqual({ spawned: 1, leftBehind: 0 });
  } finally {
    await player.app.close();
  }
}, 150_000);
