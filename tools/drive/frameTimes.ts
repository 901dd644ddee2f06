/** Measures the processor time of the page's scripts per frame. Time spent on other programs does not count. */

import type { Session } from '../../app/runtime/browser/devtools';
import type { TraceEvent } from '../../app/runtime/browser/protocol';

/** Callbacks that start within this many microseconds after the end of the previous one belong to the same frame. */
const SAME_FRAME_US = 400;

/**
 * Starts recording. The returned function stops it, and returns the script times in milliseconds of all frames between
 * two marks, ascending.
 */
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
    // Exclude the callback that sets the second mark: other work may follow in it.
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
    if (ts - end > SAME_FRAME_US) frames.push(0);
    frames[frames.length - 1]! += tdur / 1000;
    end = ts + dur;
  }
  return frames.sort((a, b) => a - b);
}
