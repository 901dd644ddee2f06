/*
 * Checks which game controls a foe, and what becomes of foes, camps and doors when reports from
 * other games come early, late or in conflict. The helper outdoors builds Ben's game on a stubbed
 * connection: says hands a message to the handler that SharedFights has registered, and sent reads
 * what the game has sent. The first update enters the stage, but foes from reports are placed only
 * after the peopled promise has been handled, so many tests let a timer pass in between.
 */
import { expect, test, vi } from 'vitest';
import { FOE } from '../../../core/codes/foes';
import { Emitter } from '../../../core/emitter';
import type { UnknownRecord } from '../../../core/loose';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { createFoe } from '../../../rules/foes/createFoe';
import type { Body, MessageKind } from '../../../rules/online/messages';
import { ActionRegistry, isAtEnd } from '../../../scenes/actions/actionRegistry';
import { testFight } from '../../../scenes/foes/testFights';
import type { SceneMode } from '../../../scenes/scene';
import type { Fights } from '../../fights/fights';
import { foeStateOf } from './foeState';
import { SharedFights } from './sharedFights';
import { outdoorWorld } from './testGames';

/** Ben's game outdoors, with an orc of his own, and two players beside him. */
function outdoors(peopled = Promise.resolve(), mode: SceneMode = 'exterior') {
  const fight = testFight(1);
  const own = fight.add(FOE.Orc, 0, 20);
  // The ids matter: ann sorts before ben and pest after, which settles ties between camps. Without
  // feet, neither player becomes a target for foes, but their poses let them report foes less than
  // 200 m away (160 m and 40 m of tolerance).
  const peers = new Map(
    ['ann', 'pest'].map((id) => [id, { id, name: id, feet: null, pose: { x: 0, y: 0, z: 0 } }] as const),
  );
  const takers = new Map<MessageKind, (from: string, body: never) => void>();
  const send = vi.fn<(kind: MessageKind, body: unknown) => boolean>(() => true);
  const client = {
    id: 'ben',
    status: 'open',
    peers,
    recordOf: (id: string) => peers.get(id),
    isHost: () => false,
    host: 'ann',
    peerCame: new Emitter(),
    peerLeft: new Emitter(),
    welcomed: new Emitter(),
    send,
    // One handler for each kind is enough, because SharedFights registers each kind once.
    on: (kind: MessageKind, take: (from: string, body: never) => void) => {
      takers.set(kind, take);
      return () => {};
    },
  } as unknown as RareziSessionClient;
  const world = outdoorWorld([0, 0, 0]);
  const registry = new ActionRegistry();
  // Must come before the first update, which enters the stage and decides by the mode whether
  // doors are shared, using this registry.
  Object.assign(world.controller, { mode, scene: { stage: { registry } } });
  const fights = new SharedFights(world, { stage: fight.stage, peopled } as unknown as Fights, client);
  fights.update(0);
  const says = <Kind extends MessageKind>(from: string, kind: Kind, body: Body<Kind>) =>
    takers.get(kind)?.(from, body as never);
  // The row is a copy of Ben's orc under another name. Fields in more replace the copied ones,
  // such as health 0 for a report of its death.
  const sendsFoe = (from: string, name: string, more: UnknownRecord = {}) =>
    says(from, 'foes', { foes: [{ ...foeStateOf(own, name, [0, 0, 0]), ...more }] });
  const foeNamed = (name: string) => fight.stage.foes.find(({ key }) => key === name);
  const sent = (kind: MessageKind) => send.mock.calls.flatMap(([one, body]) => (one === kind ? [body] : []));
  return { fight, fights, own, registry, says, sent, sendsFoe, foeNamed };
}

/** A scene whose saved foes are there once `load` is called. */
function loading() {
  let load = () => {};
  // The promise runs its function at once, so the resolver is already stored when the helper
  // returns.
  const peopled = new Promise<void>((resolve) => {
    load = resolve;
  });
  return { peopled, load: () => load() };
}

