import { describe, expect, it, test, vi } from 'vitest';
import { type Fighter, isDown } from '../../combat/battlefield';
import { AI_FRAME_CAP_SECONDS, AI_TICK_SECONDS } from '../../combat/foes/enemyAI';
import { DOOR_CROUCHING_HEIGHT } from '../../combat/foes/enemyBody';
import type { Missile } from '../../combat/missiles';
import { FOE } from '../../core/codes/foes';
import { CLIMATE } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { readSaved, type Unread } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import { HeightField } from '../../physics/heightField';
import { CROUCH_HEIGHT, STAND_HEIGHT } from '../../player/bodySizes';
import type { GpuMesh } from '../../render/types';
import { isAffected } from '../../rules/character/attributes';
import { setPlayerGuard } from '../../rules/combat/registry';
import { RANGE } from '../../rules/entity';
import { createFoe } from '../../rules/foes/createFoe';
import { powerType } from '../../rules/items/artifacts';
import { isArrow } from '../../rules/items/condition';
import { SLOT } from '../../rules/items/equipSlots';
import { makeArrows, makeByName } from '../../rules/items/makeItem';
import { countOf } from '../../rules/items/stacks';
import { addEffect } from '../../rules/magic/activeEffects';
import { effectType } from '../../rules/magic/effects';
import { soulIn } from '../../rules/magic/soulVessels';
import { spellOf } from '../../rules/magic/spells';
import { MovingPart } from '../actions/movingPart';
import type { Creature } from '../people/creatures';
import { AT_ORIGIN, placeMatrix } from '../placing';
import { Bursts, EFFECT } from './bursts';
import type { FoeOwner } from './foeOwner';
import { MissileSprites } from './missileSprites';
import { loadFoes, savedScene, writeFoes } from './savedFoes';
import { StreetHunt } from './streetHunt';
import { stuckMissilePile } from './stuckMissilePile';
import { boxMesh, type TestFight, testFight } from './testFights';
import { openSpot, Wanderers, type Whereabouts } from './wanderers';

const FROM = [0, 1.2, 0.5] as const;
const AHEAD = [0, 0, 1] as const;

const apart = (a: Vec3, b: Vec3) => Math.hypot(a[0] - b[0], a[2] - b[2]);

describe('surrender', () => {
  /** An orc that fled, was caught, and was hit until it surrendered. */
  function beaten(owner: FoeOwner = 'place') {
    const fight = testFight(4);
    const orc = fight.add(FOE.Orc, 0, 2);
    orc.owner = owner;
    orc.entity.health = orc.entity.maxHealth * 0.15;
    for (let blow = 0; blow < 40 && !orc.yielded; blow++) {
      orc.ai.struckBy(fight.player, 1, fight.stage);
    }
    return { ...fight, orc };
  }

  it('a foe that surrendered does not attack, and runs away when it is spared', () => {
    const { stage, orc, log, pass } = beaten();
    expect(log).toEqual(['foe0 yielded']);
    pass(6);
    expect(log).toHaveLength(1);
    expect(stage.mercy.judge(orc, 'spare')).toBe(true);
    expect(stage.mercy.judge(orc, 'kill')).toBe(false);
    pass(45, () => stage.foes.length === 0);
    expect(stage.foes).toEqual([]);
  });

  it('a foe of a quest does not surrender, because the quest waits for its death', () => {
    const { orc, log } = beaten('quest');
    expect([orc.stance, log]).toEqual(['free', []]);
  });

  it('a foe that surrendered can be killed once, and revived', () => {
    const { stage, orc, log } = beaten();
    expect(stage.mercy.judge(orc, 'kill')).toBe(true);
    expect([orc.dead, stage.mercy.judge(orc, 'spare'), log.at(-1)]).toEqual([true, false, 'foe0 died']);
    expect(stage.statusLine()).toBe('foes 0  armed 0  vsFoe 0  teams none');
    stage.setDead(orc, false);
    expect([orc.dead, orc.entity.health]).toEqual([false, orc.entity.maxHealth]);
    expect(stage.statusLine()).toBe('foes 1  armed 1  vsFoe 0  teams orcs');
  });
});

it('thieves may have poison on their weapon, which a blocked blow does not pass on', () => {
  const random = seededRandom(1);
  const armed = Array.from({ length: 200 }, () => createFoe(FOE.Thief, 8, random));
  const thief = armed.find(({ equip }) => equip.slots[SLOT.RightHand]?.poison !== undefined)!;
  const weapon = thief.equip.slots[SLOT.RightHand]!;
  const poison = weapon.poison!;
  const { stage, player } = testFight();
  const { ai } = stage.add(thief, { feet: [0, 0, 1], yaw: Math.PI, owner: 'place' });
  const isPoisonedBy = (through: number) => {
    setPlayerGuard({ take: (_attacker, damage) => damage * through });
    weapon.poison = poison;
    while (weapon.poison !== undefined) stage.hit(ai, player, { weapon });
    return player.entity.activeEffects.some(({ source }) => source === `poison:${poison}`);
  };
  expect([isPoisonedBy(0), isPoisonedBy(1)]).toEqual([false, true]);
  setPlayerGuard(null);
});

it.each([
  [FOE.Orc, 'cannot move.'],
  [FOE.Gargoyle, 'is immune to it.'],
])("a weapon's spell says what it did to foe %i", (id, line) => {
  const { stage, add, host, player } = testFight();
  const said: string[] = [];
  Object.assign(host, { say: (text: string) => said.push(text) });
  const { ai, entity } = add(id, 0, 1.5);
  Object.assign(entity, { health: 9999, maxHealth: 9999 });
  const paralysis = { type: powerType('CastWhenStrikes'), param: 50 };
  const weapon = { ...makeByName('Ebony:Warhammer'), enchantments: [paralysis] };
  for (let blow = 0; blow < 60 && !said.some((text) => text.endsWith(line)); blow++)
    stage.hit(player, ai, { weapon });
  expect([...new Set(said)]).toContain(`${entity.name} ${line}`);
});

it('a foe that dies of the harm it did to the player counts as killed by the player', () => {
  const { player, add, pass } = testFight(3);
  const thorns = { kind: 'ReturnsHarm', source: 'worn:', name: 'Thorns', magnitude: 100, minutesLeft: null };
  Object.assign(player.entity, { activeEffects: [thorns], specialisation: 'necromancer', magicka: 0 });
  const orc = add(FOE.Orc, 0, 1);
  orc.entity.health = 1;
  pass(20, () => orc.dead);
  // A necromancer regains magicka by a kill.
  expect([orc.dead, player.entity.magicka > 0]).toEqual([true, true]);
});

