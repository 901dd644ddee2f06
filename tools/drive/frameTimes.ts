/** Measures the processor time of the page's scripts per frame. Time spent on other programs does not count. */

import type { Session } from '../../app/runtime/browser/devtools';
import type { TraceEvent } from '../../app/runtime/browser/protocol';

/** Callbacks that start within this many microseconds after the end of the previous one belong to the same frame. */
const SAME_FRAME_US = 400;

/** Starts recording. The returned function stops it, and returns the events between two performance marks. */
async function record(
  page: Session,
  category: string,
): Promise<(from: string, to: string) => Promise<TraceEvent[]>> {
  const events: TraceEvent[] = [];
  page.on('Tracing.dataCollected', ({ value }) => {
    for (const event of value) events.push(event);
  });
  const complete = new Promise<void>((resolve) => page.on('Tracing.tracingComplete', () => resolve()));
  await page.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: { includedCategories: [category, 'blink.user_timing'] },
  });
  return async (from, to) => {
    await page.send('Tracing.end', {});
    await complete;
    const markOf = (name: string) => events.find((event) => event.name === name);
    const [begun, ended] = [markOf(from), markOf(to)];
    if (!begun || !ended) throw new Error(`The page has not set the marks ${from} and ${to}.`);
    // Exclude the callback that sets the second mark: other work may follow in it.
    return events.filter(
      ({ pid, tid, ts, dur = 0 }) =>
        pid === begun.pid && tid === begun.tid && ts >= begun.ts && ts + dur <= ended.ts,
    );
  };
}

/** As `record`, but returns the script times in milliseconds of all frames between the marks, ascending. */
export async function recordFrames(page: Session): Promise<(from: string, to: string) => Promise<number[]>> {
  const stop = await record(page, 'devtools.timeline');
  return async (from, to) => frameTimes(await stop(from, to));
}

/** As `record`, but returns the milliseconds of the longest task between the marks. */
export async function recordLongestTask(
  page: Session,
): Promise<(from: string, to: string) => Promise<number>> {
  const stop = await record(page, 'disabled-by-default-devtools.timeline');
  return async (from, to) => {
    const tasks = (await stop(from, to)).filter(({ name }) => name === 'RunTask');
    return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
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
