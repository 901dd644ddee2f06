/*
 * Runs the arm, the weapon rig and the shield guard on real characters and foes, with no renderer:
 * time passes only through the step handed to `update`, mostly 1/60 s. Several tests put a
 * character through `writeCharacter` and `loadCharacter` to check that hands and weapons survive a
 * save. `switches.bowsLeft` is shared by the whole module, so tests that set it put it back to
 * false before their `expect`; otherwise a failed assertion would carry the setting into later
 * tests.
 */
import { expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { SOUND } from '../../core/codes/sounds';
import { seededRandom } from '../../core/random';
import { loadCharacter, writeCharacter } from '../../rules/character/savedCharacter';
import { createFoe } from '../../rules/foes/createFoe';
import { equipItem } from '../../rules/items/equip';
import { makeArrows, makeByName } from '../../rules/items/makeItem';
import { switches } from '../../rules/switches';
import { testCharacter } from '../../rules/testCharacter';
import type { FightCollider } from '../battlefield';
import { EnemyAI } from '../foes/enemyAI';
import { type ArmAction, PlayerArm } from './playerArm';
import { type GuardHost, ShieldGuard } from './shieldGuard';
import { missVfxPosition, USUAL_SWING, WeaponRig } from './weaponRig';
import { hitSoundFor, swingSoundFor } from './weaponSounds';

/**
 * Equips in the order given, so a later name can displace an earlier one that needs the same hand.
 */
function armed(...names: string[]) {
  const entity = testCharacter();
  for (const name of names) {
    const item = makeByName(name);
    entity.items.push(item);
    equipItem(entity, item);
  }
  return entity;
}

it('strikes once per press with a delay; a press during a blow starts the next one', () => {
  const entity = armed('Broadsword');
  const arm = new PlayerArm(() => entity);
  const deeds: ArmAction['kind'][] = [];
  const pass = (seconds: number, swing: 'down' | null = null) => {
    let wish = swing;
    for (let at = 0; at < seconds; at += 1 / 60) {
      const deed: ArmAction | null = arm.update(1 / 60, { swing: wish, held: false });
      if (deed) deeds.push(deed.kind);
      // Only the first frame carries the press, so one call of `pass` is one click, however long
      // it lasts.
      wish = null;
    }
  };
  // The arm is still sheathed here. The press gives no deed and is not kept either, since the list
  // later starts with a single swing and strike.
  pass(1, 'down');
  expect(deeds).toEqual([]);
  arm.toggle();
  pass(0.5);
  expect(arm.raised).toBe(1);
  pass(0.9, 'down');
  expect(deeds).toEqual(['swing', 'strike']);
  pass(2, 'down');
  // Each blow adds two deeds, a swing and a strike: 4 after two blows, 6 once the third has ended.
  expect(deeds).toHaveLength(4);
  pass(0.1, 'down');
  expect(arm.busy).toBe(true);
  // Pressed too early, it is sheathed after the blow.
  arm.toggle();
  pass(2);
  expect([deeds.length, arm.phase]).toEqual([6, 'sheathed']);
});

it('a weapon that was drawn when the game was saved is drawn after loading', () => {
  let entity = armed('Broadsword');
  const arm = new PlayerArm(() => entity);
  const loaded = () => {
    const saved = writeCharacter(entity);
    // Saves first and toggles the live arm afterwards, so the arm disagrees with the save.
    // `resume` passes only if it takes the state from the loaded character, which the arm reaches
    // through the reassigned `entity`.
    arm.toggle();
    entity = loadCharacter(saved)!;
    arm.resume();
    return arm.drawn;
  };
  const before = loaded();
  arm.toggle();
  expect([before, loaded()]).toEqual([false, true]);
});

it('a weapon that is raised slowly ends at the same height, and a slow blow is completed', () => {
  const entity = armed('Broadsword');
  const view = { aspect: 1.6, bobRight: 0, bobUp: 0, yaw: 0, pitch: 0, speed: 0 };
  const arm = new PlayerArm(() => entity);
  // A new rig for each speed keeps state from one drawing out of the next; two decimals hide
  // rounding noise.
  const placesAt = (speed: number) => {
    const rig = new WeaponRig(arm);
    rig.swings = { ...USUAL_SWING, speed, drawing: speed };
    const places: string[] = [];
    rig.draw(null, view, ({ frame, x, y }) => places.push([frame, x.toFixed(2), y.toFixed(2)].join(' ')));
    return places;
  };
  arm.toggle();
  for (let frame = 0; frame < 60; frame++) arm.update(1 / 60, { swing: null, held: false });
  expect(placesAt(0.2)).toEqual(placesAt(1));
  arm.update(1 / 60, { swing: 'down', held: false });
  const ended = new Set<string>();
  while (arm.phase !== 'returning') {
    // Only the last 0.01 % of each phase is compared, and a step of 1/60 s could jump over it.
    arm.update(1e-5, { swing: null, held: false });
    if (arm.share < 0.9999) continue;
    expect(placesAt(0.5)).toEqual(placesAt(1));
    ended.add(arm.phase);
  }
  // Proves that the comparison in the loop really ran at the end of both phases.
  expect([...ended]).toEqual(['lifting', 'striking']);
});

it('fights with the weapon in the leading hand; not with a shield, nor with a fist beside a two-handed weapon', () => {
  switches.bowsLeft = true;
  const entity = armed('Short Bow');
  const arm = new PlayerArm(() => entity);
  // Gives the weapon for the right hand leading, then for the left. The pairs below are in that
  // order.
  const inUse = () =>
    [true, false].map((right) => {
      arm.usingRightHand = right;
      return arm.weapon?.name;
    });
  const before = inUse();
  equipItem(entity, makeByName('Broadsword'));
  const beside = inUse();
  equipItem(entity, makeByName('Kite Shield'));
  const shielded = inUse();
  equipItem(entity, makeByName('Greatsword'));
  // The last `inUse()` runs after this reset, with the two-handed sword in place of sword and
  // shield.
  switches.bowsLeft = false;
  expect([before, beside, shielded, inUse()]).toEqual([
    ['Iron Short Bow', 'Iron Short Bow'],
    ['Iron Broadsword', 'Iron Short Bow'],
    ['Iron Broadsword', 'Iron Broadsword'],
    ['Iron Greatsword', 'Iron Greatsword'],
  ]);
});

it('archers shoot with the right hand, whatever the player has chosen for bows', () => {
  switches.bowsLeft = true;
  const entity = createFoe(FOE.Archer, 5, seededRandom(1));
  const restored = loadCharacter(writeCharacter(entity))!;
  const bows = [entity, restored].map(
    (archer) => new EnemyAI(archer, [0, 0, 0], 0, {} as FightCollider, '').attack.bow,
  );
  switches.bowsLeft = false;
  expect(bows).not.toContain(null);
});

it.each([true, false])(
  'a bow stays in the hand after loading when the setting for bows has changed',
  (was) => {
    switches.bowsLeft = was;
    const saved = writeCharacter(armed('Short Bow'));
    // Loading happens under the opposite setting, so the bow must stay usable in whichever hand
    // the save put it.
    switches.bowsLeft = !was;
    const loaded = loadCharacter(saved)!;
    switches.bowsLeft = false;
    expect(new PlayerArm(() => loaded).weapon?.name).toBe('Iron Short Bow');
  },
);

it('the leading hand stays the same after loading', () => {
  const entity = armed('Broadsword');
  // This arm is dropped at once. The choice can reach the second arm only through the saved
  // character.
  new PlayerArm(() => entity).usingRightHand = false;
  const loaded = loadCharacter(writeCharacter(entity))!;
  expect(new PlayerArm(() => loaded).usingRightHand).toBe(false);
});

it('draws a bow while the button is held, and shoots when it is released, but not when a window opens', () => {
  const entity = armed('Short Bow');
  const arm = new PlayerArm(() => entity);
  arm.toggle();
  // The press comes just after 1 s, which leaves the arm time to rise. The button is released at 1
  // + `held` seconds, so `loosed(2)` lets go at 3 s; a result of 0 means that no shot was made.
  const loosed = (held: number, relaxedAt = Infinity) => {
    let draw = 0;
    for (let at = 0; at < 4; at += 1 / 60) {
      if (at > relaxedAt) arm.relax();
      const deed = arm.update(1 / 60, { swing: at > 1 && at < 1.02 ? 'side' : null, held: at < 1 + held });
      if (deed?.kind === 'loose') draw = deed.draw;
      if (deed?.kind === 'noArrows') return deed.kind;
    }
    return draw;
  };
  expect([loosed(2), arm.phase]).toEqual(['noArrows', 'ready']);
  entity.items.push(makeArrows(1));
  expect(loosed(2)).toBe(1);
  expect(loosed(0.5)).toBeGreaterThan(0.3);
  expect(loosed(0.5)).toBeLessThan(0.8);
  // Relaxing from 2.5 s on, before the release at 3 s, must cancel the shot.
  expect(loosed(2, 2.5)).toBe(0);
});

// Each row has the striker's feet, whether the shield is up, and how much of 10 damage gets
// through. The player stands at the origin and looks along +z. The side blow from [2, 0, 0.2]
// comes about 1.47 radians off that line, beyond even the widest arc of 1.2.
it.each([
  ['from in front', [0, 0, 2], true, 0],
  ['of an archer', [0, 0, 20], true, 0],
  ['from behind', [0, 0, -2], true, 10],
  ['from the side of a small shield', [2, 0, 0.2], true, 10],
  ['with the shield down', [0, 0, 2], false, 10],
  ['from an unknown attacker', null, true, 10],
] as const)('a shield stops a blow %s or not', (_where, from, guarding, through) => {
  const player = armed('Buckler');
  const pushed: number[] = [];
  const host: GuardHost = {
    player,
    guarding,
    lookYaw: () => 0,
    feet: () => [0, 0, 0],
    striker: () => from && { feet: [...from], push: (speed) => pushed.push(speed) },
    stopped: () => {},
    random: () => 0,
  };
  const fatigue = player.fatigue;
  // The attacker passed here does not matter; the direction comes from `striker()`.
  expect(new ShieldGuard(host).take(testCharacter(), 10)).toBe(through);
  // Fatigue drops only for a blocked blow. The push also needs a striker within 4 m, so the archer
  // at 20 m is blocked but not pushed.
  expect([player.fatigue < fatigue, pushed.length > 0]).toEqual([
    through === 0,
    through === 0 && from?.[2] === 2,
  ]);
});

it('shows a miss effect in front of the wall that was hit, and never behind the camera', () => {
  // The effect is drawn 0.75 back towards the second point, yet stays in front of it when the wall
  // is only 0.1 away. With null the position is unchanged.
  expect(missVfxPosition([0, 0, 2], [0, 0, 0])).toEqual([0, 0, 1.25]);
  expect(missVfxPosition([0, 0, 0.1], [0, 0, 0])[2]).toBeGreaterThan(0);
  expect(missVfxPosition([1, 2, 3], null)).toEqual([1, 2, 3]);
});

it.each([
  ['a giant rat', FOE.GiantRat, SOUND.BiteHit, SOUND.BiteMiss],
  ['an unarmed zombie', FOE.Zombie, SOUND.FistSmackHigh, SOUND.SwingHighPitch],
])('hit and miss sounds of %s match its attack', (_, foe, hit, miss) => {
  // Both calls get null for the weapon, so the sounds can differ only through the foe.
  const by = createFoe(foe, 1, seededRandom(1));
  expect([hitSoundFor(null, by), swingSoundFor(null, by)]).toEqual([hit, miss]);
});
