/**
 * Shows a hint about faster settings after the frame rate has been low for a while. At most once per session.
 */

import type { SecondFigures } from '../../systems/pageReport';
import { hudText } from '../notify';
import { t } from '../words';

const SLOW_FRAMES = 18;
const PATIENCE_SECONDS = 15;

let slowSeconds = 0;

export function lowFpsHintSecond({ frames }: SecondFigures): void {
  if (slowSeconds >= PATIENCE_SECONDS) return;
  slowSeconds = frames < SLOW_FRAMES ? slowSeconds + 1 : 0;
  if (slowSeconds === PATIENCE_SECONDS) hudText(t('perf.lowFpsHint'));
}
