/*
 * Runs two linked games, Ann's and Ben's, and checks that they agree on the foes they share. A foe
 * lives in the game that controls it, and the other game shows a puppet of it, so tests usually
 * act on one copy and assert on the other. Most of them start with `meet`, which waits until Ben's
 * game shows a foe of Ann's. Between steps `pass` lets time run, as without it nothing done in one
 * game has reached the other. The later tests cut the connection or move a player far away, then
 * check who controls the foe and that the dead stay dead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { FOE } from '../../../core/codes/foes';
import { isAffected } from '../../../rules/character/attributes';
import { RANGE } from '../../../rules/entity';
import { createFoe } from '../../../rules/foes/createFoe';
import { makeByName } from '../../../rules/items/makeItem';
import { addEffect } from '../../../rules/magic/activeEffects';
import { effectType } from '../../../rules/magic/effects';
import { soulIn } from '../../../rules/magic/soulVessels';
import { spellOf } from '../../../rules/magic/spells';
import { type TestGame, twoGames } from './testGames';

// A failed expectation leaves a test early, so the real clock is restored here and not at the end
// of each test.
afterEach(() => {
  vi.useRealTimers();
});

/** A foe of Ann's game, once Ben's game shows it. */
async function meet(kind: number, z: number) {
  const { ann, ben, pass } = twoGames();
  const foe = ann.add(kind, 0, z);
  // Looked up anew at each call, since the puppet appears only after some time. Its key is the
  // owner's name before the key of the original.
  const puppet = () => ben.stage.foes.find(({ key }) => key === `ann/${foe.key}`)!;
  // Takes Ann far from the foe: one at z = 12 is then 52 away from her along this axis. Tests that
  // need her close move her back.
  ann.player.feet[2] = -40;
  await pass(10, () => puppet()?.ai.isPuppet);
  return { ann, ben, pass, foe, puppet: puppet() };
}

test("an archer hits the friend whom it is after, and only that friend's game counts the arrow", async () => {
  const { ann, ben, pass, foe, puppet } = await meet(FOE.Archer, 12);
  // `pass` resolves to true if the condition came true in time, so a limit of 60 seconds ends
  // early on the first hit.
  expect(await pass(60, () => ben.player.entity.health < ben.player.entity.maxHealth)).toBe(true);
  // The two copies differ on purpose: only the puppet in Ben's game names Ben's player as its
  // target.
  expect([foe.ai.target === ann.player, puppet.ai.target === ben.player]).toEqual([false, true]);
  expect(ann.player.entity.health).toBe(ann.player.entity.maxHealth);
  // Once it has lost the friend, the friend is not in a fight any more.
  ben.player.feet[2] = -500;
  expect(await pass(60, () => puppet.ai.target !== ben.player)).toBe(true);
});

test('a telegraphed blow is marked in both games, and hits all who stand in the mark', async () => {
  const { ann, ben, pass, foe, puppet } = await meet(FOE.OrcWarlord, 1.5);
  ann.player.feet[0] = 0.8;
  ann.player.feet[2] = 0;
  const isHurt = ({ player: { entity } }: typeof ann) => entity.health < entity.maxHealth;
  // Enough health to outlast a dozen blows, because a dead player would spoil the later rounds.
  for (const { player } of [ann, ben]) player.entity.maxHealth = player.entity.health = 10_000;
  let both = 0;
  // A single blow may fail to hurt both, so up to 12 are tried. The loop stops at the first that
  // does, which is why `both` ends at exactly 1.
  for (let blow = 0; blow < 12 && both === 0; blow++) {
    await pass(20, () => foe.ai.publishedBlow !== null && puppet.ai.publishedBlow !== null);
    expect(puppet.ai.publishedBlow?.shape).toEqual(foe.ai.publishedBlow?.shape);
    // Healed while the mark is still shown, so that the check below counts only the damage of this
    // blow and not of an earlier one.
    for (const { player } of [ann, ben]) player.entity.health = player.entity.maxHealth;
    await pass(5, () => foe.ai.publishedBlow === null && puppet.ai.publishedBlow === null);
    both += Number(isHurt(ann) && isHurt(ben));
  }
  expect(both).toBe(1);
});

