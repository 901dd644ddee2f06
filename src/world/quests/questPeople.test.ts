/*
 * Checks lookOf for one faction: the npc id of its named character gives the same look as no id,
 * while another id gives a townsman of the default climate.
 */
import { expect, test } from 'vitest';
import { figureArchive } from '../../core/codes/people';
import { npcOfIndividual } from '../../quests/individuals';
import { lookOf } from './questPeople';

/** Mephala, who looks like a spider. */
const PRINCE = 15;

test('a follower of a Daedra prince does not look like the prince', () => {
  const prince = lookOf({ faction: PRINCE, sex: 'female' });
  expect(lookOf({ faction: PRINCE, sex: 'female', npc: npcOfIndividual(PRINCE) })).toEqual(prince);
  expect(lookOf({ faction: PRINCE, sex: 'male', npc: '7:_mediator' }).archive).toBe(
    figureArchive('northManA'),
  );
});