it('a soul trap spell catches the soul even if a companion kills the foe', () => {
  const { stage, player, add } = testFight();
  const vessel = makeByName('Soul Trap');
  player.entity.items.push(vessel);
  const [orc, friend] = [add(FOE.Orc, 0, 2), add(FOE.Knight, 0, 4)];
  addEffect(orc.entity, { kind: 'soulTrap', source: 'spell:', name: '', magnitude: 0, minutesLeft: 3 });
  stage.kill(orc, friend.ai);
  expect(soulIn(vessel)?.kind).toBe(FOE.Orc);
});

it('a dead werewolf is a person, the same one after loading, and a beast when it is revived', async () => {
  const { stage, add, player } = testFight();
  const killed = add(FOE.Werewolf, 0, 2);
  const { entity, feet, key } = killed;
  const beast = killed.figure?.archive;
  stage.kill(killed, player);
  await vi.waitFor(() => expect(killed.figure?.archive).not.toBe(beast));
  stage.remove(killed);
  const loaded = stage.add(entity, { feet, yaw: 0, owner: 'place', key });
  await vi.waitFor(() => expect(loaded.figure?.archive).toBe(killed.figure?.archive));
  stage.setDead(loaded, false);
  await vi.waitFor(() => expect(loaded.figure?.archive).toBe(beast));
});

describe('a foe that was told to wait', () => {
  it('stays where it is and can be spoken to, until it is attacked', () => {
    const { stage, add, pass, log, player } = testFight(3);
    const orc = add(FOE.Orc, 0, 1.5);
    stage.mercy.hold(orc);
    pass(4);
    expect([orc.yielded, log]).toEqual([false, []]);
    const [thing] = stage.stage.things;
    thing!.use();
    expect(log).toEqual(['foe0 heard']);

    stage.hit(player, orc.ai, { weapon: null });
    pass(6, () => log.some((line) => line.startsWith('struck')));
    expect([orc.stance, [...stage.stage.things].length]).toEqual(['free', 0]);
    expect(log.at(-1)).toMatch(/^struck/);
  });

  it.each([
    ['a companion', false],
    ['a guard', true],
  ])('is left alone by %s who has fought it', (_, choosesTargets) => {
    const { stage, add, pass } = testFight(3);
    const orc = add(FOE.Orc, 0, 4, Math.PI);
    const friend = add(FOE.Knight, 1, 3);
    friend.ai.ourSide = true;
    friend.ai._armedTargeting = choosesTargets;
    orc.entity.health = orc.entity.maxHealth = 500;
    pass(20, () => {
      friend.ai.struckBy(orc.ai, 0, stage);
      return friend.ai.attack.busy;
    });
    stage.mercy.hold(orc);
    pass(12);
    expect([orc.entity.health, orc.stance]).toEqual([500, 'waits']);
  });

  it.each([
    ['an arrow', (fight: TestFight) => fight.stage.shoot(fight.player, FROM, AHEAD, makeByName('Short Bow'))],
    ['flames', (fight: TestFight) => fight.stage.cast(fight.player, null, spellOf(16)!, FROM, AHEAD)],
  ])('reacts to %s as to a blow, and the host is notified', (_, strike) => {
    const fight = testFight(3);
    const orc = fight.add(FOE.Orc, 0, 8);
    fight.stage.mercy.hold(orc);
    fight.player.entity.magicka = 500;
    for (let tries = 0; tries < 20 && !fight.log.includes('wounded'); tries++) {
      strike(fight);
      fight.pass(1);
    }
    expect(orc.stance).toBe('free');
    expect(fight.log).toContain('wounded');
  });
});

