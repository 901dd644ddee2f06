import { afterEach, expect, it, vi } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { Emitter } from '../../core/emitter';
import { addEffect } from '../../rules/magic/activeEffects';
import { testFight } from '../../scenes/foes/testFights';
import { t } from '../../text/textManager';
import * as notify from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import type { HideoutCamps } from './hideoutCamps';
import { Squads } from './squads';

afterEach(() => vi.restoreAllMocks());

/** A camp whose people fight the player; the first one leads. `said` is what the game tells. */
function squad(careers: readonly number[]) {
  const fight = testFight(3);
  const { player, stage } = fight;
  const people = careers.map((career, place) => {
    const foe = fight.add(career, place * 2, 8);
    foe.owner = 'camp';
    foe.ai.struckBy(player, 0, stage);
    return foe;
  });
  const played = new Emitter<[number]>();
  const world = testWorld({ player: player.entity, body: { pos: [0, 0, 0] }, played });
  const fights = { stage, player, enhanced: true, foeName: ({ name }: { name: string }) => name };
  const band = { giants: false };
  const camps = { folk: { at: () => people }, bandOfSite: () => band, nameOf: () => 'band' };
  new Squads(world, fights as unknown as Fights, camps as unknown as HideoutCamps);
  const said: string[] = [];
  vi.spyOn(notify, 'hudText').mockImplementation((line) => void said.push(String(line)));
  return { people, played, world, said };
}

it.each([
  ['heals the wounded', false, true],
  ['who is paralysed heals nobody', true, false],
])('a shaman %s', (_, isParalysed, heals) => {
  const { people, played } = squad([FOE.Orc, FOE.OrcShaman]);
  const [orc, shaman] = [people[0]!.entity, people[1]!.entity];
  orc.health = 1;
  if (isParalysed)
    addEffect(shaman, { kind: 'paralyze', source: 'spell', name: '', magnitude: 0, minutesLeft: 9 });
  played.emit(2);
  expect(orc.health > 1).toBe(heals);
});

it.each([
  ['run when their leader dies', 'free', true],
  ['who have surrendered stay when their leader dies', 'yielded', false],
] as const)('people of a band %s', (_, stance, run) => {
  const { people, world, said } = squad([FOE.Warrior, FOE.Thief, FOE.Thief]);
  const [leader, ...others] = people;
  for (const foe of others) foe.stance = stance;
  leader!.dead = true;
  world.events.foeDied.emit(leader!, true, null);
  expect(others.map(({ ai }) => ai.flees)).toEqual([run, run]);
  const who = leader!.entity.name;
  expect(said).toEqual(run ? [t('lw.squad.breaks', { who, band: 'band' })] : []);
});