test('nobody takes over a foe outdoors while the player whose game controls it is there', async () => {
  const { own, sendsFoe, foeNamed } = outdoors();
  await new Promise((resolve) => setTimeout(resolve));
  sendsFoe('ann', 'ann/camp0');
  await vi.waitFor(() => expect(foeNamed('ann/camp0')).toBeDefined());
  sendsFoe('ann', 'ann/camp0');
  // Each name is refused for its own reason: the first foe belongs to ann, who is still connected;
  // a bare key without a prefix is not a shared name; and the last is the name under which Ben's
  // game itself sends its orc.
  for (const name of ['ann/camp0', own.key, `ben/${own.key}`]) sendsFoe('pest', name, { health: 0 });
  expect([foeNamed('ann/camp0')?.dead, own.dead]).toEqual([false, false]);
  sendsFoe('ann', 'ann/camp0', { health: 0 });
  expect(foeNamed('ann/camp0')?.dead).toBe(true);
});

test('of two new copies of a camp the one that is fought stays, otherwise that of the lower id', () => {
  // Only the performance clock is faked, so real timers still work.
  vi.useFakeTimers({ toFake: ['performance'] });
  const claim = (from: string, ownHealth: number, theirHealth: number, ownSeconds = 0) => {
    const { fight, fights, sendsFoe } = outdoors();
    const foe = fight.stage.add(createFoe(FOE.Orc, 3), {
      feet: [0, 0, 30],
      yaw: 0,
      owner: 'camp',
      site: 'north',
      key: 'camp0',
    });
    foe.entity.maxHealth = 50;
    foe.entity.health = ownHealth;
    // More than the 160 ms between updates, so that the next update notes since when this game has
    // controlled the camp.
    vi.advanceTimersByTime(200);
    fights.update(0);
    vi.advanceTimersByTime(ownSeconds * 1000);
    sendsFoe(from, `${from}/camp0`, { owner: 'camp', site: 'north', most: 50, health: theirHealth });
    // No time passes for the peopled promise here, so the reported foe itself is not placed.
    // Giving way shows in the removal of the player's own copy.
    return fight.stage.foes.includes(foe) ? 'stays' : 'gives way';
  };
  // Neither copy is hurt, so the ids decide: ann is lower than ben, pest is not.
  expect([claim('ann', 50, 50), claim('pest', 50, 50)]).toEqual(['gives way', 'stays']);
  // First only Ben's copy is hurt (20 of 50), so it stays. Then both are, and the lower id decides
  // again.
  expect([claim('ann', 20, 50), claim('ann', 20, 20)]).toEqual(['stays', 'gives way']);
  expect(claim('pest', 50, 20)).toBe('gives way');
  // Nobody can claim a camp that the player has had for a while.
  expect([claim('ann', 50, 50, 6), claim('ann', 50, 20, 6)]).toEqual(['stays', 'stays']);
  vi.useRealTimers();
});

test('a beginner cannot kill a crowd of strong foes with a few words, but one foe that they have beaten', () => {
  const { fight, own, says } = outdoors();
  const crowd = Array.from({ length: 8 }, (_, x) => fight.add(FOE.Orc, x, 25));
  for (const { entity } of crowd) entity.health = entity.maxHealth = 300;
  // The sender has no look, so the limit is that of level 1. A hit asks for no more than the foe
  // has left: 300 of the reported 1000 for one of the crowd.
  const hits = ({ key }: { readonly key: string }) =>
    says('pest', 'foeHurt', { foe: `ben/${key}`, lost: 1000 });
  hits(own);
  for (let word = 0; word < 5; word++) for (const foe of crowd) hits(foe);
  expect([own.dead, crowd.filter(({ dead }) => dead).length]).toEqual([true, 1]);
});

test("foes that others have killed are dead as soon as a dungeon's inhabitants are loaded", async () => {
  const { peopled, load } = loading();
  const { fight, fights, own, says } = outdoors(peopled, 'dungeon');
  const slain = { ...foeStateOf(own, 'guard', [0, 0, 0]), health: 0 };
  // The dungeon's inhabitants are not loaded yet, so this waits in the queue. The update after
  // loading applies it to the guard, who is added in the meantime.
  says('ann', 'world', { foes: [slain], moved: [], whole: true });
  const entry = { feet: [0, 0, 30], yaw: 0, owner: 'place', key: 'guard' } as const;
  const guard = fight.stage.add(createFoe(FOE.Orc, 3), entry);
  load();
  await new Promise((resolve) => setTimeout(resolve));
  fights.update(0);
  expect(guard.dead).toBe(true);
});

