/** Downloads a range of a release's pack. After a connection error it continues where it stopped. */

import { setTimeout as pause } from 'node:timers/promises';
import { fail, GameChannelError } from './gameFormat';
import { type RangeAnswer, UNFINISHED_STATUSES } from './gamePlan';

export interface RangeRequest {
  /** `end` is exclusive. */
  readonly start: number;
  readonly end: number;
  readonly ask: (options: RequestInit) => Promise<Response>;
  readonly onBytes: (count: number) => void;
  /** Milliseconds without data after which the connection counts as broken. */
  readonly stallMs: number;
  /** Milliseconds before the second attempt, doubled for each further one. */
  readonly pauseMs: number;
}

/** Consecutive attempts without any data. */
const MAX_EMPTY_TRIES = 5;
/** Error codes of the service, or of a proxy on the way. They say nothing about the release. */
const isRefusal = (status: number) => status >= 400 && !UNFINISHED_STATUSES.includes(status);

/**
 * Rejects if the connection stays broken. A response that is not part of the range is returned unchanged, so
 * that the caller rejects it.
 */
export async function fetchRange(request: RangeRequest): Promise<RangeAnswer> {
  const { start, end, pauseMs } = request;
  const bytes = new Uint8Array(end - start);
  let contentRange: string | null = null;
  let got = 0;
  for (let tries = 0; ; tries++) {
    const before = got;
    try {
      const refused = await readOn();
      return refused ?? { status: 206, contentRange, bytes };
    } catch (error) {
      if (error instanceof GameChannelError) throw error;
      if (got === bytes.length) return { status: 206, contentRange, bytes };
      if (got > before) tries = 0;
      if (tries + 1 >= MAX_EMPTY_TRIES) throw error;
      await pause(pauseMs * 2 ** tries);
    }
  }

  async function readOn(): Promise<RangeAnswer | null> {
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(new Error('the download stalled')), request.stallMs);
    try {
      const from = start + got;
      const headers = { Range: `bytes=${from}-${end - 1}` };
      const answer = await request.ask({ headers, signal: silence.signal });
      const { status } = answer;
      if (isRefusal(status)) throw new Error(`the pack answered ${status}`);
      const told = answer.headers.get('Content-Range');
      // The rest of the same range of the same pack.
      const wanted = contentRange?.replace(`bytes ${start}-`, `bytes ${from}-`) ?? told;
      if (status !== 206 || told !== wanted) return { status, contentRange: told, bytes: new Uint8Array() };
      contentRange ??= told;
      for await (const chunk of answer.body ?? []) {
        timer.refresh();
        if (got + chunk.length > bytes.length) {
          // Cancels the rest of the response.
          silence.abort();
          fail('range', `the pack sent more than ${bytes.length} bytes for a range of that length`);
        }
        bytes.set(chunk, got);
        got += chunk.length;
        request.onBytes(chunk.length);
      }
      if (got < bytes.length) throw new Error('the line broke');
      return null;
    } finally {
      clearTimeout(timer);
      silence.abort();
    }
  }
}