test("a friend's spell holds the foe of another game, a bash interrupts it, and a roar puts it to flight", async () => {
  const { ben, pass, foe, puppet } = await meet(FOE.Orc, 8);
  const held = {
    ...spellOf(64)!,
    name: 'Hold',
    rangeType: RANGE.touch,
    effects: [{ type: effectType('paralyze'), subType: 0, durationBase: 5 }],
  };
  // The bash has to come during an attack, or `busy` would be false afterwards without any
  // interruption.
  await pass(20, () => foe.ai.attack.busy);
  ben.stage.bash(ben.player, puppet.ai, 5);
  await pass(0.1);
  // All three actions are done to Ben's puppet but checked on Ann's foe, which proves that they
  // cross over to the game in control.
  expect([foe.ai.attack.busy, foe.ai.knockbackSpeed > 0]).toEqual([false, true]);
  ben.stage.strikeBySpell(ben.player, puppet.ai, held);
  await pass(0.1);
  expect(isAffected(foe.entity, 'paralyze')).toBe(true);
  puppet.ai.panic(ben.player);
  await pass(0.1);
  expect(foe.ai.flees).toBe(true);
});

test('a friend sees a foe walk home, also far away from both', async () => {
  const { ann, ben, pass } = twoGames();
  // Neither player can be noticed, so the foe has no reason to do anything but go home.
  for (const { player } of [ann, ben]) Object.assign(player, { seen: 0, heard: 0 });
  // Added at z = 58, which stays its home, then moved to 30. To pass 55 it must walk at least 25
  // of the 28 back.
  ann.add(FOE.Orc, 0, 58).feet[2] = 30;
  await pass(20);
  expect(ben.stage.foes[0]!.feet[2]).toBeGreaterThan(55);
});

test('a calmed or waiting foe defends itself against a friend of the player', async () => {
  const { ann, ben, pass, foe, puppet } = await meet(FOE.Orc, 3);
  foe.entity.maxHealth = foe.entity.health = 1000;
  const calm = { kind: 'pacify', source: 'x', name: '', magnitude: 0, minutesLeft: null } as const;
  // Two ways to make a foe passive: an effect on it, and being held by mercy. In the second round
  // it is already fighting, so holding it must also make it drop its target.
  for (const soothe of [() => addEffect(foe.entity, calm), () => ann.stage.mercy.hold(foe)]) {
    soothe();
    await pass(1);
    expect(foe.ai.target).toBeNull();
    // A hit returns 0 when it does no damage, so this repeats until one counts. The raised health
    // keeps the foe alive meanwhile.
    while (ben.stage.hit(ben.player, puppet.ai, { weapon: null }) === 0);
    expect(await pass(5, () => foe.ai.attack.busy)).toBe(true);
  }
});

test("a friend's spell takes spell points from a foe of another game", async () => {
  const { ben, pass, foe, puppet } = await meet(FOE.OrcShaman, 8);
  // Without spells the shaman cannot spend points itself, so the whole difference comes from Ben's
  // spell.
  foe.entity.spells = [];
  const { magicka } = foe.entity;
  // Equal limits make the magnitude exactly 20, which leaves only two possible losses: 20, or 10
  // if half is resisted.
  const effects = [{ type: effectType('damage'), subType: 2, magnitudeMin: 20, magnitudeMax: 20 }];
  ben.stage.strikeBySpell(ben.player, puppet.ai, { ...spellOf(27)!, effects });
  await pass(0.5);
  const lost = magicka - foe.entity.magicka;
  // The shaman may resist half of it.
  expect([10, 20]).toContain(lost);
});

