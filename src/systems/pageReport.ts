/**
 * Reports the state of the page to tools outside of it: screenshots, live tests, benchmarks.
 *
 * - `queryParam('place')` reads a parameter of the page's address: `npm run shot -- --place square` loads
 *   `?place=square`.
 * - Call `reportFrame({ scriptMs, draws, triangles })` once per frame.
 * - Call `reportLoaded({ ... })` when everything is on the screen; screenshots wait for it.
 * - Uncaught errors and `console.error` are noticed automatically, and make a screenshot fail.
 */

import { Emitter } from '../core/emitter';
import type { FrameFigures, PageReport } from '../core/shell';

declare global {
  var corvelReport: PageReport | undefined;
}

const MAX_LAST_FRAMES = 60;

const report: PageReport = { loadedAt: null, figures: {}, frames: 0, lastFrames: [] };
globalThis.corvelReport = report;

/** May be called again after something else was loaded. */
export function reportLoaded(figures: Readonly<Record<string, number>> = {}): void {
  report.loadedAt = performance.now();
  report.figures = { ...report.figures, ...figures };
}

export interface SecondFigures {
  readonly frames: number;
  /** Script time of all frames of the second. */
  readonly scriptMs: number;
}

/** Fires once per second while frames are drawn. */
export const secondPassed = new Emitter<[SecondFigures]>();
let second = { begun: 0, frames: 0, scriptMs: 0 };

function countSecond({ scriptMs }: FrameFigures): void {
  const now = performance.now();
  second.frames++;
  second.scriptMs += scriptMs;
  if (now - second.begun < 1000) return;
  // Ignore pauses, as they are not slow frames.
  if (now - second.begun < 2500) secondPassed.emit({ frames: second.frames, scriptMs: second.scriptMs });
  second = { begun: now, frames: 0, scriptMs: 0 };
}

export function reportFrame(frame: FrameFigures): void {
  countSecond(frame);
  report.frames++;
  if (report.lastFrames.length === MAX_LAST_FRAMES) report.lastFrames.shift();
  report.lastFrames.push(frame);
}

/** A parameter of the page's address, or null. */
export function queryParam(name: string): string | null {
  return new URLSearchParams(location.search).get(name);
}
