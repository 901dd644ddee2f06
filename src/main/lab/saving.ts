/**
 * Saves without end, with a screenshot for most saves, as a test for crashes: `?lab=saving`. The saves are as large as
 * those of a long game.
 */

import { reportLoaded } from '../../systems/pageReport';
import { pageStorage } from '../../systems/pageStorage';
import { saveGame } from '../../systems/saves/saveGame';
import { saveSections } from '../../systems/saves/saveSections';
import { QUICK_SAVE_SLOT } from '../../systems/saves/saveSlots';
import { capturePendingScreenshot } from '../../systems/saves/thumbnail';

const SAVE_LENGTH = 400_000;

export function show(stage: HTMLElement): void {
  const before = saveGame.slots.read(QUICK_SAVE_SLOT);
  let count = before.ok ? Number(before.save.sections['count']) : 0;
  saveSections.register({ key: 'count', moments: {}, write: () => count, load: () => {} });
  // Every character of the text identifies its save, so that a mixed file can be detected.
  saveSections.register({
    key: 'long',
    moments: {},
    write: () => String(count % 10).repeat(SAVE_LENGTH),
    load: () => {},
  });
  saveGame.begin({
    summary: () => ({
      name: `Save ${count}`,
      level: count,
      place: 'Here',
      gold: count,
      minutes: count,
      life: 'lab',
    }),
  });
  const canvas = document.createElement('canvas');
  stage.append(canvas);
  const frame = () => {
    requestAnimationFrame(frame);
    capturePendingScreenshot(canvas, pageStorage);
    // A screenshot is taken three frames after its save. Skipping some frames lets some screenshots finish before the
    // next save, and others not.
    if (Math.random() < 0.4) return;
    count++;
    const result = saveGame.quickSave();
    if (!result.ok) throw new Error(result.reason);
    reportLoaded({ saves: count });
  };
  frame();
}
