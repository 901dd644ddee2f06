/**
 * Shows a hint about faster settings after the frame rate has been low for a while. At most once per session.
 */

import type { SecondFigures } from '../../systems/pageReport';
import { hudText } from '../notify';
import { t } from '../words';

const SLOW_FRAMES = 18;
const HINT_AFTER_SECONDS = 15;

let slowSeconds = 0;

export function lowFpsHintSecond({ frames }: SecondFigures): void {
  if (slowSeconds >= HINT_AFTER_SECONDS) return;
  slowSeconds = frames < SLOW_FRAMES ? slowSeconds + 1 : 0;
  if (slowSeconds === HINT_AFTER_SECONDS) hudText(t('perf.lowFpsHint'));
}
