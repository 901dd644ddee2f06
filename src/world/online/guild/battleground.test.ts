/*
 * Runs a real battleground against a scripted client and account service, and checks how a fighter
 * enters and leaves a battle. The setup advances the battleground until the player has joined, and
 * each test then changes the world, the client or the player's health. Notices and updates drive
 * the battleground, while the list of requests, the duty hint and the player's health show the
 * outcome.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { UnknownRecord } from '../../../core/loose';
import { mapIdOf } from '../../../core/units';
import type { AccountService } from '../../../net/account/accountService';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { testCharacter } from '../../../rules/testCharacter';
import type { Fights } from '../../fights/fights';
import { testWorld } from '../../testWorld';
import { Battleground } from './battleground';

/** Ann stands on the ground of a battle that has begun, beside an opponent. */
async function joinBattle() {
  const player = testCharacter();
  const here = { x: 3, y: 4 };
  const world = testWorld({
    player,
    body: { pos: [0, 0, 0] },
    controller: { mode: 'exterior' },
    streamer: { current: here },
    data: { maps: { placeOn: () => null } },
  });
  const client = {
    guildOk: true,
    peers: new Map([['bo', { id: 'bo', feet: [1, 0, 0] }]]),
    notice: new Emitter<[kind: string, args: UnknownRecord]>(),
    on: () => () => {},
    // In milliseconds, while the record's `i` is in seconds: 2000 is past 1 * 1000, so the battle
    // has begun.
    serviceTime: () => 2000,
  };
  const battle = {
    record: { s: 'b', ...here, c: mapIdOf(here), i: 1, e: 600 },
    attack: { id: 'owls', name: 'Owls' },
    defend: { id: 'cats', name: 'Cats' },
    roll: { ann: { side: 'attack', down: false }, bo: { side: 'defend', down: false } },
  };
  const asked: string[] = [];
  const service = {
    ask: async (what: string) => {
      asked.push(what);
      if (what === 'fellInBattle') {
        // The roll changes only after a delay, so a state requested without waiting for this
        // answer would still show Ann standing.
        await new Promise((resolve) => setTimeout(resolve));
        battle.roll.ann.down = true;
      }
      return { ok: true, battle, town: 'Aldcroft' };
    },
  };
  const battleground = new Battleground(
    world,
    { stage: null } as unknown as Fights,
    client as unknown as RareziSessionClient,
    service as unknown as AccountService,
    'ann',
  );
  const pass = async (seconds: number) => {
    battleground.update(seconds);
    // Lets the requests started by the update finish, as no new ones begin while they run.
    await new Promise((resolve) => setTimeout(resolve));
  };
  // The first round fetches the battle, the second joins it, and the third reads the state again
  // as a fighter.
  for (let requests = 0; requests < 3; requests++) await pass(60);
  return { battleground, world, client, player, asked, pass, duty: () => world.hud.duty.first()?.name };
}

test('an opponent nearby prevents rest and journeys', async () => {
  const { world, client } = await joinBattle();
  expect(world.combat.inBattle()).toBe(true);
  client.notice.emit('battleOver', {});
  expect(world.combat.inBattle()).toBe(false);
});

test('who has died elsewhere is not raised by the end of the battle', async () => {
  const { client, player, duty } = await joinBattle();
  const { health } = player;
  player.health = 1;
  client.notice.emit('battleOver', {});
  expect([player.health, duty()]).toEqual([health, undefined]);
  const fallen = await joinBattle();
  // Only health above 0 is raised to the value at joining.
  fallen.player.health = 0;
  fallen.client.notice.emit('battleOver', {});
  expect(fallen.player.health).toBe(0);
});

test('the battle is over for a member who leaves the guild', async () => {
  const { battleground, client, duty } = await joinBattle();
  expect(duty()).toBeDefined();
  client.guildOk = false;
  // 0.1 seconds are too short for a request, so the duty disappears without an answer from the
  // service.
  battleground.update(0.1);
  expect(duty()).toBeUndefined();
});

test('a fighter who goes indoors for long no longer counts as standing', async () => {
  const { world, asked, pass } = await joinBattle();
  Object.assign(world.controller, { mode: 'interior' });
  // Away from the battle the interval is 30 seconds: 10 are too few, and 25 more make 35, which
  // reports the fall. The last 30 bring another request, but Ann is already down and is not
  // reported twice.
  await pass(10);
  expect(asked).not.toContain('fellInBattle');
  await pass(25);
  await pass(30);
  expect(asked.filter((what) => what === 'fellInBattle')).toHaveLength(1);
});
