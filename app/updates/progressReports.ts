/** Limits how often a download reports its progress, because each report redraws the launcher. */

import type { DownloadProgress } from '../runtime/runtime';

/** A slow download needs minutes for one percent, and without reports it counts as stalled. */
const REPORT_INTERVAL_MS = 1000;

/** The returned function is called for all received data. It reports each whole percent, and once a second between them. */
export function progressReports(
  report: (progress: DownloadProgress) => void,
): (progress: { readonly transferred: number; readonly total: number }) => void {
  let lastPercent = -1;
  let lastAt = 0;
  return ({ transferred, total }) => {
    const percent = total > 0 ? (100 * transferred) / total : 100;
    const now = performance.now();
    if (Math.floor(percent) === lastPercent && now - lastAt < REPORT_INTERVAL_MS) return;
    lastPercent = Math.floor(percent);
    lastAt = now;
    report({ percent, transferred, total });
  };
}
