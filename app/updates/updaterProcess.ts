/**
 * The updater's own process. Unpacking blocks for half a second at times, and saves pass through the main process.
 */

import { type FetchReport, type FetchRequest, fetchCopy } from './fetchCopy';

process.once('message', (request: FetchRequest) => {
  const report = (told: FetchReport) => process.send?.(told);
  fetchCopy(request, report).catch((error: unknown) =>
    report({ type: 'failed', why: String(error), needed: null }),
  );
});