describe('far away from the player', () => {
  const [FAR, TRAVELLED] = [200, 900];
  const where = (groundHeight: () => number): Whereabouts => ({
    inTown: false,
    hasWatch: false,
    hour: 12,
    climate: CLIMATE.Woodlands,
    swimming: false,
    level: 3,
    wanted: false,
    packs: true,
    isAmongHouses: () => false,
    hasShortWay: () => true,
    groundHeight,
  });

  it.each([
    { owner: 'wanderer', waits: false, saved: true },
    { owner: 'quest', waits: true, saved: true },
    { owner: 'breach', waits: true, saved: true },
    { owner: 'camp', waits: true, saved: true },
    { owner: 'traveller', waits: true, saved: false },
    { owner: 'revenant', waits: false, saved: false },
  ] as const)('a foe of the kind $owner waits: $waits, is saved: $saved', ({ owner, waits, saved }) => {
    const { stage } = testFight();
    const entry = { feet: [FAR, 0, 0], yaw: 0, owner } as const;
    stage.add(createFoe(FOE.Orc, 3, stage.random), entry);
    const { foes } = writeFoes(stage, [0, 0, 0], 0);
    new Wanderers(stage).update(60, () => where(() => Number.NaN));
    expect([stage.foes.length === 1, foes]).toEqual([
      waits,
      saved ? [expect.objectContaining({ owner })] : [],
    ]);
  });

  it('foes do not appear beside another player, in a town that the player has left, or behind its wall', () => {
    const { stage, player } = testFight();
    stage.otherPlayers = [{ ...player, feet: [-20, 0, 0] } as Fighter];
    const at = { ...where(() => 0), isAmongHouses: (x: number) => x > 0 };
    const spots = Array.from({ length: 60 }, () => openSpot(stage, at, 15, 30)).filter(
      (spot) => spot !== null,
    );
    expect(spots.length).toBeGreaterThan(10);
    expect(spots.filter(([x, , z]) => x > 0 || Math.hypot(x + 20, z) < 15)).toEqual([]);
    const town = { ...at, inTown: true, hasShortWay: (x: number) => x > 5 };
    const inTown = Array.from({ length: 60 }, () => openSpot(stage, town, 15, 30));
    expect(inTown.every((spot) => spot !== null && spot[0] > 5)).toBe(true);
  });

  it("foes spawn outside the player's field of view", () => {
    const { stage, player } = testFight();
    Object.assign(player, { yaw: 0 });
    const at = where(() => 0);
    const spots = Array.from({ length: 60 }, () => openSpot(stage, at, 15, 30));
    expect(spots.filter((spot) => !spot || spot[2] > Math.abs(spot[0]))).toEqual([]);
  });

  it('blood, sparks and spells in the air have no shadow below them', () => {
    const batches: { floats: boolean }[] = [];
    const createBillboardBatch = () => {
      const batch = { positions: [[0, 0, 0]], floats: false };
      batches.push(batch);
      return batch;
    };
    const renderer = { createBillboardBatch, createLight: () => ({ position: [0, 0, 0] }) } as never;
    new Bursts(renderer).show(EFFECT.blood, [0, 1, 0], 0.5);
    const spell = { load: { kind: 'spell', spell: { element: 0 } }, position: [0, 1, 0], age: 0 };
    new MissileSprites(renderer).show([spell as unknown as Missile]);
    expect(batches.map(({ floats }) => floats)).toEqual([true, true]);
  });

  it('a foe dies at once when a quest kills it', () => {
    const { stage, pass, log } = testFight();
    const foe = stage.add(createFoe(FOE.Orc, 3, stage.random), { feet: [FAR, 0, 0], yaw: 0, owner: 'quest' });
    foe.entity.health = 0;
    pass(0.1);
    expect([foe.dead, log]).toEqual([true, [`${foe.key} died`]]);
  });

  it.each([
    ['goes all the way home', 0, true],
    ['does not walk on the spot once the player is far away', -150, false],
  ])('a foe that has lost the player %s', (_, leavesTo, isHome) => {
    const { player, add, pass } = testFight();
    Object.assign(player, { seen: 0, heard: 0 });
    const orc = add(FOE.Orc, 0, 58);
    orc.feet[2] = 35;
    pass(2);
    player.feet[2] = leavesTo;
    pass(30);
    expect([orc.feet[2] > 55, orc.figure?.pose]).toEqual([isHome, 'stand']);
  });

  it('leaving foes do not stop in sight of the player', () => {
    const { stage, player, add, pass } = testFight();
    player.feet[2] = -50;
    const orc = add(FOE.Orc, 0, -40);
    orc.leaveOwner();
    orc.leaveForGood(player);
    pass(40);
    new Wanderers(stage).update(60, () => where(() => 0));
    expect(stage.foes).toEqual([]);
  });

  it('only foes sent by a quest follow the player', () => {
    const { stage } = testFight();
    for (const owner of ['quest', 'breach'] as const)
      stage.add(createFoe(FOE.Orc, 3, stage.random), { feet: [TRAVELLED, 0, 0], yaw: 0, owner });
    new Wanderers(stage).update(60, () => where(() => 0));
    const away = stage.foes.map(({ feet }) => Math.round(apart(feet, stage.player.feet)));
    expect(away[0]).toBeLessThan(60);
    expect(away[1]).toBe(TRAVELLED);
  });

  it('foes that follow a swimming player stay on land, unless they swim', () => {
    const { stage } = testFight();
    vi.spyOn(stage, 'waterAt').mockImplementation((x) => (x > 0 ? 10 : null));
    const [orc, fish] = [FOE.Orc, FOE.Slaughterfish].map((id) =>
      stage.add(createFoe(id, 3, stage.random), { feet: [TRAVELLED, 0, 0], yaw: 0, owner: 'quest' }),
    );
    new Wanderers(stage).update(60, () => ({ ...where(() => 0), swimming: true }));
    expect([orc!.feet[0] > 0, fish!.feet[0] > 0, fish!.feet[0] < TRAVELLED]).toEqual([false, true, true]);
  });
});

test.each([
  { owner: 'raid', foe: FOE.Orc, hunts: true },
  { owner: 'wanderer', foe: FOE.Zombie, hunts: true },
  { owner: 'wanderer', foe: FOE.Orc, hunts: false },
  { owner: 'watch', foe: FOE.Zombie, hunts: false },
] as const)(
  'a foe of the kind $owner and number $foe goes for townspeople: $hunts',
  ({ owner, foe, hunts }) => {
    const { stage, pass } = testFight();
    const struck = vi.fn();
    const victim = { feet: [40, 0, 40], living: {}, dead: false, struck } as unknown as Creature;
    stage.stage.creatures.add(victim);
    stage.add(createFoe(foe, 3, stage.random), { feet: [40, 0, 50], yaw: 0, owner });
    const hunt = new StreetHunt(stage);
    for (let second = 0; second < 12; second++) {
      hunt.update(1);
      pass(1);
    }
    expect(struck.mock.calls.length > 0).toBe(hunts);
  },
);

it('a raider who has lost the player comes back to them, unless a spell has calmed it', () => {
  const comesBack = (isCalmed: boolean) => {
    const { stage, player, pass } = testFight();
    const feet = [0, 0, 40] as Vec3;
    const raider = stage.add(createFoe(FOE.Orc, 3, stage.random), { feet, yaw: 0, owner: 'raid' });
    if (isCalmed)
      raider.entity.activeEffects.push({
        kind: 'pacify',
        source: 'spell:Calm',
        name: 'Calm',
        magnitude: 1,
        minutesLeft: null,
      });
    const hunt = new StreetHunt(stage);
    for (let second = 0; second < 15; second++) {
      hunt.update(1);
      pass(1);
    }
    return apart(raider.feet, player.feet) < 5;
  };
  expect([comesBack(false), comesBack(true)]).toEqual([true, false]);
});

