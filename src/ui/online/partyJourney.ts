/** Questions before a journey to another player, or with them. */

import { t } from '../words';

/** `at` is the destination's place, `line` the duration and price. */
export function partyTravelConfirmLines(
  name: string,
  at: string,
  line: string,
  ill = false,
): readonly string[] {
  const lines = [at ? t('journey.askAt', { name, at }) : t('journey.ask', { name }), line];
  if (ill) lines.push(t('journey.ill'));
  return lines;
}
