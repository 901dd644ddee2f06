/**
 * A plain file server: for tests, and to try an update on one's own machine. It can simulate network faults.
 */

import { closeSync, openSync, readSync, statSync } from 'node:fs';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as pause } from 'node:timers/promises';

/** Faults in a response. */
export interface Faults {
  /**
   * Answers with this status and no body, even if the file exists.
   */
  readonly status?: number;
  /**
   * Waits this long before anything is answered.
   */
  readonly delayMs?: number;
  /**
   * Kept by a pause after each chunk, so it is an average and not an even flow.
   */
  readonly bytesPerSecond?: number;
  /** Stops sending after this many bytes, without closing the connection. */
  readonly stallsAfter?: number;
  /** Closes the connection after this many bytes. */
  readonly breaksAfter?: number;
  /** Sends the whole file for a range request. */
  readonly ignoresRange?: boolean;
  /** Bytes sent beyond the announced length. */
  readonly extraBytes?: number;
}

export interface ServedFile {
  readonly size: number;
  /** `end` is exclusive. */
  read(start: number, end: number): Uint8Array;
}

/**
 * Files are read and sent in steps of this many bytes, which keeps large packs out of memory.
 */
const CHUNK = 65_536;

/** The files of a folder, by the path of their address. */
export function folderFiles(root: string): (path: string) => ServedFile | null {
  // Looks at the disk for each request, so files that appear later are found too. An address that
  // ends with a slash stands for the `index.html` in that folder.
  return (asked) => {
    const file = path.join(root, path.normalize(asked), asked.endsWith('/') ? 'index.html' : '');
    const found = statSync(file, { throwIfNoEntry: false });
    if (!found?.isFile()) return null;
    return {
      size: found.size,
      read(start, end) {
        const bytes = new Uint8Array(end - start);
        const descriptor = openSync(file, 'r');
        try {
          // Fewer bytes than asked for may come back at the end of the file, so the unused rest is
          // cut off.
          return bytes.subarray(0, readSync(descriptor, bytes, 0, bytes.length, start));
        } finally {
          closeSync(descriptor);
        }
      },
    };
  };
}

export class FileServer {
  find: (path: string) => ServedFile | null;
  /** Returns the faults for a path. */
  faultsFor: (path: string) => Faults | undefined = () => undefined;
  /**
   * Paths in order of arrival, each followed by its range if there is one, as in `/game.pack
   * bytes=0-99`.
   */
  readonly requests: string[] = [];
  /** Total bytes of bodies sent. */
  sent = 0;
  private readonly server: Server;

  constructor(find: (path: string) => ServedFile | null) {
    this.find = find;
    this.server = createServer((request, response) => {
      // Once the headers are sent, an error can no longer become a status. The connection is cut
      // instead, which is also how `breaksAfter` reaches the client.
      this.answer(request, response).catch(() => response.destroy());
    });
  }

  /**
   * Port 0 lets the system choose a free one. The promise rejects if the port is taken.
   */
  async listen(port = 0): Promise<string> {
    await new Promise<void>((resolve, reject) => {
      this.server.once('error', reject);
      this.server.listen(port, '127.0.0.1', resolve);
    });
    return this.origin;
  }

  /**
   * Valid only while the server listens, because there is no port before.
   */
  get origin(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  close(): void {
    this.server.close();
    // Closing the server alone does not end a response in progress, and a stalled one would keep
    // it open forever.
    this.server.closeAllConnections();
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(request.url ?? '/', this.origin);
    const { range } = request.headers;
    this.requests.push(range ? `${pathname} ${range}` : pathname);
    const faults = this.faultsFor(pathname) ?? {};
    if (faults.delayMs) await pause(faults.delayMs);
    const found = this.find(decodeURIComponent(pathname));
    if (!found || faults.status) {
      response.writeHead(faults.status ?? 404).end();
      return;
    }
    const { size } = found;
    // Only a range with both ends is understood. Other forms get the whole file with status 200.
    const [, from, to] = /^bytes=(\d+)-(\d+)$/.exec(range ?? '') ?? [];
    const isPart = from !== undefined && to !== undefined && !faults.ignoresRange;
    // The last byte of an HTTP range is inclusive, while `end` is exclusive. For a file of 50
    // bytes, `bytes=10-99` gives 10 and 50, and the header says `bytes 10-49/50`.
    const [start, end] = isPart ? [Number(from), Math.min(Number(to) + 1, size)] : [0, size];
    if (isPart && start >= size) {
      response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end();
      return;
    }
    const type = /\.html$|\/$/.test(pathname) ? 'text/html; charset=utf-8' : 'application/octet-stream';
    const headers = isPart ? { 'Content-Range': `bytes ${start}-${end - 1}/${size}` } : {};
    response.writeHead(isPart ? 206 : 200, { 'Content-Type': type, ...headers });
    await pipeline(this.body(found, start, end, faults), response);
  }

  /**
   * Sends up to the nearest of three limits: the full length, the stall or the break. A stall or
   * break at or beyond the full length has no effect.
   */
  private async *body(
    file: ServedFile,
    start: number,
    end: number,
    faults: Faults,
  ): AsyncGenerator<Uint8Array> {
    const { bytesPerSecond, stallsAfter = Infinity, breaksAfter = Infinity, extraBytes = 0 } = faults;
    const length = end - start + extraBytes;
    const until = Math.min(length, stallsAfter, breaksAfter);
    for (let at = 0; at < until; at += CHUNK) {
      const stop = Math.min(at + CHUNK, until);
      // Positions here count from `start`. A chunk that would reach beyond `end` because of
      // `extraBytes` consists of zeros.
      const chunk = start + stop <= end ? file.read(start + at, start + stop) : new Uint8Array(stop - at);
      this.sent += chunk.length;
      yield chunk;
      // At 1,000,000 bytes per second, a full chunk is followed by a pause of about 66 ms.
      if (bytesPerSecond) await pause((chunk.length / bytesPerSecond) * 1000);
    }
    // Tested before the stall, so with both faults set the connection closes.
    if (length > breaksAfter) {
      // Lets the client receive what was already sent.
      await pause(5);
      throw new Error('the line breaks');
    }
    // This promise never settles, so the response stays open until the client leaves or the server
    // closes.
    if (length > stallsAfter) await new Promise(() => {});
  }
}