describe('a foe', () => {
  it('notices a player in front of it and attacks, but not behind a wall or behind its back', () => {
    const seen = testFight();
    seen.add(FOE.GiantRat, 0, 14);
    expect(seen.pass(12, () => seen.log.length > 0)).toBeLessThan(12);

    const wall = testFight(1, [
      [
        [-30, 0, 6],
        [30, 4, 6.5],
      ],
    ]);
    const behindWall = wall.add(FOE.GiantRat, 0, 14);
    const away = testFight();
    const turned = away.add(FOE.GiantRat, 0, 20, 0);
    wall.pass(3);
    away.pass(3);
    expect([behindWall.ai.detected, turned.ai.detected]).toEqual([false, false]);
  });

  it.each([true, false])(
    'is hidden by a tree, which also stops arrows; only with cleverer enemies: %j',
    (on) => {
      const fight = testFight();
      fight.host.enhanced = on;
      fight.trees.push({ feet: [0, 0, 7], radius: 0.3, height: 4, dead: false });
      const { ai } = fight.add(FOE.GiantRat, 0, 14);
      fight.pass(3, () => ai.detected);
      expect(ai.detected).toBe(!on);
      const target = fight.add(FOE.Zombie, 0, 9, 0);
      fight.stage.cast(fight.player, null, spellOf(16)!, [0, 1.2, 0.5], [0, 0, 1]);
      fight.pass(1);
      expect(target.entity.health < target.entity.maxHealth).toBe(!on);
    },
  );

  it.each([
    { who: 'a thief', foe: FOE.Thief, lock: 0, opens: true },
    { who: 'an archer, who only hears the player', foe: FOE.Archer, lock: 0, opens: true },
    { who: 'a thief before a lock', foe: FOE.Thief, lock: 5, opens: false },
    { who: 'a rat', foe: FOE.GiantRat, lock: 0, opens: false },
  ])('opens a door between it and the player ($who: $opens)', ({ foe, lock, opens }) => {
    const { stage, player, add, pass } = testFight(3, [
      [
        [-60, 0, 5],
        [-0.7, 5, 5.3],
      ],
      [
        [0.7, 0, 5],
        [60, 5, 5.3],
      ],
      [
        [-0.7, 0, 5.1],
        [0.7, 5, 5.2],
      ],
    ]);
    const { collider, doors, registry } = stage.stage;
    const door = 'wall2';
    const toggle = vi.fn(() => collider.removeBucket(door));
    doors.set(door, { entry: registry.addDoor('', door, lock), position: [-0.7, 0, 5.1], toggle });
    add(foe, 0, 12).ai.struckBy(player, 0, stage);
    pass(8, () => toggle.mock.calls.length > 0);
    expect(toggle.mock.calls.length > 0).toBe(opens);
  });

  it('passes the leaf of an open door on its way', () => {
    const { stage, player, add, log, pass } = testFight(3, [
      [
        [-0.9, 0, 4],
        [0.3, 2, 4.1],
      ],
      [
        [-9, 0, 4],
        [-0.9, 4, 4.1],
      ],
    ]);
    stage.ways = {
      findWay(_from, _to, corners) {
        corners.set([0, 0, 0]);
        return 1;
      },
    };
    const { doors, registry } = stage.stage;
    const entry = registry.addDoor('', 'wall0', 0);
    entry.state = 'end';
    doors.set('wall0', { entry, position: [-0.9, 0, 4], toggle: vi.fn() });
    add(FOE.Orc, -0.4, 10).ai.struckBy(player, 0, stage);
    expect(pass(4, () => log.length > 0)).toBeLessThan(4);
  });

  it.each<[what: string, from: Vec3, to: Vec3]>([
    ['a table', [-1.2, 0.7, 3], [1.2, 0.78, 4]],
    ['a fence', [-3, 0.9, 3], [3, 1.05, 3.1]],
    ['a long wall', [-4, 0, 4], [4, 4, 4.3]],
  ])('comes around %s', (_, from, to) => {
    const { stage, player, add, log, pass } = testFight(5, [[from, to]]);
    add(FOE.Orc, 0, 12).ai.struckBy(player, 0, stage);
    expect(pass(15, () => log.length > 0)).toBeLessThan(15);
  });

  it('that flies comes over a fence, and its telegraphed blows hit a player below it', () => {
    const { player, stage, add, log, pass } = testFight(5, [
      [
        [-40, 0, 5],
        [40, 1.1, 5.2],
      ],
    ]);
    const { ai } = add(FOE.GiantBat, 0, 9);
    ai.struckBy(player, 0, stage);
    expect(pass(20, () => ai.feet[2] < 2)).toBeLessThan(20);
    pass(3, () => !ai.attack.busy);
    log.length = 0;
    ai.attack.play({ does: 'sweep', guard: 'poise', yaw: ai.yaw, seconds: 0.5 });
    pass(0.6);
    expect(log).toHaveLength(1);
  });

  it.each([
    ['flies', FOE.Ghost],
    ['swims', FOE.Lamia],
  ])('that %s comes through a low arch to a player above it', (_, id) => {
    const { player, stage, add, pass } = testFight(1, [
      [
        [-40, 2.7, 7],
        [40, 20, 7.4],
      ],
    ]);
    player.feet.splice(0, 3, 0, 3, -10);
    stage.ways = {
      findWay(_from, to, corners) {
        corners.set(to);
        return 1;
      },
    };
    const { ai } = add(id, 0, 14);
    const arrives = () => {
      ai.struckBy(player, 0, stage);
      return ai.feet[2] < 4;
    };
    expect(pass(15, arrives)).toBeLessThan(15);
  });

  it('with a bow steps back from the wall on which the player stands', () => {
    const { player, stage, add, log, pass } = testFight(1, [
      [
        [-9, 0, -3],
        [9, 4, 1],
      ],
    ]);
    player.feet[1] = 4;
    add(FOE.Archer, 0, 2).ai.struckBy(player, 0, stage);
    expect(pass(15, () => log.length > 0)).toBeLessThan(15);
  });

  it.each([
    ['with a bow', FOE.Archer],
    ['that flies', FOE.GiantBat],
  ])('%s goes to the stairs below the floor on which the player stands', (_, id) => {
    const { player, stage, add, pass } = testFight(1, [
      [
        [-9, 3, -9],
        [9, 3.2, 9],
      ],
    ]);
    player.feet[1] = 3.2;
    stage.ways = {
      findWay(_from, _to, corners) {
        corners.set([8, 0, 2]);
        return 1;
      },
    };
    const { ai } = add(id, -8, 2);
    const arrives = () => {
      ai.struckBy(player, 0, stage);
      return ai.feet[0] > 7;
    };
    expect(pass(10, arrives)).toBeLessThan(10);
  });

  it('comes over the bridge, not into the canal, and does not flee or step back off the quay', () => {
    const quays: [Vec3, Vec3][] = [
      [
        [-30, -1, -20],
        [30, 0, 3],
      ],
      [
        [4, -1, 3],
        [7, 0, 5.5],
      ],
      [
        [-30, -1, 5.5],
        [30, 0, 12],
      ],
      [
        [-30, -3, 3],
        [30, -1.8, 5.5],
      ],
    ];
    const onQuay = (id: number, z: number) => {
      const fight = testFight(5, quays);
      fight.stage.stage.collider.removeBucket('floor');
      vi.spyOn(fight.stage, 'waterAt').mockReturnValue(-0.3);
      const { ai } = fight.add(id, 0, z);
      ai.struckBy(fight.player, 0, fight.stage);
      return { ...fight, ai };
    };
    const orc = onQuay(FOE.Orc, 10);
    expect(orc.pass(25, () => orc.log.length > 0)).toBeLessThan(25);

    const thief = onQuay(FOE.Thief, 10);
    thief.player.feet[2] = 7;
    thief.pass(1);
    thief.ai.panic(thief.player);
    thief.pass(5);
    const archer = onQuay(FOE.Archer, 10.5);
    for (const z of [6, 7, 8, 9]) {
      archer.player.feet[2] = z;
      archer.pass(1);
    }
    expect([thief.ai.feet[1], archer.ai.feet[1]]).toEqual([0, 0]);
  });

  it('goes up stairs', () => {
    const steps = Array.from({ length: 12 }, (_, step): [Vec3, Vec3] => [
      [-1, 0, -20],
      [1, (step + 1) * 0.2, 8 - step * 0.28],
    ]);
    const { stage, player, add, log, pass } = testFight(5, steps);
    player.feet[1] = 2.4;
    add(FOE.Orc, 0, 12).ai.struckBy(player, 0, stage);
    expect(pass(10, () => log.length > 0)).toBeLessThan(10);
  });

  it('has a windup that leaves enough time to step out of reach', () => {
    const fight = testFight();
    const rat = fight.add(FOE.GiantRat, 0, 3);
    fight.pass(10, () => rat.ai.attack.phase === 'windup');
    const windup = fight.pass(5, () => {
      // A step back at walking speed.
      fight.player.feet[2] -= 3.1 / 60;
      return rat.ai.attack.phase !== 'windup';
    });
    expect(windup).toBeGreaterThan(0.35);
    expect(fight.log).toEqual([]);
  });

  it.each([
    ['bites', FOE.GiantRat],
    ['strikes', FOE.Thief],
  ])('that %s can hit a player who keeps walking away', (_, foe) => {
    const { player, add, log, pass } = testFight();
    add(foe, 0, 6);
    player.velZ = -3.1;
    const walked = pass(15, () => {
      player.feet[2] += player.velZ / 60;
      return log.length > 0;
    });
    expect(walked).toBeLessThan(15);
  });

  it.each<[what: string, from: Vec3, to: Vec3, feet: number]>([
    ['wall or closed door', [-30, 0, 0.7], [30, 4, 0.8], 0],
    ['floor', [-9, 2.1, -9], [9, 2.2, 9], 2.2],
  ])('does not hit the player through a %s', (_, from, to, feet) => {
    const { player, stage, add, log, pass } = testFight(1, [[from, to]]);
    player.feet[1] = feet;
    add(FOE.Orc, 0, 1.6).ai.struckBy(player, 0, stage);
    pass(5);
    expect(log).toEqual([]);
  });

  it('that is taller than the room sees the player and hits them', () => {
    const { player, add, log, pass } = testFight(1, [
      [
        [-30, 2.3, -30],
        [30, 3, 30],
      ],
    ]);
    Object.assign(player, { heard: 0 });
    add(FOE.Giant, 0, 9);
    expect(pass(10, () => log.length > 0)).toBeLessThan(10);
  });

  it('of a low kind stays far enough away to be seen, and leaps for its bite', () => {
    const fight = testFight();
    const { ai } = fight.add(FOE.GiantRat, 0, 6);
    let [nearest, highest] = [Infinity, 0];
    fight.pass(20, () => {
      if (ai.attack.phase === 'ready') nearest = Math.min(nearest, apart(ai.feet, fight.player.feet));
      highest = Math.max(highest, ai.feet[1]);
      return fight.log.length > 0;
    });
    expect(fight.log[0]).toMatch(/^struck/);
    expect(nearest).toBeGreaterThan(2.5);
    expect(highest).toBeGreaterThan(0.1);
  });

  it('of a low kind also bites uphill', () => {
    const { stage, player, add, log, pass } = testFight(5);
    const { collider } = stage.stage;
    collider.removeBucket('floor');
    const ramp = [-9, 0, 9, 9, 0, 9, -9, 4, -9, 9, 4, -9];
    collider.addMesh('ramp', ramp, [0, 1, 2, 1, 3, 2], placeMatrix(AT_ORIGIN));
    player.feet[1] = 2;
    const rat = add(FOE.GiantRat, 0, 7);
    rat.ai.place([0, 0.5, 7]);
    rat.ai.struckBy(player, 0, stage);
    expect(pass(10, () => log.length > 0)).toBeLessThan(10);
  });

  it('does not leap through a wall that comes between it and the player', () => {
    const { player, add, pass } = testFight(1, [
      [
        [-30, 0, 4],
        [30, 4, 4.05],
      ],
    ]);
    const { ai } = add(FOE.GiantRat, 0, -4);
    const isBiting = () => ai.attack.phase === 'windup';
    expect(pass(20, isBiting)).toBeLessThan(20);
    player.feet[2] = 8;
    pass(2);
    expect(ai.feet[2]).toBeLessThan(4);
  });

  it('runs only whole steps, limits a long frame, and crouches for a while under a low door', () => {
    const { stage, add } = testFight();
    const { ai } = add(FOE.Orc, 0, 30, 0);
    let steps = 0;
    const step = ai._step.bind(ai);
    ai._step = (...given) => {
      steps++;
      step(...given);
    };
    const stepsAfter = (seconds: number) => {
      ai.update(seconds, stage);
      return steps;
    };
    expect([
      stepsAfter(AI_TICK_SECONDS / 2),
      stepsAfter(AI_TICK_SECONDS / 2),
      stepsAfter(Number.NaN),
    ]).toEqual([0, 1, 1]);
    expect(stepsAfter(9)).toBe(1 + Math.round(AI_FRAME_CAP_SECONDS / AI_TICK_SECONDS));

    ai.collidedSides = true;
    ai._heightAdjust(0.5);
    ai.collidedSides = false;
    const heights = [0, 1, 2, 3].map(() => {
      const height = ai.controllerHeight;
      ai._heightAdjust(0.5);
      return height;
    });
    expect(heights).toEqual([DOOR_CROUCHING_HEIGHT, DOOR_CROUCHING_HEIGHT, DOOR_CROUCHING_HEIGHT, ai.height]);
  });
});

