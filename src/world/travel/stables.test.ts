/*
 * Registers the stable topics in a test world and compares the labels a carriage driver offers
 * with wagon wear switched off and on.
 */
import { expect, it } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import type { StandingPerson } from '../../scenes/scene';
import { writeSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { testWorld } from '../testWorld';
import type { Riding } from './riding';
import { keepStables } from './stables';

it.each(['off', 'boons'] as const)('drivers mend wagons only if these wear out (wear: %s)', (rule) => {
  writeSetting('World', 'WagonUpkeep', rule);
  const world = testWorld({ player: testCharacter({ items: [makeByName('Cart')] }) });
  // Both flags are false, so the stabling topics stay empty and whatever label remains comes from
  // the repair topics.
  keepStables(world, { stabled: false, canStable: false } as Riding);
  const driver = { factionId: FACTION.CarriageDrivers, scene: {} } as StandingPerson;
  const topics = world.talk.topics.all(driver).flat();
  expect(topics.map(({ label }) => label)).toEqual(rule === 'off' ? [] : [t('stable.mend')]);
});
