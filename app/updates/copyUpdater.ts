/**
 * Updates the whole application. A process of its own downloads a complete copy into a new folder, and the
 * next start hands over to it (`main/starter`). No file that is in use ever changes.
 */

import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { DOWNLOAD_STALL_MS, PLAY_SWITCH } from '../lib/launcherState';
import type { ChildEvents, ChildTask, Facts, Updater, UpdaterCheck, UpdaterEvents } from '../runtime/runtime';
import { type Copy, copyFolder, hasGivenUp, MAX_TRIES, newerCopies, readCopies, writeCopies } from './copies';
import type { FetchReport, FetchRequest } from './fetchCopy';
import { NoRoomError } from './gameStaging';

const PAUSE_MS = 1000;

export interface CopyUpdaterOptions {
  readonly facts: Facts;
  readonly service: string;
  readonly key: string | null;
  /** The folder of all copies. */
  readonly root: string;
  /** The game channel's folder, whose files can be reused. */
  readonly gameFolder: string;
  readonly startChild: (module: string, events: ChildEvents) => ChildTask;
  readonly quit: () => void;
}

export class CopyUpdater implements Updater {
  readonly passedOver: string | null;
  private readonly options: CopyUpdaterOptions;
  /** The folder of the running copy. */
  private readonly own: string;
  private events: UpdaterEvents | null = null;
  private checking: Promise<UpdaterCheck | null> | null = null;
  /** The arguments for the next start; null if the application just ends. */
  private restartsWith: readonly string[] | null = null;

  constructor(options: CopyUpdaterOptions) {
    this.options = options;
    this.own = path.dirname(options.facts.appFolder);
    const newer = newerCopies(readCopies(options.root), options.facts.appVersion);
    this.passedOver = newer.find(({ tries }) => tries >= MAX_TRIES)?.version ?? null;
  }

  listen(events: UpdaterEvents): void {
    this.events = events;
  }

  /** A further check while one runs returns the same download. */
  check(): Promise<UpdaterCheck | null> {
    this.checking ??= this.startCheck();
    return this.checking;
  }

  private startCheck(): Promise<UpdaterCheck | null> {
    const { facts, startChild } = this.options;
    let settle = { done() {}, failed(_: Error) {} };
    const download = new Promise<void>((resolve, reject) => {
      settle = { done: resolve, failed: reject };
    });
    // Not every caller waits for it.
    download.catch(() => {});
    return new Promise((resolve, reject) => {
      let hasEnded = false;
      const end = (error?: Error) => {
        // The process reports its own end as well, when another check may run already.
        if (hasEnded) return;
        hasEnded = true;
        this.checking = null;
        task.kill();
        if (error) {
          reject(error);
          settle.failed(error);
        } else settle.done();
      };
      const cancel = () => end(new Error('the download was cancelled'));
      const handle = (report: FetchReport) => {
        switch (report.type) {
          case 'available':
            this.events?.available(report.version);
            resolve({ version: report.version, download, cancel });
            return;
          case 'progress':
            this.events?.progress(report);
            return;
          case 'downloaded':
            this.events?.downloaded(report.version);
            end();
            return;
          case 'none':
            this.events?.none();
            resolve({ version: null, download: null, cancel });
            end();
            return;
          case 'refused':
            resolve(null);
            end();
            return;
          case 'failed':
            console.warn(`[updates] the new version did not arrive: ${report.why}`);
            end(report.needed === null ? new Error(report.why) : new NoRoomError(report.needed));
        }
      };
      const task = startChild(path.join(facts.appFolder, 'updaterProcess.mjs'), {
        message: (report) => handle(report as FetchReport),
        exit: () => end(new Error('the updater has ended')),
      });
      task.post(this.request());
    });
  }

  private request(): FetchRequest {
    const { facts, service, key, root, gameFolder } = this.options;
    return {
      service,
      key,
      facts: { platform: facts.platform, packaged: facts.packaged, portable: false },
      version: facts.appVersion,
      root,
      running: this.own,
      sources: [facts.appFolder, process.execPath, gameFolder],
      stallMs: DOWNLOAD_STALL_MS,
      pauseMs: PAUSE_MS,
    };
  }

  quitAndInstall(plays: boolean): void {
    const { root, facts } = this.options;
    const [newest] = newerCopies(readCopies(root), facts.appVersion);
    // Somebody may have deleted it since it was downloaded.
    if (!newest || !existsSync(path.join(copyFolder(root, newest), 'app', 'main.mjs'))) {
      this.events?.failed();
      return;
    }
    this.events?.takingOver();
    const others = facts.arguments.filter((argument) => argument !== PLAY_SWITCH);
    this.restartsWith = plays ? [...others, PLAY_SWITCH] : facts.arguments;
    this.options.quit();
  }

  /** The last act of the process, when its instance lock is free: its starter finds the new copy. */
  restart(): void {
    if (!this.restartsWith) return;
    const main = path.join(this.options.facts.appFolder, 'main.mjs');
    const options = { detached: true, windowsHide: true, stdio: 'ignore' } as const;
    spawn(process.execPath, [main, ...this.restartsWith], options).unref();
  }

  /**
   * A window is open. Only now is it certain that newer copies which did not start are to blame, and not the computer.
   */
  cameUp(): void {
    const { root, facts } = this.options;
    const state = readCopies(root);
    const failed = newerCopies(state, facts.appVersion).filter(hasGivenUp);
    const isOwn = (copy: Copy) => copyFolder(root, copy) === this.own;
    if (failed.length === 0 && !state.copies.some((copy) => isOwn(copy) && !copy.proved)) return;
    try {
      writeCopies(root, {
        copies: state.copies
          .filter((copy) => !failed.includes(copy))
          .map((copy) => (isOwn(copy) ? { ...copy, tries: 0, proved: true } : copy)),
        failed: [...state.failed, ...failed.map(({ id }) => id)],
      });
    } catch (error) {
      console.warn(`[updates] the state of the copies could not be saved: ${error}`);
    }
  }
}