test.each([0, 1])(
  'both players who damaged a foe get its soul, regardless of who strikes last (%i)',
  async (last) => {
    const { ann, ben, pass, foe, puppet } = await meet(FOE.Orc, 3);
    const fighters = [() => ann.stage.hit(ann.player, foe.ai, { weapon: null })];
    fighters.push(() => ben.stage.hit(ben.player, puppet.ai, { weapon: null }));
    const vessels = [ann, ben].map(({ player, stage }, number) => {
      const vessel = makeByName('Soul Trap');
      player.entity.items.push(vessel);
      // Each player casts at the copy in their own game: Ann at the foe, Ben at the puppet.
      stage.strikeBySpell(player, number === 0 ? foe.ai : puppet.ai, {
        ...{ ...spellOf(62)!, name: 'Trap' },
        effects: [{ type: effectType('soulTrap'), durationBase: 60, chanceBase: 100 }],
      });
      return vessel;
    });
    foe.entity.maxHealth = foe.entity.health = 1000;
    await pass(1);
    // The other player must do damage first. With `last` = 0 that is Ben, and Ann then strikes the
    // final blow.
    while (fighters[1 - last]!() === 0);
    await pass(1);
    // Set on the controlling copy and given a second to reach the puppet, so that the next blow
    // that counts kills in either game.
    foe.entity.health = 1;
    await pass(1);
    // No time passes inside this loop, so the death must show at once on the copy that is struck.
    // Either copy may be that one, hence both are checked.
    while (!foe.dead && !puppet.dead) fighters[last]!();
    await pass(1);
    expect(vessels.map((vessel) => soulIn(vessel)?.kind)).toEqual([FOE.Orc, FOE.Orc]);
  },
);

test('a friend can calm a foe again after the player has attacked it', async () => {
  const { ann, ben, pass, foe, puppet } = await meet(FOE.Orc, 3);
  foe.entity.maxHealth = foe.entity.health = 1000;
  const effects = [{ type: effectType('pacify'), subType: 3, chanceBase: 100 }];
  // The second round matters: Ann's attack has ended the first calm, and this must not keep Ben
  // from calming the foe again.
  for (let calmed = 0; calmed < 2; calmed++) {
    ben.stage.strikeBySpell(ben.player, puppet.ai, { ...spellOf(91)!, name: 'Peace', effects });
    await pass(0.1);
    expect(isAffected(foe.entity, 'pacify')).toBe(true);
    while (ann.stage.hit(ann.player, foe.ai, { weapon: null }) === 0);
    expect(isAffected(foe.entity, 'pacify')).toBe(false);
  }
});

test('a spared foe is beaten in both games, and neither takes it over', async () => {
  const { ann, ben, pass, foe, puppet } = await meet(FOE.Rogue, 6);
  const spared = vi.fn();
  ben.world.events.foeSpared.on(spared);
  ann.player.feet[2] = 0;
  ann.stage.mercy.yield(foe);
  ann.stage.mercy.judge(foe, 'spare');
  // Longer than a game waits before it takes over an abandoned foe.
  await pass(45);
  expect([ann.stage.foes, ben.stage.foes]).toEqual([[], []]);
  // Ben's game reports the sparing exactly once, and with its own puppet instead of Ann's foe.
  expect(spared.mock.calls).toEqual([[puppet]]);
});

test('all people of a camp are controlled by one game', async () => {
  const { ann, ben, pass } = twoGames();
  ann.player.feet[2] = ben.player.feet[2] = -40;
  for (const x of [0, 2, 4])
    ann.stage.add(createFoe(FOE.Rogue, 3), { feet: [x, 0, 20], yaw: 0, owner: 'camp', site: 'wild:5,5' });
  await pass(10);
  expect(ben.stage.foes.map(({ ai }) => ai.isPuppet)).toEqual([true, true, true]);
});

const CAMP = { owner: 'camp', site: 'wild:5,5' } as const;
/**
 * Unlike the camp, this entry brings its own key, so both games add the foe under the same one.
 * Tests that run over both entries cover either case.
 */