it('a foe waits while the land below it is rebuilt, and comes up if it has fallen through', () => {
  const { stage, add, pass } = testFight(1, [], 'exterior');
  const { collider } = stage.stage;
  const land = () =>
    collider.addGround('land', new HeightField({ cells: 8, cellSize: 6.4, height: () => 0 }, -20, 0, -20));
  land();
  const foe = add(FOE.Knight, 0, 9);
  foe.ai.struckBy(stage.player, 0, stage);
  pass(0.5);
  collider.removeGround('land');
  collider.removeBucket('floor');
  pass(5);
  expect(foe.feet[1]).toBeCloseTo(0);
  foe.ai.place([0, -900, 9]);
  land();
  pass(1);
  expect(foe.feet[1]).toBeCloseTo(0);
});

it('a lift carries everybody standing on it, and nobody next to it', () => {
  const { stage, add, pass } = testFight(1, [
    [
      [5, 0, 5],
      [9, 4, 9],
    ],
  ]);
  const { collider } = stage.stage;
  const lift = new MovingPart(
    'lift',
    {} as GpuMesh,
    boxMesh([-1, 3, 2], [1, 4, 4]),
    AT_ORIGIN,
    { kind: 'slide', by: [0, -3, 0] },
    2,
    collider,
  );
  const [rider, watcher] = [add(FOE.Knight, 0, 3), add(FOE.Knight, 7, 7)];
  for (const foe of [rider, watcher]) {
    foe.ai._armedTargeting = false;
    foe.ai.place([foe.feet[0], 4, foe.feet[2]]);
  }
  pass(1);
  lift.target = 1;
  pass(0.5, () => lift.update(1 / 60, stage.stage));
  expect(rider.feet[1]).toBeGreaterThan(3);
  // A game that is saved now places the player there.
  expect(rider.feet[1] + lift.wayLeft[1]).toBeCloseTo(1, 2);
  pass(3, () => lift.update(1 / 60, stage.stage));
  expect([rider, watcher].map(({ feet }) => feet[1])).toEqual([expect.closeTo(1, 2), 4]);
});

