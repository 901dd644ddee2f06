/** Runs the service as whoever hosts does, in a process of its own: for windows beside it, live cases and the benchmark. */

import { type ChildProcess, fork } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { recordOf, textOf } from '../../src/core/loose';

/** Built by scripts/run.mjs. */
const PROGRAM = path.resolve('build/tools/service/main.mjs');

/** Where a service is, and what to trust there. */
export interface Place {
  readonly address: string;
  readonly cert: string;
}

export interface Hosted extends Place {
  /** The address as a friend enters it, with the key to trust. */
  readonly invitation: string;
  readonly process: ChildProcess;
  stop(): Promise<void>;
}

/** For this machine alone, unless others are to reach it. */
export function host(folder: string, args: readonly string[] = [], isOpen = false): Promise<Hosted> {
  const reach = isOpen ? [] : ['--local'];
  const child = fork(PROGRAM, [...reach, '--port', '0', '--folder', folder, ...args], {
    execArgv: ['--enable-source-maps'],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  return new Promise((resolve, reject) => {
    child.once('exit', (code) => reject(new Error(`The service ended with ${code}.`)));
    child.once('message', (message) => {
      const invitation = textOf(recordOf(message)['address']);
      resolve({
        invitation,
        address: new URL(invitation).origin,
        cert: readFileSync(path.join(folder, 'cert.pem'), 'utf8'),
        process: child,
        stop: async () => {
          child.kill('SIGTERM');
          await ended;
        },
      });
    });
  });
}
