/*
 * Checks how Puppets shows foes of another game and reports harm to them. States take the real
 * path: foeStateOf writes them, readFoeStates checks them, and place applies them to a second
 * stage. The corner lies at the origin, so positions are equal in both games, and the tests pass
 * the time in by hand.
 */
import { expect, test, vi } from 'vitest';
import { FOE } from '../../../core/codes/foes';
import type { Vec3 } from '../../../core/units';
import { testFight } from '../../../scenes/foes/testFights';
import { foeStateOf, readFoeStates } from './foeState';
import { type FoeHarm, Puppets } from './puppets';

const CORNER: Vec3 = [0, 0, 0];

/** The same orc in two games: the host controls it, and the friend beside it sees a puppet. */
function together() {
  const [host, friend] = [testFight(1), testFight(1)];
  // Both orcs have the same key, foe0, and the same kind. Without that, place would create a new
  // foe instead of binding this one.
  const [mind, shown] = [host.add(FOE.Orc, 0, 55), friend.add(FOE.Orc, 0, 55)];
  const hurt = vi.fn((_owner: string, _name: string, _harm: FoeHarm) => true);
  const puppets = new Puppets(friend.stage, hurt);
  const tell = (): void => {
    for (const news of readFoeStates([foeStateOf(mind, mind.key, CORNER)]))
      puppets.place('host', news, CORNER, 0);
  };
  return { host, friend, mind, shown, hurt, puppets, tell };
}

test('damage that could not be sent is sent later, and a death until the owner has confirmed it', () => {
  const { friend, mind, shown, hurt, puppets, tell } = together();
  tell();
  // The first frame's report fails, so the loss stays recorded and the second frame sends it
  // again. That succeeds, and the third frame finds nothing new: two calls in all.
  hurt.mockReturnValueOnce(false);
  const { health } = shown.entity;
  friend.stage.kill(shown, friend.player);
  for (let frame = 0; frame < 3; frame++) puppets.follow(0.02, CORNER);
  expect(hurt.mock.calls).toEqual([
    ['host', 'foe0', { lost: health }],
    ['host', 'foe0', { lost: health }],
  ]);
  // The owner still reports the orc alive, so place answers with a third call, for the full health
  // it reports.
  tell();
  expect(hurt).toHaveBeenCalledTimes(3);
  mind.entity.health = 0;
  mind.dead = true;
  tell();
  expect([hurt.mock.calls.length, shown.dead]).toEqual([3, true]);
});

test("a foe that is dead in the player's save stands up if others report it alive", () => {
  const { friend, shown, hurt, tell } = together();
  // No puppet exists yet, so this death counts as an old one from the save and not as harm to
  // report.
  friend.stage.kill(shown, friend.player);
  tell();
  expect([shown.dead, hurt.mock.calls]).toEqual([false, []]);
});

test('the remains of a foe lie where it fell, also for a player who comes later', () => {
  const { host, mind, shown, tell } = together();
  mind.ai.place([12, 0, 30]);
  host.stage.kill(mind, host.player);
  // The first news is already of a death. The foe has to be moved before it is set dead, or its
  // pile would lie at the old place, 55 away.
  tell();
  expect([shown.dead, [...shown.feet], shown.pile?.position]).toEqual([true, [12, 0, 30], [12, 0, 30]]);
});

test('foes far from the host are active if another player is near them', () => {
  const { host, mind } = together();
  // Falling shows whether the stage runs the orc: it hangs at 3 until another player stands 5 away
  // from it.
  mind.ai.isGrounded = false;
  mind.feet[1] = 3;
  host.pass(1);
  expect(mind.feet[1]).toBe(3);
  host.stage.otherPlayers = [{ ...host.player, feet: [0, 0, 50] }];
  host.pass(1);
  expect(mind.feet[1]).toBe(0);
});

test('a foe that another game takes over during an attack stops fighting here, even if it is struck', () => {
  const { friend, puppets } = together();
  const { player, stage } = friend;
  const orcs = [-1, 1].map((x) => friend.add(FOE.Orc, x, 2));
  friend.pass(20, () => orcs.every(({ ai }) => ai.turnOn === player && ai.attack.busy));
  for (const orc of orcs) {
    for (const news of readFoeStates([foeStateOf(orc, orc.key, CORNER)]))
      puppets.place('host', news, CORNER, 0);
    // The blow lands after the handover, when a foe of this game could turn on the player again.
    stage.hit(player, orc.ai, { weapon: null });
  }
  expect(orcs.map(({ ai }) => [ai.target, ai.turnOn, ai.attack.busy])).toEqual([
    [null, null, false],
    [null, null, false],
  ]);
});

test('one player can create only a limited number of foes, and only strike with their own', async () => {
  const { friend, mind, hurt } = together();
  const puppets = new Puppets(
    friend.stage,
    hurt,
    () => null,
    () => 2,
  );
  const before = friend.stage.foes.length;
  const tell = () => {
    for (let foe = 0; foe < 10; foe++)
      for (const news of readFoeStates([foeStateOf(mind, `pest/${foe}`, CORNER)]))
        puppets.place('pest', news, CORNER, 0);
  };
  // Names count as soon as loading begins, so pest/0 and pest/1 use up the limit of 2 and the
  // other eight are refused at once.
  tell();
  await vi.waitFor(() => expect(friend.stage.foes.length).toBe(before + 2));
  tell();
  // Gives a foe that was wrongly accepted time to load and appear before the count.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(friend.stage.foes.length).toBe(before + 2);
  const { ai } = friend.stage.foes.find(({ key }) => key === 'pest/0')!;
  const strikes = (owner: string, now: number) => {
    ai.attack.cancel();
    puppets.act(owner, { foe: ai.key, does: 'strike', guard: 'poise', yaw: 0, seconds: 0.5 }, now);
    return ai.attack.busy;
  };
  // The foe arrived at time 0 and may attack from 2000. Ann does not own it, and at 3100 the pause
  // after the strike at 3000 still runs.
  expect([strikes('ann', 3000), strikes('pest', 3000), strikes('pest', 3100)]).toEqual([false, true, false]);
});

test('a foe of another game moves again after it was staggered here', () => {
  const { friend, puppets } = together();
  const orc = friend.add(FOE.Orc, 0, 5);
  for (const news of readFoeStates([foeStateOf(orc, orc.key, CORNER)]))
    puppets.place('host', news, CORNER, 0);
  // Puppets.follow, which also sets poses, is not called here, so the stage's own frames have to
  // end the stagger.
  orc.ai.reel();
  friend.pass(1);
  expect([orc.figure?.pose, orc.figure?.poseTime]).toEqual(['stand', null]);
});