describe('several foes', () => {
  it.each([
    ['are removed', ({ stage }: TestFight) => stage.release()],
    ['are left behind', ({ player }: TestFight) => player.feet.splice(2, 1, 160)],
  ])('let others attack the player once they %s', (_, part) => {
    const fight = testFight(3, [
      [
        [-20, -1, 140],
        [20, 0, 180],
      ],
    ]);
    const { player, log } = fight;
    const isHunted = () => fight.stage.fighters.some(({ target }) => target === player);
    for (const x of [-1, 1]) fight.add(FOE.Orc, x, 2);
    fight.pass(20, () => fight.stage.foes.every(({ ai }) => ai.turnOn === player));
    expect(fight.stage.foes.map(({ ai }) => ai.turnOn)).toEqual([player, player]);

    part(fight);
    fight.pass(0.5);
    expect(isHunted()).toBe(false);
    log.length = 0;
    fight.add(FOE.Orc, 0, player.feet[2] + 3, Math.PI).ai.struckBy(player, 0, fight.stage);
    fight.pass(20, () => log.length > 0);
    expect(log[0]).toMatch(/^struck/);
  });

  it('attack the player when the companion they fought is removed', () => {
    const fight = testFight(3);
    const friend = fight.add(FOE.Knight, 0, 2);
    friend.ai.ourSide = true;
    const orc = fight.add(FOE.Orc, 0, 4);
    orc.ai.struckBy(friend.ai, 1, fight.stage);
    fight.stage.remove(friend);
    const { health } = friend.entity;
    fight.log.length = 0;
    fight.pass(20, () => fight.log.length > 0);
    expect([fight.log[0], friend.entity.health]).toEqual([expect.stringMatching(/^struck/), health]);
  });

  it('take turns around the player and keep apart', () => {
    const fight = testFight(3);
    const foes = Array.from({ length: 8 }, (_, n) =>
      fight.add(FOE.SkeletalWarrior, Math.sin(n) * 9, Math.cos(n) * 9),
    );
    let most = 0;
    let nearest = Infinity;
    fight.pass(20, () => {
      most = Math.max(most, foes.filter(({ ai }) => ai.attack.phase === 'windup').length);
      if (fight.stage.seconds > 5) {
        for (const a of foes)
          for (const b of foes) if (a !== b) nearest = Math.min(nearest, apart(a.feet, b.feet));
      }
      return false;
    });
    expect(most).toBe(2);
    // They push each other apart, so they may touch for a moment.
    expect(nearest).toBeGreaterThan(foes[0]!.radius * 1.5);
    expect(fight.log.length).toBeGreaterThan(3);
  });

  it('attack in place of those who are paralysed in the middle of a blow', () => {
    const { stage, player, add, log, pass } = testFight(2);
    player.entity.health = 9999;
    const orcs = [-2, -1, 1, 2].map((x) => add(FOE.Orc, x, 5).ai);
    for (const orc of orcs) orc.struckBy(player, 0, stage);
    const attackers = () => orcs.filter(({ turnOn }) => turnOn === player);
    pass(20, () => attackers().length === 2);
    for (const { entity } of attackers())
      addEffect(entity, { kind: 'paralyze', source: 'spell:', name: '', magnitude: 1, minutesLeft: null });
    log.length = 0;
    pass(5);
    expect(log.length).toBeGreaterThan(0);
  });

  it('fight each other with infighting, but never their own kind', () => {
    const fight = testFight(5);
    fight.host.infighting = true;
    fight.player.feet[0] = 34;
    const skeleton = fight.add(FOE.SkeletalWarrior, 0, 4);
    const zombie = fight.add(FOE.Zombie, 1, 4);
    const orc = fight.add(FOE.Orc, 0, -4);
    fight.pass(40, () => isDown(orc.ai) || (isDown(skeleton.ai) && isDown(zombie.ai)));
    expect(orc.entity.health).toBeLessThan(orc.entity.maxHealth);
    expect([skeleton.ai.target === zombie.ai, zombie.ai.target === skeleton.ai]).toEqual([false, false]);
  });

  it('leave a foe alone that waits for the player in a quest', () => {
    const fight = testFight(5);
    fight.host.infighting = true;
    fight.player.feet[0] = 34;
    const [orc, boar] = [fight.add(FOE.Orc, 0, -4), fight.add(FOE.Wereboar, 0, 4)];
    boar.ai.isAwaited = true;
    fight.pass(10);
    expect([orc.ai.target, boar.ai.target]).toEqual([null, null]);
  });

  it('of a feuding team fight their own kind, but not each other', () => {
    const fight = testFight(5);
    fight.player.feet[0] = 34;
    const [loyal, mutineer, mate] = [
      fight.add(FOE.Orc, 0, 4),
      fight.add(FOE.Orc, 0, -4),
      fight.add(FOE.Imp, 2, -4),
    ];
    for (const { ai } of [mutineer, mate]) Object.assign(ai, { team: 21, feuds: true });
    fight.pass(20, () => isDown(loyal.ai));
    expect(loyal.entity.health).toBeLessThan(loyal.entity.maxHealth);
    expect([mutineer.ai.target === mate.ai, mate.ai.target === mutineer.ai]).toEqual([false, false]);
  });

  it('are all hurt in the mark of a telegraphed blow, also those of the same side, who bear no grudge', () => {
    const fight = testFight(2);
    const { stage, player } = fight;
    const warlord = fight.add(FOE.OrcWarlord, 0, 2);
    const [friend, comrade, distant] = [
      fight.add(FOE.Knight, 2, 2),
      fight.add(FOE.Orc, -2, 2),
      fight.add(FOE.Orc, -9, 2),
    ];
    friend.ai.ourSide = true;
    for (const { ai } of stage.foes) ai._armedTargeting = false;
    const bodies = [player, friend, comrade, distant].map(({ entity }) =>
      Object.assign(entity, { health: 900, maxHealth: 900 }),
    );
    warlord.ai.struckBy(player, 0, stage);
    // Some blows miss.
    for (let blow = 0; blow < 9; blow++) {
      warlord.ai.attack.play({ does: 'ring', guard: 'iron', yaw: 0, seconds: 1 });
      fight.pass(4, () => !warlord.ai.attack.busy);
    }
    expect(bodies.map(({ health }) => health < 900)).toEqual([true, true, true, false]);
    expect(comrade.ai.target).toBeNull();
  });

  it('finish an iron blow, whatever hits them', () => {
    const { stage, player, add, pass } = testFight(2);
    const { ai } = add(FOE.OrcWarlord, 0, 2);
    const [x, , z] = ai.feet;
    ai.struckBy(player, 0, stage);
    ai.attack.play({ does: 'ring', guard: 'iron', yaw: 0, seconds: 1 });
    const blow = ai.publishedBlow;
    pass(0.5);
    ai.push(5, 1, 0);
    ai.struckBy(player, ai.entity.maxHealth * 0.9, stage);
    pass(0.3);
    expect([ai.publishedBlow === blow, apart(ai.feet, [x, 0, z]) < 0.1]).toEqual([true, true]);
    pass(0.3);
    expect(ai.publishedBlow).toBeNull();
  });

  it('with a bow strafe until no other foe blocks the shot', () => {
    const fight = testFight();
    const [archer] = [
      [FOE.Archer, 12],
      [FOE.Zombie, 3],
    ].map(([foe, z]) => fight.add(foe!, 0, z!));
    const { items } = archer!.entity;
    const arrows = () => items.reduce((sum, item) => sum + countOf(item), 0);
    const before = arrows();
    expect(fight.pass(15, () => arrows() < before - 1)).toBeLessThan(15);
  });

  it.each([FOE.Mage, FOE.Archer])(
    'a companion of kind %i casts or shoots at the foe that it is shown',
    (id) => {
      const { stage, player, add, pass } = testFight(2);
      const orc = add(FOE.Zombie, 0, 12);
      const friend = add(id, 0, 1);
      Object.assign(friend.ai, { ourSide: true, companion: 'armed', _armedTargeting: false });
      friend.leader = player;
      const isHurt = () => {
        if (orc.ai.target) friend.ai.struckBy(orc.ai, 0, stage);
        return orc.entity.health < orc.entity.maxHealth;
      };
      orc.ai.struckBy(player, 0, stage);
      expect(pass(25, isHurt)).toBeLessThan(25);
    },
  );

  it('a companion no longer attacks a foe that the player has calmed', () => {
    const { stage, player, add, pass } = testFight(2);
    const orc = add(FOE.Orc, 0, 3);
    const friend = add(FOE.Knight, 0.5, 1, 0);
    Object.assign(friend.ai, { ourSide: true, companion: 'armed', _armedTargeting: false });
    Object.assign(orc.entity, { health: 500, maxHealth: 500 });
    orc.ai.struckBy(player, 0, stage);
    pass(20, () => {
      if (!friend.ai.target) friend.ai.struckBy(orc.ai, 0, stage);
      return orc.entity.health < 500;
    });
    const effects = [{ type: effectType('pacify'), subType: 3, chanceBase: 100 }];
    stage.strikeBySpell(player, orc.ai, { ...spellOf(91)!, effects });
    pass(10);
    expect([friend.ai.target, isAffected(orc.entity, 'pacify')]).toEqual([null, true]);
  });

  it('with a bow shoot past an unarmed companion who fills the corridor', () => {
    const { stage, player, add, log, pass } = testFight(1, [
      [
        [-1.2, 0, -20],
        [-1, 3, 20],
      ],
      [
        [1, 0, -20],
        [1.2, 3, 20],
      ],
    ]);
    add(FOE.Archer, 0, 12).ai.struckBy(player, 0, stage);
    Object.assign(add(FOE.Thief, 0, 3).ai, { ourSide: true, companion: 'unarmed' });
    expect(pass(25, () => log.length > 0)).toBeLessThan(25);
  });

  it('leave the player for an ally of the player, who never hurts the player', () => {
    const fight = testFight(2);
    const guard = fight.add(FOE.Knight, 3, 2);
    guard.ai.ourSide = true;
    guard.entity.health = 400;
    const orc = fight.add(FOE.SkeletalWarrior, 0, 7);
    fight.pass(1);
    fight.log.length = 0;
    fight.player.feet[2] = -40;
    fight.pass(30, () => isDown(orc.ai));
    expect([isDown(orc.ai), guard.ai.target === fight.player, fight.log]).toEqual([
      true,
      false,
      ['foe1 died'],
    ]);
  });

  it.each<[what: string, shoots: (fight: TestFight) => void]>([
    ['an arrow', ({ stage, player }) => stage.shoot(player, FROM, AHEAD, makeByName('Iron:Long Bow'))],
    ['an explosion', ({ stage, player }) => stage.cast(player, null, spellOf(14)!, FROM, AHEAD)],
    ['a storm', ({ stage, player }) => stage.cast(player, null, spellOf(20)!, FROM, AHEAD)],
  ])('an ally of the player is not hit by %s of theirs while there is an enemy', (_, shoots) => {
    const isAlly = (withEnemy: boolean) => {
      const fight = testFight(2);
      fight.player.entity.magicka = 500;
      const guard = fight.add(FOE.Knight, 0, 2);
      guard.ai.ourSide = true;
      if (withEnemy) fight.add(FOE.Orc, 0, 4).ai.struckBy(fight.player, 0, fight.stage);
      shoots(fight);
      fight.pass(0.5);
      return guard.ai.ourSide;
    };
    expect([isAlly(true), isAlly(false)]).toEqual([true, false]);
  });

  it('an ally of the player turns to an archer who has hurt the player behind its back', () => {
    const { stage, player, add, log, pass } = testFight(2);
    const guard = add(FOE.Knight, 0, -6);
    guard.ai.ourSide = true;
    guard.leader = player;
    const archer = add(FOE.Archer, 0, -15);
    guard.ai.yaw = 0;
    archer.ai.struckBy(player, 0, stage);
    pass(20, () => log.some((line) => /^struck for [1-9]/.test(line)));
    expect(guard.ai.target === archer.ai).toBe(true);
  });

  it('an ally whom the player heals stays one', () => {
    const { stage, player, add, pass } = testFight(2);
    const guard = add(FOE.Knight, 0, 2);
    guard.ai.ourSide = true;
    guard.entity.health = 1;
    stage.releaseSpell(player, null, { ...spellOf(64)!, rangeType: RANGE.around }, FROM, AHEAD);
    pass(0.5);
    expect(guard.entity.health).toBeGreaterThan(1);
    expect(guard.ai.ourSide).toBe(true);
  });

  it('repeat the same fight with the same seed', () => {
    const told = (seed: number) => {
      const fight = testFight(seed);
      for (let n = 0; n < 5; n++) fight.add([FOE.Orc, FOE.Imp, FOE.GiantBat][n % 3]!, n * 2 - 4, 10);
      fight.pass(15);
      return fight.log.join('\n');
    };
    expect(told(7)).toBe(told(7));
    expect(told(7)).not.toBe(told(8));
  });
});

