/** The main menu's background picture. */

import { reportLoaded } from '../../systems/pageReport';
import { showNightScene } from '../../ui/menu/nightScene';

/**
 * Starts the scene twice on one canvas to compare the times: the first is ended at once by the
 * function it returns, the second stays, and both durations are reported in milliseconds.
 */
export function show(stage: HTMLElement): void {
  const canvas = document.createElement('canvas');
  canvas.style.imageRendering = 'pixelated';
  stage.append(canvas);
  const before = performance.now();
  showNightScene(canvas, () => false)();
  const between = performance.now();
  showNightScene(canvas, () => false);
  reportLoaded({ firstMs: between - before, secondMs: performance.now() - between });
}
