/**
 * Checks the player's disks in separate processes. A drive that hangs would block the window, and a blocked
 * thread cannot be stopped, but a process can be killed.
 */

import {
  type Answer,
  answerKelth2,
  type Find,
  isWhole,
  type Judgement,
  type NotWhole,
  type Question,
  type Whole,
} from '../lib/kelth2Detect';
import { PICK_DEADLINE_MS } from '../lib/launcherState';
import { notKelth2Detail } from '../lib/launcherView';
import type { ChildTask, DesktopRuntime, ShellWindow } from '../runtime/runtime';

export type ProbeAnswer = Answer | { readonly late: true } | { readonly stopped: true };

export interface ProbeOptions {
  /** In milliseconds; 0 for no deadline. */
  readonly deadline?: number;
  readonly onFound?: (find: Find) => void;
  readonly signal?: AbortSignal;
}

export interface RefusedFolder extends Required<NotWhole> {
  readonly late: boolean;
}

/** The result of checking a folder, as used by launcher and menu. */
export type FolderAnswer = Whole | RefusedFolder;

export function folderAnswer(answer: ProbeAnswer): FolderAnswer {
  if (isWhole(answer)) return { dir: answer.dir };
  const judgement: Partial<NotWhole> = 'missing' in answer ? (answer as Judgement & NotWhole) : {};
  const late = 'late' in answer;
  return {
    missing: judgement.missing ?? null,
    // A folder that timed out counts as unreadable, too.
    unreadable: judgement.unreadable === true || late || 'failed' in answer,
    late,
    cut: judgement.cut === true,
  };
}

export class Probes {
  private readonly runtime: DesktopRuntime;
  private readonly module: string;
  private readonly open = new Set<() => void>();

  constructor(runtime: DesktopRuntime, module: string) {
    this.runtime = runtime;
    this.module = module;
  }

  /** Always resolves, even if the process fails. */
  ask(question: Question, { deadline = 0, onFound, signal }: ProbeOptions = {}): Promise<ProbeAnswer> {
    if (signal?.aborted) return Promise.resolve({ stopped: true });
    return new Promise((resolve) => {
      let settled = false;
      let child: ChildTask | null = null;
      const stop = () => settle({ stopped: true });
      const timer = deadline > 0 ? setTimeout(() => settle({ late: true }), deadline) : undefined;

      const settle = (answer: ProbeAnswer) => {
        if (settled) return;
        settled = true;
        clearTimeout(timer);
        signal?.removeEventListener('abort', stop);
        this.open.delete(stop);
        try {
          child?.kill();
        } catch {
          // The process has already ended.
        }
        resolve(answer);
      };
      const tell = (find: Find) => {
        try {
          onFound?.(find);
        } catch {
          // An error in the listener must not fail the question.
        }
      };
      /**
       * Fallback if the process could not start or crashed: answers in this process, which may block on a
       * slow disk.
       */
      const answerHere = () => {
        if (settled) return;
        try {
          settle(answerKelth2(question, tell));
        } catch {
          settle({ failed: true });
        }
      };

      signal?.addEventListener('abort', stop);
      this.open.add(stop);
      try {
        child = this.runtime.startChild(this.module, {
          message: (message) => {
            const { found, answer } = message as { found?: Find; answer?: Answer };
            if (settled) return;
            if (found) tell(found);
            else if (answer) settle(answer);
          },
          exit: answerHere,
        });
        child.post(question);
      } catch {
        answerHere();
      }
    });
  }

  /** Called just before quitting. Settles every question first, so that none falls back to this process. */
  stopAll(): void {
    for (const stop of [...this.open]) stop();
  }
}

/** `before` is the previously used folder, which the dialog offers. */
export function askFolder(
  runtime: DesktopRuntime,
  window: ShellWindow | null,
  before: string | null,
): Promise<string | null> {
  const message =
    "Corvelline's game data is freeware but can't be bundled. Choose your KELTH2 folder (or the install folder that contains it).";
  return runtime.pickFolder(window, 'Choose your KELTH2 folder', message, before);
}

/** Explains why a folder was rejected. */
export function refuseFolder(
  runtime: DesktopRuntime,
  window: ShellWindow | null,
  refused: RefusedFolder,
): Promise<number> {
  const { platform } = runtime.facts;
  return runtime.messageBox(window, {
    type: 'warning',
    message: 'That folder is not a whole KELTH2',
    detail: notKelth2Detail(refused.missing, { ...refused, platform }),
    buttons: ['OK'],
    defaultId: 0,
    cancelId: 0,
  });
}

/** The menu's command to choose another folder while the game runs. */
export async function locateKelth2(
  runtime: DesktopRuntime,
  probes: Probes,
  window: ShellWindow | null,
  before: string | null,
): Promise<string | null> {
  const dir = await askFolder(runtime, window, before);
  if (dir === null) return null;
  const answer = folderAnswer(await probes.ask({ op: 'pick', dir }, { deadline: PICK_DEADLINE_MS }));
  if ('dir' in answer) return answer.dir;
  await refuseFolder(runtime, window, answer);
  return null;
}