test('foes that others took over while the player was away are not there twice after loading', async () => {
  const { peopled, load } = loading();
  const { fight, own, sendsFoe } = outdoors(peopled);
  const pass = () => new Promise((resolve) => setTimeout(resolve));
  // Ben's saved foe camp7 has this name for other players. Placed now, it would stand beside the
  // saved one under a second key, so nothing is added before loading.
  sendsFoe('ann', 'ben/camp7');
  await pass();
  fight.stage.add(createFoe(FOE.Orc, 3), { feet: [0, 0, 30], yaw: 0, owner: 'camp', key: 'camp7' });
  load();
  await pass();
  // The saved foe is there now and near the player, so the report is refused as one about a foe of
  // this game.
  sendsFoe('ann', 'ben/camp7');
  await pass();
  expect(fight.stage.foes.map(({ key }) => key)).toEqual([own.key, 'camp7']);
});

test('what friends control is theirs as soon as the saved foes are loaded', async () => {
  const { peopled, load } = loading();
  const { fight, fights, sendsFoe } = outdoors(peopled);
  sendsFoe('ann', 'ann/camp7');
  const entry = { feet: [0, 0, 30], yaw: 0, owner: 'camp', key: 'ann/camp7' } as const;
  const bandit = fight.stage.add(createFoe(FOE.Orc, 3), entry);
  load();
  await new Promise((resolve) => setTimeout(resolve));
  // The update works off the queue. The name's prefix says that ann's game created the bandit, so
  // her report wins and makes it a puppet.
  fights.update(0);
  expect(bandit.ai.isPuppet).toBe(true);
});

test('a foe that friends have spared while the player was loading the game does not stay', async () => {
  const { peopled, load } = loading();
  const { fight, fights, own, says, sendsFoe } = outdoors(peopled);
  sendsFoe('ann', 'ann/camp7');
  // Queued behind the first report, and the order counts: the foe must be ann's puppet before her
  // list of those gone can remove it.
  says('ann', 'foes', { foes: [], gone: ['ann/camp7'] });
  const entry = { feet: [0, 0, 30], yaw: 0, owner: 'camp', key: 'ann/camp7' } as const;
  fight.stage.add(createFoe(FOE.Orc, 3), entry);
  load();
  await new Promise((resolve) => setTimeout(resolve));
  fights.update(0);
  expect(fight.stage.foes).toEqual([own]);
});

test.each([
  ['', {}, ['ann/camp0']],
  [', also if the one that stays is beaten', { health: 0 }, []],
])('a camp that two friends have created at once is not there twice for others%s', async (_, more, left) => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const { fight, fights, own, sendsFoe } = outdoors();
  const pass = () => new Promise((resolve) => setTimeout(resolve));
  const site = { owner: 'camp', site: 'north' };
  await pass();
  sendsFoe('ann', 'ann/camp0', { ...site, ...more });
  // Both bands are accepted at first, because puppets are not compared with each other as rivals.
  sendsFoe('pest', 'pest/camp0', site);
  await pass();
  // The other game has given way.
  for (let seconds = 0; seconds < 12; seconds += 4) {
    // Pest falls silent while ann goes on. At 8 s pest's copy has had no update for more than 5 s,
    // and ann's fresh report for the same site marks it as given up. The last round, at 12 s, is
    // past the 10 s after which this game could have taken it over.
    vi.advanceTimersByTime(4000);
    sendsFoe('ann', 'ann/camp0', { ...site, ...more });
    fights.update(0);
  }
  vi.useRealTimers();
  expect(fight.stage.foes.map(({ key }) => key)).toEqual([own.key, ...left]);
});