const BREACH = { owner: 'breach', site: '5:5,5', key: 'breach:5:5,5/lord' } as const;

const addTo = ({ stage }: TestGame, entry: typeof CAMP | typeof BREACH) =>
  stage.add(createFoe(FOE.Rogue, 3), { feet: [0, 0, 20], yaw: 0, ...entry });

test.each([CAMP, BREACH])('the dead of a $owner do not rise when a friend arrives', async (entry) => {
  const { ann, ben, pass } = twoGames();
  ann.player.feet[2] = ben.player.feet[2] = -40;
  ann.stage.setDead(addTo(ann, entry), true);
  await pass(10);
  // Ben's game peoples the same place itself, as if he had just arrived, after Ann's has already
  // marked the foe as dead.
  addTo(ben, entry);
  await pass(15);
  const living = ({ stage }: TestGame) => stage.foes.filter(({ dead }) => !dead).length;
  expect([living(ann), living(ben), ben.world.combat.isPeopledByOthers.first(entry.site)]).toEqual([
    0,
    0,
    true,
  ]);
});

test.each([
  ['far away', CAMP],
  ['far away', BREACH],
  ['not connected', CAMP],
  ['not connected', BREACH],
] as const)('the dead do not rise when a player who was %s returns (%o)', async (away, entry) => {
  const { ann, ben, pass } = twoGames();
  const isFar = away === 'far away';
  ann.player.feet[2] = ben.player.feet[2] = -40;
  addTo(ann, entry);
  await pass(8);
  // At -250 Ann is 270 from the foe at z = 20 but still connected. In the other case both stay
  // where they are and only the connection goes.
  if (isFar) ann.player.feet[2] = -250;
  else for (const game of [ann, ben]) game.part();
  await pass(14);
  for (const foe of ben.stage.foes) ben.stage.kill(foe, ben.player);
  await pass(5);
  ann.player.feet[2] = -40;
  if (!isFar) for (const game of [ann, ben]) game.rejoin();
  if (!isFar) ann.client.welcomed.emit();
  await pass(15);
  // Checks the number as well: one dead foe in each game, with no living duplicate beside it.
  expect([ann, ben].map(({ stage }) => stage.foes.map(({ dead }) => dead))).toEqual([[true], [true]]);
});

test('two players fight the same bandits, even if one passed the camp before the other arrived', async () => {
  const { ann, ben, pass } = twoGames();
  ann.player.feet[2] = -40;
  ben.player.feet[2] = -100;
  addTo(ann, CAMP);
  await pass(8);
  ann.player.feet[2] = -250;
  await pass(14);
  // Confirms that Ann's bandit is gone from Ben's game before he adds his own, otherwise the test
  // would not cover two separate copies.
  expect(ben.stage.foes).toEqual([]);
  addTo(ben, CAMP);
  await pass(3);
  ann.player.feet[2] = -40;
  await pass(15);
  expect([ann, ben].map(({ stage }) => stage.foes.length)).toEqual([1, 1]);
  // Exactly one of the two copies is a puppet. Which game gets control is left open.
  expect(ann.stage.foes[0]!.ai.isPuppet).not.toBe(ben.stage.foes[0]!.ai.isPuppet);
});

test('without a connection each game controls all foes that it shows', async () => {
  const { ben, pass, puppet } = await meet(FOE.Orc, 8);
  ben.client.status = 'reconnecting';
  await pass(0.1);
  expect([puppet.ai.isPuppet, puppet.ai.target]).toEqual([false, null]);
});

test('a foe that a player has killed without a connection is dead for the friend, too', async () => {
  const { ben, pass, foe, puppet } = await meet(FOE.Orc, 8);
  ben.client.status = 'reconnecting';
  await pass(1);
  ben.stage.kill(puppet, ben.player);
  ben.world.events.foeDied.emit(puppet, true, null);
  await pass(5);
  ben.client.status = 'open';
  await pass(10);
  expect([foe.dead, puppet.dead]).toEqual([true, true]);
});

