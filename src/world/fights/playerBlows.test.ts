/*
 * Checks how `PlayerBlows` chooses what a blow or shot meets: the object at the crosshair, a free
 * starting point, and foes before allies and bystanders. The first test uses a hand-made collider,
 * the others a stage from `testFight`. Each world holds little more than the parts that the called
 * methods read.
 */
import { expect, it } from 'vitest';
import type { PlayerArm } from '../../combat/weapon/playerArm';
import type { WeaponRig } from '../../combat/weapon/weaponRig';
import { FOE } from '../../core/codes/foes';
import type { Vec3 } from '../../core/units';
import { testCharacter } from '../../rules/testCharacter';
import { testFight } from '../../scenes/foes/testFights';
import { testWorld } from '../testWorld';
import type { OwnFight } from './ownFight';
import { PlayerBlows } from './playerBlows';

it('in third person, a blow strikes the lever at the crosshair, not the wall beside it', () => {
  const struck: string[] = [];
  const collider = {
    raycast: () => 1,
    // The answer depends on where the ray starts. From `aimFrom` at x = 0.75 it meets the lever,
    // from the eye at x = 0 it would meet the wall.
    raycastHit: ([x]: Vec3) => ({ dist: 1, key: x > 0.5 ? 'lever' : 'wall' }),
  };
  const world = testWorld({
    player: testCharacter(),
    body: { eye: [0, 1.7, 0] },
    control: { aimFrom: [0.75, 1.8, 0], look: [0, 0, 1], camera: { yaw: 0 } },
    controller: {
      inner: { strike: (key: string) => struck.push(key) } as never,
      scene: { stage: { collider, creatures: { all: [] }, things: { aimedAt: () => null } } as never },
    },
    playAt: () => {},
  });
  // Without fighters, and with nothing named by `aimedAt`, the blow goes on to the wall.
  const fights = { stage: { collider, fighters: [] }, player: {} } as unknown as OwnFight;
  const rig = { feel: () => {}, sparks: {} } as unknown as WeaponRig;
  new PlayerBlows(world, fights, {} as PlayerArm, rig).strike(null, 'side');
  expect(struck).toEqual(['lever']);
});

it('a shot begins in front of a closed door that the player touches', () => {
  // A thin box from z = 0.35 to 0.42. A point 0.5 in front of the eye would lie behind it, so it
  // is moved to 0.05 before the box, at about z = 0.3.
  const { stage } = testFight(1, [
    [
      [-2, 0, 0.35],
      [2, 3, 0.42],
    ],
  ]);
  const world = testWorld({
    body: { eye: [0, 1.7, 0] },
    control: { look: [0, 0, 1], camera: { yaw: 0 } },
  });
  // No shift to the side, so the point stays straight ahead of the eye.
  const arm = { beside: [0, 0] } as unknown as PlayerArm;
  const blows = new PlayerBlows(world, { stage } as OwnFight, arm, {} as WeaponRig);
  expect(blows.pointInFront(0.5)[2]).toBeLessThan(0.35);
});

it('a blow does not hit an ally in reach while there is an enemy farther away, or right after the fight', () => {
  const { stage, player, add, pass } = testFight();
  add(FOE.Knight, 0, 1.5).ai.ourSide = true;
  const world = testWorld({ body: { eye: [0, 1.7, 0] }, control: { camera: { yaw: 0 } } });
  const fights = { stage, player } as unknown as OwnFight;
  const blows = new PlayerBlows(world, fights, {} as PlayerArm, {} as WeaponRig);
  expect(blows.foeWithin(2)).not.toBeNull();
  // Out of reach at 4, so it cannot be the result itself. The rank of helpers only orders
  // candidates, so the null below comes from `mayHit` refusing the knight.
  const orc = add(FOE.Orc, 0, 4);
  orc.ai.struckBy(player, 0, stage);
  expect(blows.foeWithin(2)).toBeNull();
  stage.kill(orc, player);
  // The ally is still spared at 1 after the kill, and can be hit again at 5.
  pass(1);
  expect(blows.foeWithin(2)).toBeNull();
  pass(4);
  expect(blows.foeWithin(2)).not.toBeNull();
});

it('a shot at a foe spares somebody who runs through between', () => {
  const { stage, player, add } = testFight();
  // Has `struck` and is not dead, so it can be a mark, but has no `rival` and is therefore a
  // bystander.
  const runner = { feet: [0, 0, 3], height: 1.8, struck: () => {}, dead: false };
  const thing = { kind: 'person', position: runner.feet };
  const { collider } = stage.stage;
  // `aimedAt` names the runner every time, so the null at the end must come from the foe.
  const world = testWorld({
    control: { aimFrom: [0, 1.5, 0], look: [0, 0, 1] },
    controller: {
      scene: {
        stage: { collider, creatures: { all: [runner] }, things: { aimedAt: () => ({ thing }) } } as never,
      },
    },
  });
  const fights = { stage, player } as unknown as OwnFight;
  const blows = new PlayerBlows(world, fights, {} as PlayerArm, {} as WeaponRig);
  expect(blows.markWithin(40)).toBe(runner);
  // Stands behind the runner, at 9 against 3. `markWithin` looks for detected enemies along the
  // view first and ignores bystanders in between, so being farther away does not matter.
  add(FOE.Orc, 0, 9).ai.struckBy(player, 0, stage);
  expect(blows.markWithin(40)).toBeNull();
});
