import { expect, onTestFinished, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import { testCharacter } from '../../rules/testCharacter';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import { testWorld } from '../testWorld';
import { Household } from './household';

test('the player is told once when the day of the wedding has come', () => {
  const played = new Emitter<[seconds: number]>();
  const clock = { ownMinutes: 0 };
  const living = { emigrants: [], isDead: () => false };
  const household = new Household(testWorld({ played, clock, living, player: testCharacter() }));
  onTestFinished(() => household.end());
  const bond = { with: '7/3.a', name: 'Ada', stage: 'betrothed', favour: 6, asked: 10, wedding: 17 };
  household.section.load({ members: [], bond, others: [], day: 15 } as unknown as Json, []);
  const told: string[] = [];
  onTestFinished(onHudText((line) => told.push(line)));
  const toldOn = (day: number) => {
    clock.ownMinutes = day * MINUTES_PER_DAY;
    played.emit(1);
    return told.splice(0);
  };
  expect([16, 18, 19].map(toldOn)).toEqual([[], [t('family.wedding.today', { name: 'Ada' })], []]);
});
