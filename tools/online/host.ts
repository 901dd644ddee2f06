/** Runs the service in its own process, as hosts do: for local games, live tests and benchmarks. */

import { type ChildProcess, fork } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { recordOf, textOf } from '../../src/core/loose';

/** Built by scripts/run.mjs. */
const SERVICE_PROGRAM = path.resolve('build/tools/service/main.mjs');

/** Address of a service, and the certificate to trust. */
export interface Place {
  readonly address: string;
  readonly cert: string;
}

export interface Hosted extends Place {
  /** The address that friends enter. It includes the certificate's fingerprint. */
  readonly invitation: string;
  /** The folder of the world. */
  readonly folder: string;
  readonly process: ChildProcess;
  stop(): Promise<void>;
}

interface HostOptions {
  /** Other machines can reach it, too. */
  readonly isOpen?: boolean;
  /** Gets what the service reports as errors, which is printed otherwise. */
  readonly onError?: (text: string) => void;
  /** Milliseconds that its clock, and so the time of day in the world, is ahead. */
  readonly aheadMs?: number;
}

const movesClock = (aheadMs: number): string =>
  `data:text/javascript,${encodeURIComponent(`const { now } = Date; Date.now = () => now() + ${aheadMs};`)}`;

/** Without a folder, the service chooses the user's own world. */
export function host(
  folder: string | null,
  args: readonly string[] = [],
  { isOpen = false, onError, aheadMs = 0 }: HostOptions = {},
): Promise<Hosted> {
  const reach = isOpen ? [] : ['--local'];
  const place = folder === null ? [] : ['--folder', folder];
  const child = fork(SERVICE_PROGRAM, [...reach, '--port', '0', ...place, ...args], {
    execArgv: ['--enable-source-maps', ...(aheadMs === 0 ? [] : ['--import', movesClock(aheadMs)])],
    stdio: ['ignore', 'ignore', onError ? 'pipe' : 'inherit', 'ipc'],
  });
  if (onError) child.stderr?.on('data', (text: Buffer) => onError(String(text)));
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  return new Promise((resolve, reject) => {
    child.once('exit', (code) => reject(new Error(`The service ended with ${code}.`)));
    child.once('message', (message) => {
      const { address, folder } = recordOf(message);
      const invitation = textOf(address);
      resolve({
        invitation,
        folder: textOf(folder),
        address: new URL(invitation).origin,
        cert: readFileSync(path.join(textOf(folder), 'cert.pem'), 'utf8'),
        process: child,
        stop: async () => {
          child.kill('SIGTERM');
          await ended;
        },
      });
    });
  });
}
