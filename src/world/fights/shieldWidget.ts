/** Mod Shield Widget: position, size and movement of the shield. */

import { USUAL_SWAY } from '../../combat/weapon/handSway';
import {
  type ShieldHand,
  type ShieldMet,
  type ShieldPlace,
  type ShieldStyle,
  USUAL_SHIELD,
} from '../../combat/weapon/shieldHand';
import { shieldCovers } from '../../rules/combat/body';
import {
  type AttackResolution,
  registerAttackResolutionListener,
  registerPlayerStruckListener,
} from '../../rules/combat/registry';
import { isActive, readModSetting, watchMod } from '../../systems/settings/modSettings';
import { swayStyleOf } from './swayStyle';

const MOD = 'shieldWidget';

/** Hits that move the shield, by setting. */
const ROCKS: Readonly<Record<string, readonly ShieldMet[]>> = {
  attackOnShield: ['hitOnShield', 'missOnShield'],
  hitOnShield: ['hitOnShield'],
  missOnShield: ['missOnShield'],
  anyAttack: ['hitOnShield', 'missOnShield', 'hit', 'miss'],
  anyHit: ['hitOnShield', 'hit'],
  anyMiss: ['missOnShield', 'miss'],
};

const isOn = (setting: string) => readModSetting<boolean>(MOD, setting, true);
const figure = (setting: string, fallback = 1) => readModSetting(MOD, setting, fallback);
/**
 * The cast checks nothing at run time, so a stored value outside ShieldPlace would pass through.
 */
const placeWhen = (setting: string) => readModSetting<string>(MOD, setting, 'hide') as ShieldPlace;

/**
 * Builds a complete new style from the current settings on each call. The size divides the
 * player's scale by the texture's: a scale of 1.5 with a texture factor of 2 gives 0.75. A recoil
 * condition that is not a key of ROCKS yields an empty set, so no hit moves the shield.
 */
function shieldStyle(): ShieldStyle {
  const plays = isOn('Modules.Animation') ? readModSetting<string>(MOD, 'Animation.Direction', 'both') : '';
  const rocks = isOn('Modules.Recoil') ? readModSetting<string>(MOD, 'Recoil.Condition', 'hitOnShield') : '';
  return {
    places: {
      attacking: placeWhen('Shield.WhenAttacking'),
      casting: placeWhen('Shield.WhenCasting'),
      sheathed: placeWhen('Shield.WhenSheathed'),
    },
    speed: figure('Shield.Speed'),
    raising: figure('Animation.Speed'),
    jumps: {
      up: plays === 'both' || plays === 'forwardOnly',
      down: plays === 'both' || plays === 'reverseOnly',
    },
    aside: figure('Shield.OffsetHorizontal', 0),
    above: figure('Shield.OffsetVertical', 0),
    size: figure('Shield.Scale') / figure('Compatibility.TextureScaleFactor'),
    stretched: !isOn('Shield.LockAspectRatio'),
    worn: [figure('Shield.ConditionThresholdUpper', 70), figure('Shield.ConditionThresholdLower', 30)],
    rocks: new Set(ROCKS[rocks] ?? []),
    rockSize: figure('Recoil.Scale'),
    rockAside: figure('Recoil.Offset', 0),
    rockSpeed: figure('Recoil.Speed'),
  };
}

/** Applies the settings now and after every change. Returns the unsubscribe function. */
export function watchShieldWidget(shield: ShieldHand): () => void {
  // Runs at the start and on each settings change. Switching the mod off puts back the usual style
  // and sway, so nothing of the mod's look remains.
  const choose = () => {
    const works = isActive(MOD);
    shield.style = works ? shieldStyle() : USUAL_SHIELD;
    shield.sway.style = works ? swayStyleOf(MOD) : USUAL_SWAY;
  };
  // Blocking with a raised shield moves it without this mod.
  const feel = (met: 'hit' | 'miss', { target, blow: { part } }: AttackResolution) => {
    // The listeners stay registered while the mod is off, so this is asked at each blow.
    if (!isActive(MOD)) return;
    // A blow to a covered part becomes 'hitOnShield' or 'missOnShield', the names that ROCKS uses.
    // Without a known part it counts as a plain hit or miss.
    shield.feel(part !== undefined && shieldCovers(target, part) ? `${met}OnShield` : met);
  };
  choose();
  const undo = [
    watchMod(MOD, choose),
    registerPlayerStruckListener((attack) => feel('hit', attack)),
    registerAttackResolutionListener((attack) => {
      // Only attacks without damage count here. Hits arrive through the listener above, so a
      // damaging blow must not be reported a second time.
      if (attack.target.isPlayer && attack.damage === 0) feel('miss', attack);
    }),
  ];
  // Ends the subscriptions but leaves the shield in the style it has at that moment.
  return () => {
    for (const stop of undo) stop();
  };
}
