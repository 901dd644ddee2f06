/** Processes that look at disks for this one: a drive that hangs is let go with them. None outlives the application. */

import { type ChildProcess, fork } from 'node:child_process';
import type { ChildEvents, ChildTask } from '../runtime';

export class Children {
  private readonly running = new Set<ChildProcess>();
  private ended = false;

  start(module: string, events: ChildEvents): ChildTask {
    // Whoever learns that nobody answered may ask again while the application ends.
    if (this.ended) return { post() {}, kill() {} };
    const child = fork(module, [], { stdio: 'ignore', execArgv: [], env: process.env });
    this.running.add(child);
    const exit = () => {
      if (this.running.delete(child)) events.exit();
    };
    child.on('message', (message) => events.message(message));
    child.on('exit', exit);
    child.on('error', exit);
    return {
      post: (message) => {
        child.send(message as object);
      },
      kill: () => {
        child.kill('SIGKILL');
      },
    };
  }

  /** Nobody waits for their answers any more. */
  end(): void {
    this.ended = true;
    for (const child of this.running) {
      this.running.delete(child);
      child.kill('SIGKILL');
    }
  }
}
