/*
 * Checks the 3D arms on a small hand-built skeleton. The first test poses a hand directly and
 * reads the weapon bone back from the packed matrices. The others go through WeaponRig with a real
 * PlayerArm and character, and look at what is drawn as a sprite or left in a hand.
 */
import { expect, it } from 'vitest';
import type { Bone } from '../../assets/tarnwick/body';
import { restBones } from '../../assets/tarnwick/tarnSkin';
import { equipItem } from '../../rules/items/equip';
import { makeByName } from '../../rules/items/makeItem';
import { templateNamed } from '../../rules/items/templates';
import { testCharacter } from '../../rules/testCharacter';
import { FP_FIELD_OF_VIEW, FpArm } from './fpArm';
import { PlayerArm } from './playerArm';
import { PlayerArms3d } from './playerArms3d';
import { WeaponRig } from './weaponRig';

const still = [0, 0, 0, 1] as const;
/**
 * A quarter turn about x, which takes the y axis of an item to z, so its length points ahead.
 */
const forwards = [Math.SQRT1_2, 0, 0, Math.SQRT1_2] as const;
/** A torso at shoulder height with two hanging arms. The hands hold items that point ahead. */
const bones: readonly Bone[] = [
  { name: 'chest', parent: -1, position: [0, 1.3, 0], turn: still },
  ...(['left', 'right'] as const).flatMap((side, at): Bone[] => {
    // Parents are indices into this list, so the order matters: the left arm takes 1 to 4, the
    // right arm 5 to 8, and the shield hangs from the left forearm at 2.
    const first = 1 + at * 4;
    const grip = side === 'left' ? 'held' : 'weapon';
    return [
      { name: `${side}UpperArm`, parent: 0, position: [at === 0 ? 0.18 : -0.18, 0.1, 0], turn: still },
      { name: `${side}Forearm`, parent: first, position: [0, -0.28, 0], turn: still },
      { name: `${side}Hand`, parent: first + 1, position: [0, -0.25, 0], turn: still },
      { name: grip, parent: first + 2, position: [0, -0.05, 0.01], turn: forwards },
    ];
  }),
  { name: 'shield', parent: 2, position: [0.05, -0.15, 0], turn: still },
];
const skeleton = { bones };
const view = { pitch: 0, roll: 0, fieldOfView: FP_FIELD_OF_VIEW };

// The hand is posed with x to the right, but the skeleton has its right arm at negative x, so x
// changes sign in both results.
it.each([
  { looks: 'ahead', pitch: 0, place: [-0.2, -0.3, 0.5], tip: [0.6, 0.8, 0] },
  // What was ahead of the eye is now above it.
  { looks: 'straight up', pitch: Math.PI / 2, place: [-0.2, 0.5, 0.3], tip: [0.6, 0, -0.8] },
])('positions a blade correctly for an eye that looks $looks', ({ pitch, place, tip }) => {
  const arms = new FpArm(skeleton);
  const { right } = arms.hands;
  Object.assign(right, {
    place: [0.2, -0.3, 0.5],
    tip: [-0.6, 0.8, 0],
    elbow: [0.1, -0.2, -0.1],
    isSeen: true,
  });
  // Twelve floats per bone: three rows of four, with the translation in the last column.
  const packed = new Float32Array(bones.length * 12);
  arms.pack(packed, { ...view, pitch });
  const weapon = 8;
  const m = packed.subarray(weapon * 12, weapon * 12 + 12);
  const rest = restBones(skeleton).subarray(weapon * 12, weapon * 12 + 12);
  // The packed matrix moves a bone from its rest pose, so it is applied to a column of the rest
  // matrix. `moved` is 1 for a point, which takes the translation, and 0 for a direction, which
  // does not.
  const seen = (column: number, moved: number) =>
    [0, 4, 8].map(
      (row) =>
        m[row]! * rest[column]! +
        m[row + 1]! * rest[column + 4]! +
        m[row + 2]! * rest[column + 8]! +
        m[row + 3]! * moved,
    );
  for (let axis = 0; axis < 3; axis++) {
    // Column 3 is the origin of the bone, where the hand grips; column 1 is its y axis, along the
    // blade.
    expect(seen(3, 1)[axis]).toBeCloseTo(place[axis]!, 4);
    expect(seen(1, 0)[axis]).toBeCloseTo(tip[axis]!, 4);
  }
});

it('3D arms replace hand sprites, except for items that look better as sprites', () => {
  const shown = (thing: string | null, casts = false) => {
    const entity = testCharacter();
    if (thing) {
      const item = makeByName(thing);
      entity.items.push(item);
      equipItem(entity, item);
    }
    const arm = new PlayerArm(() => entity);
    const rig = new WeaponRig(arm);
    rig.arms3d = new PlayerArms3d(skeleton);
    arm.toggle();
    // One second is well over the 0.25 seconds for raising the arm, so it is fully up and ready,
    // and beginCast is not refused.
    for (let frame = 0; frame < 60; frame++) arm.update(1 / 60, { swing: null, held: false });
    if (casts) arm.beginCast();
    let pictures = 0;
    rig.draw(null, { aspect: 1.6, bobRight: 0, bobUp: 0, yaw: 0, pitch: 0, speed: 0 }, () => pictures++);
    return [rig.shows3dArms, pictures];
  };
  expect(shown('Broadsword')).toEqual([true, 0]);
  expect(shown(null)).toEqual([true, 0]);
  expect(shown('Long Bow')).toEqual([true, 0]);
  expect(shown('Broadsword', true)).toEqual([true, 0]);
});

it('a sheathed bow is not in the hand that holds a torch', () => {
  const entity = testCharacter();
  const bow = makeByName('Short Bow');
  entity.items.push(bow);
  equipItem(entity, bow);
  const rig = new WeaponRig(new PlayerArm(() => entity));
  const arms = new PlayerArms3d(skeleton);
  rig.arms3d = arms;
  rig.lamp.light = templateNamed('Torch').index;
  const standing = { aspect: 1.6, bobRight: 0, bobUp: 0, yaw: 0, pitch: 0, speed: 0 };
  // The arm was never toggled, so the bow stays sheathed although it is equipped.
  rig.update(1, standing, false, null);
  rig.draw(null, standing, () => {});
  const packed = new Float32Array(bones.length * 12);
  arms.pack(packed, view);
  const held = bones.findIndex(({ name }) => name === 'held') * 12;
  // These three floats are the first column of the bone's matrix. A length of 0 means that it is
  // collapsed, whereas a plain rotation would give 1.
  expect(Math.hypot(packed[held]!, packed[held + 4]!, packed[held + 8]!)).toBe(0);
});