test('a foe stays dead if the friend whose game controls it has no connection when it falls', async () => {
  const { ann, ben, pass, foe, puppet } = await meet(FOE.Orc, 8);
  for (const game of [ann, ben]) game.part();
  await pass(1);
  ben.stage.kill(puppet, ben.player);
  ben.world.events.foeDied.emit(puppet, true, null);
  await pass(1);
  for (const game of [ann, ben]) game.rejoin();
  ann.client.welcomed.emit();
  await pass(10);
  expect([foe.dead, puppet.dead]).toEqual([true, true]);
});

test.each([
  ['ben', 'ann', 1],
  ['ben', 'ben', 14],
  ['ann', 'ben', 4],
] as const)(
  'a foe that %s kills before anybody notices the lost connection does not rise (of %s, %i s)',
  async (killer, owner, seconds) => {
    const games = twoGames();
    const { ann, ben, pass } = games;
    ann.player.feet[2] = ben.player.feet[2] = -40;
    addTo(games[owner], BREACH);
    await pass(8);
    const hears = [ann.receive, ben.receive] as const;
    // Messages are dropped while both clients still count as connected, so for the next 7 seconds
    // neither game can know that the other hears nothing.
    ann.receive = ben.receive = () => {};
    const { stage, player, world } = games[killer];
    const [lord] = stage.foes;
    stage.kill(lord!, player);
    world.events.foeDied.emit(lord!, true, null);
    await pass(7);
    ben.client.status = 'reconnecting';
    ben.part();
    // The service notices a long loss, and the friend's game takes over what is left.
    if (seconds > 3) ann.part();
    await pass(seconds);
    // Hearing must be restored before anyone rejoins, or the messages that follow would be lost,
    // too.
    [ann.receive, ben.receive] = hears;
    // Only those who parted rejoin: Ben alone in the row with 1 second, both in the rows with 4
    // and 14.
    for (const game of seconds > 3 ? [ann, ben] : [ben]) game.rejoin();
    ben.client.status = 'open';
    ben.client.welcomed.emit();
    await pass(10);
    expect([ann, ben].map(({ stage }) => stage.foes.map(({ dead }) => dead))).toEqual([[true], [true]]);
  },
);

test('after a long loss of the connection both players fight the same foe again', async () => {
  const { ann, ben, pass, foe, puppet } = await meet(FOE.Orc, 8);
  for (const { player } of [ann, ben]) player.entity.maxHealth = player.entity.health = 10_000;
  ann.part();
  ben.part();
  await pass(8);
  // While apart, each game controls its own copy. After they rejoin, control returns to Ann's game
  // and Ben's copy is a puppet again.
  expect([foe.ai.isPuppet, puppet.ai.isPuppet]).toEqual([false, false]);
  ann.rejoin();
  ben.rejoin();
  await pass(8);
  expect([foe.ai.isPuppet, puppet.ai.isPuppet]).toEqual([false, true]);
  while (ben.stage.hit(ben.player, puppet.ai, { weapon: null }) === 0);
  await pass(1);
  expect(foe.entity.health).toBeLessThan(foe.entity.maxHealth);
});

test('guards who hunt one player, and are seen by that player alone, leave friends in peace', async () => {
  const { ann, pass } = twoGames();
  ann.player.feet[2] = -50;
  const [orc, guard] = (['camp', 'watch'] as const).map((owner, number) =>
    ann.stage.add(createFoe(FOE.Orc, 3), { feet: [number * 4 - 2, 0, 5], yaw: Math.PI, owner }),
  );
  // The orc of the camp serves as the control: it finds a target, so the guard beside it, at x = 2
  // instead of -2, has no target because of its owner and not for lack of anybody to see.
  expect(await pass(10, () => orc!.ai.target !== null)).toBe(true);
  await pass(3);
  expect(guard!.ai.target).toBeNull();
});
