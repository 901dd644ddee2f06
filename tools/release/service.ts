/** A local release service: for tests, and to try an update by hand. It can simulate network faults. */

import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { setTimeout as pause } from 'node:timers/promises';

export interface Release {
  readonly version: string;
  readonly name?: string;
  /** Release notes. */
  readonly body?: string;
  readonly publishedAt?: string;
  readonly files: ReadonlyMap<string, Uint8Array>;
  /** Wrong file sizes for the listing. */
  readonly listedSizes?: Readonly<Record<string, number>>;
}

/** Faults in a response. */
export interface Faults {
  readonly status?: number;
  readonly delayMs?: number;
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

const CHUNK = 16_384;

export class ReleaseServer {
  /** Newest last. */
  releases: Release[] = [];
  /** Returns the faults for a path. */
  faultsFor: (path: string) => Faults | undefined = () => undefined;
  readonly requests: string[] = [];
  /** Total bytes of bodies sent. */
  sent = 0;
  private readonly server: Server;

  constructor() {
    this.server = createServer((request, response) => {
      this.answer(request, response).catch(() => response.destroy());
    });
  }

  async listen(port = 0): Promise<string> {
    await new Promise<void>((resolve) => this.server.listen(port, '127.0.0.1', resolve));
    return this.origin;
  }

  get origin(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  close(): void {
    this.server.close();
    this.server.closeAllConnections();
  }

  private listing({ version, name, body, publishedAt, files, listedSizes }: Release): object {
    const tag = `app-v${version}`;
    return {
      tag_name: tag,
      name: name ?? tag,
      body: body ?? '',
      published_at: publishedAt ?? '2026-12-30T07:00:00Z',
      draft: false,
      prerelease: false,
      html_url: `${this.origin}/releases/tag/${tag}`,
      assets: Array.from(files, ([file, bytes]) => ({
        name: file,
        size: listedSizes?.[file] ?? bytes.length,
        browser_download_url: `${this.origin}/releases/download/${tag}/${file}`,
      })),
    };
  }

  private find(path: string): { type: string; bytes: Uint8Array } | null {
    const json = (value: unknown) => ({
      type: 'application/json',
      bytes: new TextEncoder().encode(JSON.stringify(value)),
    });
    const latest = this.releases.at(-1);
    if (path === '/api/releases') return json(this.releases.map((one) => this.listing(one)).reverse());
    if (path === '/api/releases/latest') return latest ? json(this.listing(latest)) : null;
    const [, tag, file = ''] =
      /^\/releases\/(?:download\/([^/]+)|latest\/download)\/([^/]+)$/.exec(path) ?? [];
    const release = tag ? this.releases.find(({ version }) => tag === `app-v${version}`) : latest;
    const bytes = release?.files.get(file);
    return bytes ? { type: 'application/octet-stream', bytes } : null;
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(request.url ?? '/', this.origin);
    const { range } = request.headers;
    this.requests.push(range ? `${pathname} ${range}` : pathname);
    const faults = this.faultsFor(pathname) ?? {};
    if (faults.delayMs) await pause(faults.delayMs);
    const found = this.find(pathname);
    if (!found || faults.status) {
      response.writeHead(faults.status ?? 404).end();
      return;
    }
    const { length } = found.bytes;
    const [, from, to] = /^bytes=(\d+)-(\d+)$/.exec(range ?? '') ?? [];
    const isPart = from !== undefined && to !== undefined && !faults.ignoresRange;
    const [start, end] = isPart ? [Number(from), Math.min(Number(to) + 1, length)] : [0, length];
    const headers = isPart ? { 'Content-Range': `bytes ${start}-${end - 1}/${length}` } : {};
    response.writeHead(isPart ? 206 : 200, { 'Content-Type': found.type, ...headers });
    const extra = new Uint8Array(faults.extraBytes ?? 0);
    const bytes = Buffer.concat([found.bytes.subarray(start, end), extra]);
    await pipeline(this.body(bytes, faults), response);
  }

  private async *body(bytes: Uint8Array, faults: Faults): AsyncGenerator<Uint8Array> {
    const { bytesPerSecond, stallsAfter = Infinity, breaksAfter = Infinity } = faults;
    const until = Math.min(bytes.length, stallsAfter, breaksAfter);
    for (let at = 0; at < until; at += CHUNK) {
      const chunk = bytes.subarray(at, Math.min(at + CHUNK, until));
      this.sent += chunk.length;
      yield chunk;
      if (bytesPerSecond) await pause((chunk.length / bytesPerSecond) * 1000);
    }
    if (bytes.length > breaksAfter) {
      // Lets the client receive what was already sent.
      await pause(5);
      throw new Error('the line breaks');
    }
    if (bytes.length > stallsAfter) await new Promise(() => {});
  }
}
