/**
 * What the page tells those who watch it from outside: the picture tool, the live cases, the benchmark.
 *
 * - `queryParam('place')` reads a wish from the page's address: `npm run shot -- --place square` loads `?place=square`.
 * - `reportFrame({ scriptMs, draws, triangles })` once a frame, as soon as something is drawn.
 * - `reportLoaded({ ... })` once everything that was asked for stands on the screen; a picture waits for it.
 * - Uncaught errors and `console.error` are noticed without any call, and make a picture fail.
 */

import { Emitter } from '../core/emitter';
import type { FrameFigures, PageReport } from '../core/shell';

declare global {
  var corvelReport: PageReport | undefined;
}

const KEPT_FRAMES = 60;

const report: PageReport = { loadedAt: null, figures: {}, frames: 0, lastFrames: [] };
globalThis.corvelReport = report;

/** Also called again when something else was loaded, a second place for example. */
export function reportLoaded(figures: Readonly<Record<string, number>> = {}): void {
  report.loadedAt = performance.now();
  report.figures = { ...report.figures, ...figures };
}

export interface SecondFigures {
  readonly frames: number;
  /** Script time of all frames of the second. */
  readonly scriptMs: number;
}

/** Told once a second while frames are drawn. */
export const secondPassed = new Emitter<[SecondFigures]>();
let second = { begun: 0, frames: 0, scriptMs: 0 };

function countSecond({ scriptMs }: FrameFigures): void {
  const now = performance.now();
  second.frames++;
  second.scriptMs += scriptMs;
  if (now - second.begun < 1000) return;
  // A pause is no slow second.
  if (now - second.begun < 2500) secondPassed.emit({ frames: second.frames, scriptMs: second.scriptMs });
  second = { begun: now, frames: 0, scriptMs: 0 };
}

export function reportFrame(frame: FrameFigures): void {
  countSecond(frame);
  report.frames++;
  if (report.lastFrames.length === KEPT_FRAMES) report.lastFrames.shift();
  report.lastFrames.push(frame);
}

/** A wish from the page's address, or null. */
export function queryParam(name: string): string | null {
  return new URLSearchParams(location.search).get(name);
}
