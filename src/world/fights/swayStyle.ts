/** Reads the sway settings that the weapon, shield and torch mods have in common. */

import { type BobShape, type SwayStyle, USUAL_SWAY } from '../../combat/weapon/handSway';
import { readModSetting } from '../../systems/settings/modSettings';

/** Height in pixels of the classic screen, in which the mods' step length is given. */
const CLASSIC_HEIGHT = 200;

/** `countsBobs` for a mod whose bob length is the number of bobs in a stride, instead of strides in a bob. */
export function swayStyleOf(mod: string, { countsBobs = false } = {}): SwayStyle {
  const isOn = (setting: string) => readModSetting<boolean>(mod, setting, true);
  const size = (setting: string) => readModSetting(mod, setting, 1);
  const inert = isOn('Modules.Inertia');
  return {
    ...USUAL_SWAY,
    bob: isOn('Modules.Bob')
      ? {
          shape: readModSetting<string>(mod, 'Bob.Shape', 'u') as BobShape,
          length: size('Bob.Length') ** (countsBobs ? -1 : 1),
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
    step: isOn('Modules.Step') ? size('Step.Length') / CLASSIC_HEIGHT : 0,
    stepsBusy: readModSetting<string>(mod, 'Step.Condition', 'allTransforms') === 'sheatheAttackOnly',
  };
}
