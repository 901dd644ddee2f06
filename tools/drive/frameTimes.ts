/** What the scripts of the page's frames cost its processor; other programs' work in between does not count. */

import type { Session } from '../../app/runtime/browser/devtools';
import type { TraceEvent } from '../../app/runtime/browser/protocol';

/** Callbacks of one frame follow each other within this many microseconds. */
const SAME_FRAME = 400;

/** Records from now on; the answer ends that and gives milliseconds, least first, of the frames between two marks. */
export async function recordFrames(page: Session): Promise<(from: string, to: string) => Promise<number[]>> {
  const events: TraceEvent[] = [];
  page.on('Tracing.dataCollected', ({ value }) => {
    for (const event of value) events.push(event);
  });
  const complete = new Promise<void>((resolve) => page.on('Tracing.tracingComplete', () => resolve()));
  await page.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: { includedCategories: ['devtools.timeline', 'blink.user_timing'] },
  });
  return async (from, to) => {
    await page.send('Tracing.end', {});
    await complete;
    const timeOf = (mark: string) => events.find(({ name }) => name === mark)?.ts ?? Number.NaN;
    const [begun, ended] = [timeOf(from), timeOf(to)];
    // What follows the second mark may run on in the same callback.
    return frameTimes(events.filter(({ ts, dur = 0 }) => ts >= begun && ts + dur <= ended));
  };
}

function frameTimes(events: readonly TraceEvent[]): number[] {
  const callbacks = events
    .filter(({ name, tdur }) => name === 'FireAnimationFrame' && tdur !== undefined)
    .sort((a, b) => a.ts - b.ts);
  const frames: number[] = [];
  let end = -Infinity;
  for (const { ts, dur = 0, tdur = 0 } of callbacks) {
    if (ts - end > SAME_FRAME) frames.push(0);
    frames[frames.length - 1]! += tdur / 1000;
    end = ts + dur;
  }
  return frames.sort((a, b) => a - b);
}
