/** Settings of the alternative levelling mod. */

import { switches } from '../../rules/switches';
import { readModSetting, watchMod } from '../../systems/settings/modSettings';

const MOD = 'ulmenreachRemasterLeveling';

/** Applies the settings now and after every change. Returns the unsubscribe function. */
export function watchLevelingMod(): () => void {
  // The fallback is handed to readModSetting with each key, and every call of choose reads the
  // settings afresh.
  const figure = (setting: string, fallback: number) => readModSetting(MOD, setting, fallback);
  const choose = () => {
    // Replaces the whole object, so code must read switches.growth anew after a change; a
    // reference kept from earlier still holds the old figures.
    switches.growth = {
      points: figure('attributePoints', 12),
      attributes: figure('maxUpdatableAttribute', 3),
      luckCost: figure('luckIncreaseCost', 4),
      manyLuck: readModSetting<boolean>(MOD, 'allowLuckIncrease', false),
      impact: {
        primary: figure('primarySkillsImpact', 10),
        major: figure('majorSkillsImpact', 10),
        minor: figure('minorSkillsImpact', 5),
        misc: figure('miscSkillsImpact', 2),
      },
    };
  };
  choose();
  return watchMod(MOD, choose);
}