test.each([
  ['another player has taken over the dead of the same band', 'ann/camp1', 'pest', 'ann/camp7', 0],
  ['this game had created it', 'ben/camp1', 'ann', 'ben/camp1', 10],
] as const)('a foe that was taken over stays if %s', async (_, key, from, name, health) => {
  const { fight, sendsFoe } = outdoors();
  await new Promise((resolve) => setTimeout(resolve));
  const site = { owner: 'camp', site: 'north' } as const;
  const foe = fight.stage.add(createFoe(FOE.Orc, 3), { feet: [0, 0, 30], yaw: 0, key, ...site });
  // The first report is of the same band, since both names begin with ann, so it is no rival. The
  // second comes back under a name with Ben's prefix, and the creator keeps a living foe.
  sendsFoe(from, name, { ...site, health, held: health === 0 });
  expect([fight.stage.foes.includes(foe), foe.ai.isPuppet]).toEqual([true, false]);
});

test.each([
  ['exterior', 'foes', 'pest', 60],
  ['dungeon', 'foes', 'pest', 60],
  ['dungeon', 'world', 'ann', 200],
] as const)('nobody can fill the %s with foes, or with remains (%s)', async (mode, kind, from, most) => {
  const { fight, own, says } = outdoors(Promise.resolve(), mode);
  await new Promise((resolve) => setTimeout(resolve));
  // The owner decides which messages may carry the row: in a dungeon, foes of the place come only
  // in the host's world message, others only in foes.
  const row = { ...foeStateOf(own, '', [0, 0, 0]), owner: kind === 'foes' ? 'wanderer' : 'place' };
  for (let wave = 0; wave < 5; wave++) {
    const names = Array.from({ length: most }, (_, number) => `${from}/${wave}.${number}`);
    for (const health of [10, 0]) {
      const foes = names.map((name) => ({ ...row, name, health }));
      says(from, kind, { foes, moved: [], whole: false });
      await new Promise((resolve) => setTimeout(resolve));
    }
    // Living or dead, no more than one wave remains, and Ben's orc makes one more.
    expect(fight.stage.foes.length).toBe(most + 1);
  }
  // The newest are there.
  expect(fight.stage.foes.at(-1)?.key).toBe(`${from}/4.${most - 1}`);
});

test("what has come to a player in a friend's dungeon stays, and the friend sees it", async () => {
  const { fight, fights, own, says, sent } = outdoors(Promise.resolve(), 'dungeon');
  const entry = { feet: [0, 0, 5], yaw: 0, owner: 'revenant' } as const;
  const revenant = fight.stage.add(createFoe(FOE.Orc, 3), entry);
  const { key } = own;
  await new Promise((resolve) => setTimeout(resolve));
  // A complete list removes unnamed foes only if the host controls them. The revenant is not the
  // place's, so it stays although it is not named.
  says('ann', 'world', { foes: [foeStateOf(own, key, [0, 0, 0])], moved: [], whole: true });
  expect(fight.stage.foes).toEqual([own, revenant]);
  await vi.waitFor(() => {
    // Repeated because foes are sent only once 160 ms have passed since the last time. The orc is
    // missing from the message, as only the host tells others of it.
    fights.update(0);
    expect(sent('foes')).toMatchObject([{ foes: [{ name: `ben/${revenant.key}` }] }]);
  });
  // A friend's is shown here, though the dungeon's own foes are the host's.
  says('pest', 'foes', { foes: [foeStateOf(revenant, 'pest/revenant1', [0, 0, 0])] });
  await vi.waitFor(() => expect(fight.stage.foes.map((foe) => foe.key)).toContain('pest/revenant1'));
});

test('a door that the host has opened while the player was not connected is open, also in a house', async () => {
  const { registry, says } = outdoors(Promise.resolve(), 'interior');
  const door = registry.addDoor('house', 'cellar', 0);
  await new Promise((resolve) => setTimeout(resolve));
  // Only a complete list carries doors over. The row names no lock, so the door's lock is left as
  // it is.
  says('ann', 'world', { foes: [], moved: [{ key: door.key, state: 'end' }], whole: true });
  expect(isAtEnd(door)).toBe(true);
});
