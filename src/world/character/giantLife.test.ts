/** The player is a giant. */

import { expect, it } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { FOE } from '../../core/codes/foes';
import { BUILDING } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import { testCharacter } from '../../rules/testCharacter';
import type { FoeOwner } from '../../scenes/foes/foeOwner';
import { testFight } from '../../scenes/foes/testFights';
import type { Creature } from '../../scenes/people/creatures';
import type { BuildingSite } from '../../scenes/scene';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { GiantLife } from './giantLife';

// The weapon is drawn in both cases. Only the answer about a battle differs, and it decides
// whether the guard attacks.
it.each([
  ['walking through a town', false, 1],
  ['defending the town', true, 0],
])('guards and a giant %s with a drawn weapon', (_, isFighting, attacks) => {
  const played = new Emitter<[seconds: number]>();
  const guard = { takesArms: () => {} } as Creature;
  const world = testWorld({
    played,
    player: testCharacter({ race: 'giant' }),
    body: { pos: [0, 0, 0] },
    controller: { mode: 'exterior', scene: { stage: { creatures: { near: () => [guard] } } } },
    townHere: () => ({ plan: { location: { mapTableData: { locationType: 0 } } } }),
  });
  // Null stands for no battle; the case of the defender answers 1.
  world.combat.battles.answer('fights', () => (isFighting ? 1 : null));
  const provoked: Creature[] = [];
  const fights = {
    stage: null,
    weapon: { arm: { drawn: true } },
    // Records the guard instead of starting a fight, so the length of the list is the number of
    // attacks.
    provoke: async (creature: Creature) => provoked.push(creature),
  };
  // The instance is not kept, because the test reaches it only through the `played` emitter of the
  // world.
  new GiantLife(world, fights as unknown as Fights);
  // Ten ticks of a second each, yet one provocation at most is expected: the guard must not be
  // provoked anew on every tick.
  for (let second = 0; second < 10; second++) played.emit(1);
  expect(provoked).toHaveLength(attacks);
});

// The first two cases differ only in honour, which decides whether the giant fights the orc for
// the player. The last has the same honour as the second but an arena owner, and there the giant
// strikes the player and spares the orc.
it.each<[who: string, owner: FoeOwner, honour: number, player: 'struck' | 'safe', orc: 'falls' | 'lives']>([
  ['of the mountains leaves its kin alone', 'place', 0, 'safe', 'lives'],
  ['of the mountains fights beside a clansman', 'place', 10, 'safe', 'falls'],
  ['in the arena fights its kin', 'arena', 10, 'struck', 'lives'],
])('a giant %s', (_, owner, honour, player, orc) => {
  const { stage, add, pass, log } = testFight();
  const giant = Object.assign(add(FOE.Giant, 0, 12, Math.PI), { owner });
  const played = new Emitter<[seconds: number]>();
  const world = testWorld({
    played,
    player: testCharacter({ race: 'giant' }),
    body: { pos: [0, 0, 0] },
    clock: { ownMinutes: 0 },
    controller: { mode: 'dungeon' },
    townHere: () => null,
  });
  const fights = { stage, player: stage.player, weapon: { arm: { drawn: false } } };
  const life = new GiantLife(world, fights as unknown as Fights);
  // Honour is loaded as from a save, before the first tick, so that the giant is judged by it from
  // the start.
  life.section.load({ honour });
  // Gives the giant the chance to pick a target before GiantLife has its first tick, which then
  // has to deal with a foe that may already be hostile.
  pass(1, () => giant.ai.target !== null);
  played.emit(1);
  pass(8);
  // The fight log shows whether a blow landed on the player during the eight seconds after that
  // tick.
  expect(log.some((line) => line.startsWith('struck'))).toBe(player === 'struck');
  // The orc joins only now, so the check on the player above is not affected by it.
  const other = add(FOE.Orc, 3, 6, 0);
  other.ai._armedTargeting = false;
  pass(20, () => other.dead);
  expect(other.dead).toBe(orc === 'falls');
});

it('townspeople bar their doors to a giant, but thieves let theirs in', () => {
  const world = testWorld({ played: new Emitter(), player: testCharacter({ race: 'giant' }) });
  // An empty object will do for the fights, as this test only asks about doors.
  new GiantLife(world, {} as Fights);
  // Both houses have the same building type, so the faction alone makes the difference. A refusal
  // of null means that the door is open to the giant.
  const isBarred = (factionId: number) => {
    const data = { buildingType: BUILDING.House2, factionId };
    return world.doors.refusal({ building: { data } } as BuildingSite) !== null;
  };
  expect([isBarred(0), isBarred(FACTION.ThievesGuild)]).toEqual([true, false]);
});
