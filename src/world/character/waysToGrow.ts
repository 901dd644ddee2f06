/** What the second way of growing gives, as the player has it. */

import { switches } from '../../rules/switches';
import { readModSetting, watchMod } from '../../systems/settings/modSettings';

const MOD = 'ulmenreachRemasterLeveling';

/** Puts the figures in force, now and after every change, until the answer is called. */
export function watchWaysToGrow(): () => void {
  const figure = (setting: string, fallback: number) => readModSetting(MOD, setting, fallback);
  const choose = () => {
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
