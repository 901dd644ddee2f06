import { expect, it } from 'vitest';
import type { PlayerArm } from '../../combat/weapon/playerArm';
import type { ShieldHand } from '../../combat/weapon/shieldHand';
import type { WeaponRig } from '../../combat/weapon/weaponRig';
import type { Json } from '../../core/saveSection';
import { SLOT } from '../../rules/items/equipSlots';
import { makeByName } from '../../rules/items/makeItem';
import { isSettingUsed, readModSetting, writeModSetting } from '../../systems/settings/modSettings';
import { MOD_SETTING_ROWS, type ModSettingRow } from '../../systems/settings/modTable';
import { watchShieldWidget } from './shieldWidget';
import { watchWeaponWidget } from './weaponWidget';

/**
 * Together these reach each branch of the mirror rule: dagger, other one-handed weapon, bow, and
 * two-handed sword, axe and blunt weapon.
 */
const ARMS = [
  'Iron:Dagger',
  'Iron:Longsword',
  'Long Bow',
  'Iron:Greatsword',
  'Iron:Battle Axe',
  'Iron:Warhammer',
];

/**
 * JSON would write a Set as an empty object and so hide a change of the recoil conditions. It is
 * spread into an array instead.
 */
const asText = (look: unknown) =>
  JSON.stringify(look, (_, value: unknown) => (value instanceof Set ? [...value] : value));

/**
 * JSON leaves out functions, so `isMirrored` is called for each weapon and its answers join the
 * text. The left hand leads and holds the weapons, because otherwise the hand and dagger settings
 * would change nothing.
 */
function weaponLook(): () => string {
  const rig = { sway: {} } as WeaponRig;
  watchWeaponWidget(rig, { usingRightHand: false } as PlayerArm);
  const arms = ARMS.map((name) => ({ ...makeByName(name), equipSlot: SLOT.LeftHand }));
  return () => asText([rig, arms.map((weapon) => rig.isMirrored(weapon))]);
}

function shieldLook(): () => string {
  const shield = { sway: {} } as ShieldHand;
  watchShieldWidget(shield);
  return () => asText(shield);
}

/**
 * A slider jumps to its minimum, or to its maximum if it is already there, which makes the change
 * as large as possible. Other kinds of setting come back unchanged.
 */
function otherValue({ spec }: ModSettingRow, now: Json): Json {
  if (spec.kind === 'switch') return now !== true;
  if (spec.kind === 'choice') return spec.values.find((value) => value !== now)!;
  return spec.kind === 'slider' ? (spec.min === now ? spec.max : spec.min) : now;
}

/** Read at each hit. */
const READ_LATER = ['Recoil.Chance'];

it.each([
  ['weaponWidget', weaponLook],
  ['shieldWidget', shieldLook],
] as const)('every setting of %s that the player can change has an effect', (mod, watch) => {
  const look = watch();
  const rows = MOD_SETTING_ROWS.filter((row) => row.mod === mod && !READ_LATER.includes(row.setting));
  // The mod and all its switches go on first, since a factor has no effect while its module is
  // off.
  writeModSetting(mod, 'Enabled', true);
  for (const { setting, spec } of rows) if (spec.kind === 'switch') writeModSetting(mod, setting, true);
  const idle = rows.filter((row) => {
    const [before, value] = [look(), readModSetting<Json>(mod, row.setting, row.spec.initial)];
    expect(isSettingUsed(mod, row.setting)).toBe(true);
    writeModSetting(mod, row.setting, otherValue(row, value));
    const after = look();
    // Restored before the next row, so that each setting is tested against the same state.
    writeModSetting(mod, row.setting, value);
    return after === before;
  });
  // Comparing names rather than a count makes a failure show which settings do nothing.
  expect(idle.map(({ setting }) => setting)).toEqual([]);
});
