/** Brings a range of a release's pack over a line that may break: each try goes on where the last one ended. */

import { setTimeout as pause } from 'node:timers/promises';
import { fail, GameChannelError } from './gameFormat';
import type { RangeAnswer } from './gamePlan';

export interface RangeRequest {
  /** The first byte, and the first one after the range. */
  readonly start: number;
  readonly end: number;
  readonly ask: (options: RequestInit) => Promise<Response>;
  readonly onBytes: (count: number) => void;
  /** How long nothing may come before the line counts as broken. */
  readonly stallMs: number;
  /** Before the second try; each further one waits twice as long. */
  readonly pauseMs: number;
}

/** Tries in a row that bring nothing. */
const MOST_TRIES = 5;
/** Too much to do at the other end, which passes. */
const BUSY = [429, 500, 502, 503, 504];

/** Fails when the line stays broken. An answer that is no part of the range comes back as it is, to be refused. */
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
      if (tries + 1 >= MOST_TRIES) throw error;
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
      if (BUSY.includes(status)) throw new Error(`the pack answered ${status}`);
      const told = answer.headers.get('Content-Range');
      // The rest of the same range of the same pack.
      const wanted = contentRange?.replace(`bytes ${start}-`, `bytes ${from}-`) ?? told;
      if (status !== 206 || told !== wanted) return { status, contentRange: told, bytes: new Uint8Array() };
      contentRange ??= told;
      for await (const chunk of answer.body ?? []) {
        timer.refresh();
        if (got + chunk.length > bytes.length) {
          // What is on its way need not come.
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
