/** Mod Weapon Widget: movement of the weapon in the hand. */

import { USUAL_SWAY } from '../../combat/weapon/handSway';
import type { PlayerArm } from '../../combat/weapon/playerArm';
import { type Met, type SwingStyle, USUAL_SWING, type WeaponRig } from '../../combat/weapon/weaponRig';
import { registerPlayerStrikeListener } from '../../rules/combat/registry';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { templateNamed } from '../../rules/items/templates';
import { isBow, isTwoHanded, weaponKind } from '../../rules/items/weapons';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { getPref } from '../../systems/settings/uiPrefs';
import { swayStyleOf } from './swayStyle';

const MOD = 'weaponWidget';
/**
 * Looked up once when the module loads and compared with each weapon's template index.
 */
const DAGGER = templateNamed('Dagger').index;

/** Hits that cause a recoil, by setting. */
const KICKS: Readonly<Record<string, readonly Met[]>> = {
  allAttacks: ['foe', 'parry', 'nothing'],
  hitsAndParries: ['foe', 'parry'],
  hitsOnly: ['foe'],
  parriesOnly: ['parry'],
  parriesAndMisses: ['parry', 'nothing'],
  missesOnly: ['nothing'],
};

/**
 * These two helpers supply the fallback values: a switch counts as on, and a factor as 1.
 */
const isOn = (setting: string) => readModSetting<boolean>(MOD, setting, true);
const size = (setting: string) => readModSetting(MOD, setting, 1);

/**
 * Turning off the swings module gives still swings at speed 1 without windup or recovery, whatever
 * its other settings say. `drawing` belongs to the offset module and is decided separately.
 */
function swingStyle(): SwingStyle {
  const lively = isOn('Modules.Swings');
  return {
    still: !lively || isOn('Swings.VanillaAlignmentOverride'),
    afterStill: lively
      ? (readModSetting<string>(MOD, 'Swings.VanillaRecoveryOverride', 'idle') as SwingStyle['afterStill'])
      : 'idle',
    speed: lively ? size('Swings.Speed') : 1,
    windup: lively ? size('Swings.Windup') : 0,
    recovery: lively ? size('Swings.Recovery') : 0,
    drawing: isOn('Modules.Offset') ? size('Offset.Speed') : 0,
  };
}

/** The setting that shows this weapon in the other hand, or null. */
function mirrorOf(weapon: ItemRecord): string | null {
  // Bows are sorted out first, whatever `isTwoHanded` would say of them. One-handed weapons get
  // null, which leaves the decision to the hand that holds them. A two-handed weapon that is
  // neither an axe nor a blunt weapon counts as a sword.
  if (isBow(weapon)) return 'Miscellaneous.MirrorBows';
  if (!isTwoHanded(weapon)) return null;
  const skill = weaponKind(weapon)?.skill;
  if (skill === 'Axe') return 'Miscellaneous.MirrorTwoHandedAxes';
  return skill === 'BluntWeapon'
    ? 'Miscellaneous.MirrorTwoHandedBlunts'
    : 'Miscellaneous.MirrorTwoHandedSwords';
}

/**
 * With the recoil module off the set is empty, so walls cause no recoil either. Otherwise the wall
 * is added to the chosen condition: `hitsAndParries` with `DetectEnvironment` gives foe, parry and
 * wall. The condition must be a key of `KICKS`, because spreading an undefined entry would throw.
 */
function kicks(): ReadonlySet<Met> {
  if (!isOn('Modules.Recoil')) return new Set();
  const wall: readonly Met[] = isOn('Recoil.DetectEnvironment') ? ['wall'] : [];
  return new Set([...KICKS[readModSetting<string>(MOD, 'Recoil.Condition', 'hitsAndParries')]!, ...wall]);
}

/** Applies the settings now and after every change. Returns the unsubscribe function. */
export function watchWeaponWidget(rig: WeaponRig, arm: PlayerArm): () => void {
  // Replaces each of these rig fields on every run, so switching the mod off brings back the usual
  // style without a separate reset. Only walls cause a recoil then.
  const choose = () => {
    const works = isActive(MOD);
    rig.sway.style = works ? swayStyleOf(MOD) : USUAL_SWAY;
    rig.swings = works ? swingStyle() : USUAL_SWING;
    rig.kicks = works ? kicks() : new Set(['wall']);
    rig.sparks = {
      foes: !works || isOn('Recoil.PlayEntityMissEffects'),
      walls: !works || isOn('Recoil.PlayEnvironmentMissEffects'),
      alongLook: works && readModSetting(MOD, 'Recoil.MissEffectPlacement', 'crosshair') === 'crosshair',
    };
    // Without the mod, a weapon in the left hand is mirrored, daggers included.
    const followsHand = !works || isOn('Modules.Ambidexterity');
    const keepsDagger = works && isOn('Swings.NoDaggerMirroredStrikes');
    // The rig calls this later. The mirror settings are read at that moment, while `works`,
    // `followsHand` and `keepsDagger` keep their values until `choose` runs again.
    rig.isMirrored = (weapon) => {
      const mirror = works ? mirrorOf(weapon) : null;
      if (mirror) return isOn(mirror);
      // The right hand keeps a two-handed weapon, and one beside a shield, even if the left one leads.
      const isLeft = !arm.usingRightHand && weapon.equipSlot === SLOT.LeftHand;
      // With `keepsDagger`, a dagger in the left hand stays unmirrored while a longsword there is
      // still mirrored.
      return followsHand && isLeft && !(keepsDagger && weapon.templateIndex === DAGGER);
    };
  };
  choose();
  // Both subscriptions must be undone together, since each holds on to the rig.
  const undo = [
    watchMod(MOD, choose),
    registerPlayerStrikeListener(({ blow, damage }) => {
      // The chance is read at each hit, so it needs no run of `choose`. The random number stays
      // below 100: a chance of 100 always passes and 0 never does. Bows never recoil.
      const isFelt = !isBow(blow.weapon) && Math.random() * 100 < readModSetting(MOD, 'Recoil.Chance', 100);
      // A strike that reached the foe without damage counts as a parry.
      if (isFelt) rig.feel(damage > 0 ? 'foe' : 'parry', getPref('techniqueMotion'));
    }),
  ];
  return () => {
    for (const stop of undo) stop();
  };
}
