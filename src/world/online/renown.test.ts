/*
 * Drives Renown with a fake service and a mocked news card, to check when a level is shown and
 * when it takes effect. Levels come in as answers to reports, and are read back from the card's
 * calls or the shared switches.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { AccountService } from '../../net/account/accountService';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { switches } from '../../rules/switches';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { Renown } from './renown';

/**
 * Hoisted because vi.mock runs before the imports, and its factory needs this function by then.
 */
const showNewsCard = vi.hoisted(() => vi.fn());
vi.mock('../../ui/hud/newsCard', () => ({ showNewsCard }));

test('the first report of a session shows a new level', async () => {
  const world = testWorld({ playedFrame: new Emitter<[number]>(), player: testCharacter() });
  const client = { notice: new Emitter(), sendRenown: () => {} } as unknown as RareziSessionClient;
  const service = { ask: async () => ({ ok: true, level: 3 }) } as unknown as AccountService;
  const renown = new Renown(world, client, service, 'ada');
  renown.setLevel(2);
  renown.count('gates');
  await renown.report();
  expect(showNewsCard).toHaveBeenCalledOnce();
  renown.end();
});

test('seals grow with the renown level from the service, and are inactive in the next game', async () => {
  const playedFrame = new Emitter<[number]>();
  const world = testWorld({ playedFrame, player: testCharacter() });
  const client = { notice: new Emitter(), sendRenown: () => {} } as unknown as RareziSessionClient;
  let told = Promise.resolve({ ok: true, level: 6 });
  const renown = new Renown(world, client, { ask: () => told } as unknown as AccountService, 'ada');
  renown.count('felled');
  // 1000 seconds use up the wait of 45, so this frame sends a report.
  playedFrame.emit(1000);
  // The report began to await this promise first, so its answer is handled before the test goes
  // on.
  await told;
  expect(switches.renown).toBe(6);
  // The last deeds are sent at the end, and answered afterwards.
  renown.count('felled');
  told = Promise.resolve({ ok: true, level: 7 });
  renown.end();
  // Level 7 arrives after the end and is dropped, so the 0 set by end stays.
  await told;
  expect(switches.renown).toBe(0);
});
