/**
 * Processes that read disks for this one, so that a drive that hangs blocks only them. None outlives the
 * application.
 */

import { type ChildProcess, spawn } from 'node:child_process';
import type { ChildEvents, ChildTask } from '../runtime';

export class Children {
  private readonly running = new Set<ChildProcess>();
  private ended = false;

  start(module: string, events: ChildEvents): ChildTask {
    // A caller whose question failed may start another process while the application ends.
    if (this.ended) return { post() {}, kill() {} };
    // A process without a console would open one for each child on Windows.
    const child = spawn(process.execPath, [module], {
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      windowsHide: true,
    });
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

  /** Their answers are no longer needed. */
  end(): void {
    this.ended = true;
    for (const child of this.running) {
      this.running.delete(child);
      child.kill('SIGKILL');
    }
  }
}