describe('a missile', () => {
  it('hits the first fighter in its way, and none behind a wall', () => {
    const fight = testFight(1, [
      [
        [-9, 0, 10],
        [9, 3, 10.4],
      ],
    ]);
    const near = fight.add(FOE.Zombie, 0, 8, 0);
    const hidden = fight.add(FOE.Zombie, 3, 12, 0);
    const spell = spellOf(16)!;
    fight.player.entity.magicka = 500;
    for (const x of [0, 3]) fight.stage.cast(fight.player, null, spell, [x, 1.2, 0.5], [0, 0, 1]);
    fight.pass(2);
    expect(near.entity.health).toBeLessThan(near.entity.maxHealth);
    expect(hidden.entity.health).toBe(hidden.entity.maxHealth);
  });

  it('that explodes at a wall damages foes in front of it, not behind it', () => {
    const { player, stage, add, pass } = testFight(1, [
      [
        [-9, 0, 10],
        [9, 3, 10.1],
      ],
    ]);
    const foes = [9, 11.2].map((z) => add(FOE.Zombie, 1.2, z, 0).entity);
    player.entity.magicka = 500;
    stage.cast(player, null, spellOf(14)!, [0, 1.2, 0.5], [0, 0, 1]);
    pass(2);
    expect(foes.map(({ health, maxHealth }) => health < maxHealth)).toEqual([true, false]);
  });

  it('that explodes at a stair damages a foe on it', () => {
    const stairs = [0, 1, 2, 3, 4].map((step): [Vec3, Vec3] => [
      [-3, 0, 10 + step * 0.3],
      [3, 0.2 * (step + 1), 13],
    ]);
    const { player, stage, add, pass } = testFight(1, stairs);
    const foe = add(FOE.Zombie, 1.2, 11.4, 0);
    foe.feet[1] = 1;
    player.entity.magicka = 500;
    stage.cast(player, null, spellOf(14)!, [0, 0.3, 0.5], [0, 0, 1]);
    pass(1.2);
    expect(foe.entity.health).toBeLessThan(foe.entity.maxHealth);
  });

  it('that explodes on the head of a foe behind a low wall hurts it', () => {
    const { player, stage, add, pass } = testFight(1, [
      [
        [-3, 0, 9.3],
        [3, 1.4, 9.5],
      ],
    ]);
    const foe = add(FOE.Zombie, 0, 10, 0);
    player.entity.magicka = 500;
    stage.cast(player, null, spellOf(14)!, [0, 1.6, 8], [0, 0, 1]);
    pass(0.2);
    expect(foe.entity.health).toBeLessThan(foe.entity.maxHealth);
  });

  it('passes over a crouching player, and an archer without arrows attacks with bare hands', () => {
    const fight = testFight(3);
    const archer = fight.add(FOE.Archer, 0, 12);
    archer.ai.struckBy(fight.player, 0, fight.stage);
    const arrows = () => archer.entity.items.find(isArrow);
    arrows()!.stackCount = 2;
    const met = [false, true].map((ducks) => {
      const told = fight.log.length;
      fight.pass(20, () => fight.stage.missiles.flying.length > 0);
      Object.assign(fight.player, { height: ducks ? CROUCH_HEIGHT : STAND_HEIGHT });
      fight.pass(2, () => fight.stage.missiles.flying.length === 0);
      Object.assign(fight.player, { height: STAND_HEIGHT });
      return fight.log.length > told;
    });
    expect([met, arrows()]).toEqual([[true, false], undefined]);
    expect(fight.pass(20, () => apart(archer.feet, fight.player.feet) < 2)).toBeLessThan(20);
  });

  it('gives no foe the key of one from an earlier visit, whose remains others know as looted', () => {
    const [first, later] = [testFight(1), testFight(2)].map(
      ({ stage }) => stage.add(createFoe(FOE.Orc, 3), { feet: [0, 0, 9], yaw: 0, owner: 'wanderer' }).key,
    );
    expect(later).not.toBe(first);
  });

  it("continues after loading, with every foe's position, health, sight, target and attacker", async () => {
    const fight = testFight();
    const bones = fight.add(FOE.SkeletalWarrior, 0, 9);
    const game = fight.add(FOE.GiantRat, 2, 9);
    game.entity.health = 0;
    game.isGame = true;
    fight.pass(1);
    bones.entity.health -= 3;
    bones.hurtBy = fight.player;
    bones.ai.sightRadius = 12;
    fight.player.entity.magicka = 500;
    fight.stage.cast(fight.player, null, spellOf(14)!, [20, 1, 0], [1, 0, 0]);
    const arrow = stuckMissilePile(fight.stage.piles, [3, 1, 4], [0, 0, 2], makeArrows(1));
    const unread: Unread[] = [];
    const written = JSON.parse(JSON.stringify(writeFoes(fight.stage, [5, 0, 5], 100)));
    const saved = readSaved(savedScene, written, unread)!;
    expect(unread).toEqual([]);
    const later = testFight();
    await loadFoes(later.stage, saved, () => [5, 0, 5]);
    const [again, rat] = later.stage.foes;
    expect(again!.entity.health).toBe(bones.entity.health);
    expect(apart(again!.feet, bones.feet)).toBeLessThan(0.01);
    expect([again!.ai.target, again!.hurtBy]).toEqual([later.player, later.player]);
    expect(again!.ai.sightRadius).toBe(12);
    expect([rat!.dead, rat!.isGame, rat!.loot.length]).toEqual([true, true, game.loot.length]);
    expect(later.stage.missiles.flying.map(({ velocity }) => velocity)).toEqual(
      fight.stage.missiles.flying.map(({ velocity }) => velocity),
    );
    const { position, stuckDir, items, owner } = arrow;
    expect(later.stage.piles.ofOwner(owner)).toMatchObject([{ position, stuckDir, items }]);
  });
});
