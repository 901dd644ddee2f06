import { expect, test } from 'vitest';
import { Answers } from '../../core/answers';
import { Emitter } from '../../core/emitter';
import type { QuestEngine } from '../../quests/machine/engine';
import type { FoeOrders } from '../../quests/questHost';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { QuestFoes } from './questFoes';

test.each([
  { sent: 'the dead of the capital', quest: 'S0000977', level: 1, comes: false },
  { sent: 'the dead of the capital', quest: 'S0000977', level: 12, comes: true },
  { sent: 'whoever an errand is about', quest: 'M0B00Y00', level: 1, comes: true },
])('$sent after a player of level $level: $comes', ({ quest, level, comes }) => {
  const events = { played: new Emitter(), foeStruck: new Emitter(), foeDied: new Emitter() };
  const world = {
    ...events,
    player: { level },
    controller: { scene: { stage: {} } },
    body: { pos: [0, 0, 0] },
    hooks: { ...events, speakToFoe: new Answers(), raidSpots: () => [[0, 0, 0]] },
  } as unknown as WorldRuntime;
  const engine = { getQuest: () => ({ definition: { key: quest } }) } as unknown as QuestEngine;
  const foes = new QuestFoes(world, { stage: null } as unknown as Fights, () => engine);
  const orders = { ref: { uid: 1, symbol: '_wraith' }, kind: 23 } as unknown as FoeOrders;
  expect(foes.answers.spawnFoes(orders, 1)).toBe(comes);
});
