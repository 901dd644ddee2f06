/**
 * Makes frames comparable between machines: each one simulates 1/60 s of play, however long it takes, and nothing is
 * rasterised. What remains is script time.
 */

import type { Session } from '../../app/runtime/browser/devtools';
import type { AllocationNode } from '../../app/runtime/browser/protocol';
import { pause, until, value } from './app';

/** Starts at a performance mark, which the trial sets. */
const evenFramesFrom = (mark: string) => `
  new PerformanceObserver((list, observer) => {
    if (list.getEntriesByName('${mark}').length === 0) return;
    observer.disconnect();
    const next = requestAnimationFrame.bind(window);
    let [now, last] = [performance.now(), 0];
    window.requestAnimationFrame = (work) => next((time) => {
      if (time !== last) now += 1000 / 60;
      last = time;
      work(now);
    });
    const gl = document.querySelector('main canvas').getContext('webgl2');
    gl.enable(gl.RASTERIZER_DISCARD);
  }).observe({ type: 'mark', buffered: true });`;

export async function evenFrames(page: Session, mark: string): Promise<void> {
  await value(page, evenFramesFrom(mark));
}

const framesOf = (page: Session) => value<number>(page, 'globalThis.corvelReport?.frames ?? 0');

/** Bytes allocated per frame, without the first 900 frames, in which scripts are still being compiled. */
export async function allocatedPerFrame(page: Session, mark: string): Promise<number> {
  const [first, counted] = [900, 900];
  const isMarked = `performance.getEntriesByName('${mark}').length > 0 || undefined`;
  await until(`the mark ${mark}`, () => value<true | undefined>(page, isMarked), 400);
  const pass = async (count: number) => {
    const from = await framesOf(page);
    let now = from;
    while (now < from + count) {
      await pause(50);
      now = await framesOf(page);
    }
    return now - from;
  };
  await pass(first);
  let frames = 0;
  const bytes = await allocatedIn(page, async () => {
    frames = await pass(counted);
  });
  return bytes / frames;
}

/** Bytes that the page's scripts allocate during `work`. */
export async function allocatedIn(page: Session, work: () => Promise<unknown>): Promise<number> {
  await page.send('HeapProfiler.startSampling', {
    samplingInterval: 4096,
    includeObjectsCollectedByMajorGC: true,
    includeObjectsCollectedByMinorGC: true,
  });
  await work();
  const { profile } = await page.send('HeapProfiler.stopSampling', {});
  const sum = ({ selfSize, children }: AllocationNode): number =>
    children.reduce((all, child) => all + sum(child), selfSize);
  return sum(profile.head);
}
