/** The Weapon Widget: how lively the weapon is in the hand that holds it, as the player has it. */

import { type BobShape, USUAL_SWAY } from '../../combat/weapon/handSway';
import type { PlayerArm } from '../../combat/weapon/playerArm';
import type { Met, WeaponRig } from '../../combat/weapon/weaponRig';
import { registerPlayerStrikeListener } from '../../rules/combat/registry';
import type { ItemRecord } from '../../rules/items/item';
import { isBow, isTwoHanded, weaponKind } from '../../rules/items/weapons';
import { modEnabled, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { getPref } from '../../systems/settings/uiPrefs';

const MOD = 'weaponWidget';

/** Which blows throw the weapon back. */
const KICKS: Readonly<Record<string, readonly Met[]>> = {
  allAttacks: ['foe', 'parry', 'nothing'],
  hitsAndParries: ['foe', 'parry'],
  hitsOnly: ['foe'],
  parriesOnly: ['parry'],
  parriesAndMisses: ['parry', 'nothing'],
  missesOnly: ['nothing'],
};
/** A picture of the old screen had so many rows. */
const OLD_ROWS = 200;

const isOn = (setting: string) => readModSetting<boolean>(MOD, setting, true);
const size = (setting: string) => readModSetting(MOD, setting, 1);

function swayStyle(): typeof USUAL_SWAY {
  const inert = isOn('Modules.Inertia');
  return {
    bob: isOn('Modules.Bob')
      ? {
          shape: readModSetting<string>(MOD, 'Bob.Shape', 'u') as BobShape,
          length: size('Bob.Length'),
          sizeX: size('Bob.SizeX'),
          sizeY: size('Bob.SizeY'),
          offset: size('Bob.Offset'),
          speedMove: size('Bob.SpeedMove'),
          speedState: size('Bob.SpeedState'),
          idle: isOn('Bob.BobWhileIdle'),
        }
      : null,
    lag: inert ? size('Inertia.Scale') : 0,
    lagSpeed: size('Inertia.Speed'),
    depth: inert ? size('Inertia.ForwardDepth') : 0,
    depthSpeed: size('Inertia.ForwardSpeed'),
    step: isOn('Modules.Step') ? size('Step.Length') / OLD_ROWS : 0,
    stepsBusy: readModSetting<string>(MOD, 'Step.Condition', 'allTransforms') === 'sheatheAttackOnly',
  };
}

/** The setting that draws a weapon in the other hand. */
function mirrorOf(weapon: ItemRecord): string | null {
  if (isBow(weapon)) return 'Miscellaneous.MirrorBows';
  if (!isTwoHanded(weapon)) return null;
  const skill = weaponKind(weapon)?.skill;
  if (skill === 'Axe') return 'Miscellaneous.MirrorTwoHandedAxes';
  return skill === 'BluntWeapon'
    ? 'Miscellaneous.MirrorTwoHandedBlunts'
    : 'Miscellaneous.MirrorTwoHandedSwords';
}

function kicks(): ReadonlySet<Met> {
  if (!isOn('Modules.Recoil')) return new Set();
  const wall: readonly Met[] = isOn('Recoil.DetectEnvironment') ? ['wall'] : [];
  return new Set([...KICKS[readModSetting<string>(MOD, 'Recoil.Condition', 'hitsAndParries')]!, ...wall]);
}

/** Moves the hands as the settings say, now and after every change, until the answer is called. */
export function watchWeaponWidget(rig: WeaponRig, arm: PlayerArm): () => void {
  const choose = () => {
    const works = modEnabled(MOD);
    rig.sway.style = works ? swayStyle() : USUAL_SWAY;
    rig.kicks = works ? kicks() : new Set(['wall']);
    const followsHand = works && isOn('Modules.Ambidexterity');
    rig.isMirrored = (weapon) => {
      const mirror = works ? mirrorOf(weapon) : null;
      return mirror ? isOn(mirror) : followsHand && !arm.usingRightHand;
    };
  };
  choose();
  const undo = [
    watchMod(MOD, choose),
    registerPlayerStrikeListener(({ blow, damage }) => {
      const isFelt = !isBow(blow.weapon) && Math.random() * 100 < readModSetting(MOD, 'Recoil.Chance', 100);
      if (isFelt) rig.feel(damage > 0 ? 'foe' : 'parry', getPref('techniqueMotion'));
    }),
  ];
  return () => {
    for (const stop of undo) stop();
  };
}
