/** A runtime for tests that need no page: windows are records, and the test acts as the player. */

import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Find, Question } from '../lib/kelth2Answers';
import { answerKelth2 } from '../lib/kelth2Detect';
import type {
  ChildEvents,
  ChildTask,
  DesktopRuntime,
  Menu,
  MessageBox,
  ShellWindow,
  StartOptions,
  Updater,
  WindowOptions,
} from './runtime';

export class FakeWindow implements ShellWindow {
  readonly kind;
  readonly sent: unknown[] = [];
  readonly loaded: string[] = [];
  isClosed = false;
  focused = 0;

  constructor(
    readonly options: WindowOptions,
    private readonly runtime: FakeRuntime,
  ) {
    this.kind = options.kind;
  }

  /**
   * Records the address, then raises documentStarts and loaded in that order before the promise
   * settles. It raises neither firstPaint nor navigated, so code that waits for those needs the
   * test to call them through options.
   */
  async load(address: string): Promise<void> {
    this.loaded.push(address);
    this.options.events.documentStarts?.();
    this.options.events.loaded?.();
  }
  async reload(): Promise<boolean> {
    await this.load('again');
    return true;
  }
  focus(): void {
    this.focused++;
  }
  async toggleFullScreen(): Promise<void> {}
  /**
   * Raises closing before closed, the order a player's close has. The page gets no chance to
   * object: unloadHeld is not asked.
   */
  close(): void {
    this.options.events.closing?.();
    this.destroy();
  }
  destroy(): void {
    // A second call stops here, so closed is raised once. It also keeps indexOf from returning -1,
    // with which splice would remove the last window of the list.
    if (this.isClosed) return;
    this.isClosed = true;
    this.runtime.windows.splice(this.runtime.windows.indexOf(this), 1);
    this.options.events.closed?.();
    // Counted after closed has run. If that listener calls openWindow, the new window is in the
    // list before this line, so allClosed is not called.
    if (this.runtime.windows.length === 0) this.runtime.started?.allClosed();
  }
  send(message: unknown): void {
    this.sent.push(message);
  }
  async run(): Promise<unknown> {
    return 'empty';
  }
}

export class FakeRuntime implements DesktopRuntime {
  readonly windows: FakeWindow[] = [];
  readonly boxes: MessageBox[] = [];
  readonly opened: string[] = [];
  readonly facts;
  readonly applicationData = os.tmpdir();
  updater: Updater | null = null;
  menus: readonly Menu[] = [];
  started: StartOptions | null = null;
  hasQuit = false;
  /** The player's answers: a button's index, and a folder or null. */
  answer = 0;
  picked: string | null = null;
  /** Folders on drives that do not respond. */
  readonly hanging = new Set<string>();
  /** What a search of the machine finds. */
  readonly finds: Find[] = [];
  noWindow: Error | null = null;

  constructor(args: readonly string[] = []) {
    const appFolder = mkdtempSync(path.join(os.tmpdir(), 'corvel-fake-'));
    for (const file of ['page/game.js', 'page/launcher.js', 'dist/play/index.html', 'game-seed.json']) {
      // The second path finds `page` already there, which `recursive` allows; for game-seed.json
      // the parent is appFolder itself.
      mkdirSync(path.dirname(path.join(appFolder, file)), { recursive: true });
      writeFileSync(path.join(appFolder, file), '');
    }
    this.facts = {
      platform: 'linux',
      appFolder,
      appVersion: '0.3.0',
      packaged: true,
      locale: 'en',
      arguments: args,
      engine: { name: 'fake', version: '1' },
    };
  }

  place(): string | null {
    return null;
  }
  async start(options: StartOptions): Promise<boolean> {
    this.started = options;
    return true;
  }
  release(): void {}
  async openWindow(options: WindowOptions): Promise<FakeWindow> {
    // Thrown inside an async method, so the caller gets a rejected promise, and no window is
    // recorded.
    if (this.noWindow) throw this.noWindow;
    const window = new FakeWindow(options, this);
    // New windows go to the front because the interface lists the focused one first.
    // FakeWindow.focus only counts calls and does not reorder this list.
    this.windows.unshift(window);
    return window;
  }
  setMenu(menus: readonly Menu[]): void {
    this.menus = menus;
  }
  async messageBox(_parent: ShellWindow | null, box: MessageBox): Promise<number> {
    this.boxes.push(box);
    // The answer is not used up: boxes shown in a row get the same index until the test changes
    // it.
    return this.answer;
  }
  async pickFolder(): Promise<string | null> {
    return this.picked;
  }
  openFolder(folder: string): void {
    this.opened.push(folder);
  }
  openAddress(address: string): void {
    this.opened.push(address);
  }
  startChild(_module: string, events: ChildEvents): ChildTask {
    return {
      post: (message) => {
        const question = message as Question;
        // No message is sent for such a folder, not even an error, so the caller has to end the
        // wait itself.
        if ('dir' in question && this.hanging.has(question.dir)) return;
        // A real search would find files of the machine that runs the test.
        const answer = question.op === 'detect' ? { done: true } : answerKelth2(question, () => {});
        // With two finds, a detect question yields three messages: two with `found`, then the
        // answer `{ done: true }`. Other questions yield the answer alone.
        const found = question.op === 'detect' ? this.finds.map((find) => ({ found: find })) : [];
        // Deferred so that post returns before the first message arrives, as with a real child
        // process.
        queueMicrotask(() => {
          for (const message of [...found, { answer }]) events.message(message);
        });
      },
      kill() {},
    };
  }
  onQuit(): void {}
  /**
   * Only sets the flag: windows stay open, and listeners given to onQuit are not kept or called.
   */
  quit(): void {
    this.hasQuit = true;
  }
}
