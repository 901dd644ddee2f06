/*
 * Builds a harbour over a bare test world and counts the topics it answers with for three people.
 * The last row keeps the sailor's sprite but changes the faction, so the choice must rest on
 * faction and place, not on looks.
 */
import { expect, it } from 'vitest';
import { FACTION } from '../../../core/codes/factions';
import { figureArchive } from '../../../core/codes/people';
import type { StandingPerson } from '../../../scenes/scene';
import { writeModSetting } from '../../../systems/settings/modSettings';
import { testWorld } from '../../testWorld';
import type { Fleet } from '../fleet';
import { MOD } from '../seaMod';
import type { HarbourFerry } from './ferry';
import { Harbour } from './harbour';
import type { PrivateerDesk } from './privateerDesk';

it.each([
  ['a sailor on the quay', FACTION.Seafarers, 'exterior', 2],
  ['a sailor in a warehouse', FACTION.Seafarers, 'interior', 0],
  ['a stallkeeper who looks like a sailor', FACTION.Merchants, 'exterior', 0],
] as const)('%s deals in boats and work for them: topics', (_, factionId, mode, topics) => {
  writeModSetting(MOD, 'Enabled', true);
  const world = testWorld({});
  // The constructor stores the fleet, desk and ferry without calling them, so empty objects are
  // enough here.
  new Harbour(world, {} as Fleet, {} as PrivateerDesk, {} as HarbourFerry);
  const flat = { archive: figureArchive('sailorMan'), record: 0 };
  const person = { factionId, flat, scene: { mode } } as unknown as StandingPerson;
  expect(world.talk.topics.all(person).flat()).toHaveLength(topics);
});
