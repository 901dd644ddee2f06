/** Implements the desktop runtime with Node.js and an installed Chromium, Chrome or Edge. */

import { mkdtempSync, readFileSync } from 'node:fs';
import type { Server } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { notOpenedBox, otherComputerAsk, playsHere } from '../../lib/shellDialogs';
import { runCommand } from '../runCommand';
import type {
  ChildEvents,
  ChildTask,
  DesktopRuntime,
  Facts,
  Menu,
  MenuItem,
  MessageBox,
  PlaceName,
  ShellWindow,
  StartOptions,
  Updater,
  WindowOptions,
} from '../runtime';
import { AppWindow } from './appWindow';
import { Children } from './children';
import { askFolder, COMPUTER } from './folders';
import { holdInstance } from './instanceLock';
import { MENU_KEY } from './keys';
import type { Overlay } from './overlay';
import { applicationData, folderNamed, openWithSystem } from './places';
import { computerWith, gameProfile, unlockProfile } from './profile';
import { BLANK_PAGE, LoopbackServer } from './server';

export interface BrowserRuntimeOptions {
  readonly facts: Facts;
  readonly program: string;
  /** Without a screen, for screenshots and tests. */
  readonly headless: boolean;
  /** Called last, when only this process is left. */
  readonly ended: () => void;
}

export const PICKER_WORDS = {
  up: 'Up',
  choose: 'Choose this folder',
  cancel: 'Cancel',
  none: 'No folders in here.',
  folder: 'Folder',
  folders: 'Folders',
  places: 'Places',
};

/** A browser that has not answered by then never will, even from a slow disk. */
const BROWSER_START_MS = 25_000;
/** The machines that run tests are often busy, and no player waits. */
const HEADLESS_START_MS = 90_000;
/** Maximum time to wait for the windows to close. */
const END_MS = 10_000;

export class BrowserRuntime implements DesktopRuntime {
  readonly facts: Facts;
  readonly applicationData = applicationData();
  updater: Updater | null = null;
  private readonly options: BrowserRuntimeOptions;
  private readonly open: AppWindow[] = [];
  /** Windows whose browser or profile may still exist. */
  private readonly leaving = new Set<Promise<void>>();
  private readonly children = new Children();
  private readonly quitListeners: (() => void)[] = [];
  private menus: readonly Menu[] = [];
  private started: StartOptions | null = null;
  private lock: Server | null = null;
  private server: LoopbackServer | null = null;
  private port = 0;
  /** Ends once all windows have closed. */
  private quitting = false;
  private ending = false;

  constructor(options: BrowserRuntimeOptions) {
    this.options = options;
    this.facts = options.facts;
  }

  get windows(): readonly AppWindow[] {
    return this.open;
  }

  place(name: PlaceName): string {
    return folderNamed(name);
  }

  async start(options: StartOptions): Promise<boolean> {
    // First of all, because a start that fails shows the reason in a window.
    this.started = options;
    this.server = new LoopbackServer(options.serve);
    this.port = await this.server.listen();
    this.lock = await holdInstance(options.storageRoot, this.facts.appVersion, (version) => {
      // If all windows are closing, the player has quit and wants a new instance.
      const stays = !this.ending && (this.open.length === 0 || this.open.some((window) => !window.isEnding));
      return stays && options.secondStart(version);
    });
    return this.lock !== null;
  }

  release(): void {
    this.lock?.close();
    this.lock = null;
  }

  async openWindow(options: WindowOptions): Promise<AppWindow> {
    const { started, server } = this;
    if (!started || !server) throw new Error('[shell] A window before the start.');
    // The application is ending, and callers no longer need a result.
    if (this.ending) return new Promise(() => {});
    // The launcher's page stores nothing, so its profile is temporary. The game's database is kept with the
    // player's other files.
    const throwAway = options.kind === 'launcher';
    const profile = throwAway
      ? mkdtempSync(path.join(os.tmpdir(), 'corvel-launcher-'))
      : gameProfile(started.storageRoot, this.options.program);
    const computer = computerWith(profile);
    if (computer !== null) {
      if (!playsHere(await this.messageBox(null, otherComputerAsk(computer)))) {
        this.quit();
        return new Promise(() => {});
      }
    }
    unlockProfile(profile, true);
    const window = new AppWindow(options, {
      program: this.options.program,
      profile,
      throwAway,
      headless: this.options.headless,
      patience: this.options.headless ? HEADLESS_START_MS : BROWSER_START_MS,
      switches: started.engineSwitches().map((name) => `--${name}`),
      server,
      port: this.port,
      overlay: {
        script: readFileSync(path.join(this.facts.appFolder, 'page', 'overlay.js'), 'utf8'),
        listFolder: (folder) =>
          askFolder(this.children, path.join(this.facts.appFolder, 'folderReader.mjs'), folder),
      },
      openAddress: (address) => this.openAddress(address),
      runCommand: (from, command) => runCommand(this, from, command),
      shellKey: (from, keys) => this.shellKey(from, keys),
      stays: () => {
        this.quitting = false;
      },
      closed: (closed) => {
        this.open.splice(this.open.indexOf(closed), 1);
        // A window that never opened reports its error to the caller instead.
        if (this.open.length > 0 || !closed.hasOpened) return;
        if (this.quitting) void this.end();
        else started.allClosed();
      },
    });
    this.open.unshift(window);
    this.leaving.add(window.gone);
    void window.gone.then(() => this.leaving.delete(window.gone));
    await window.open();
    return window;
  }

  setMenu(menus: readonly Menu[]): void {
    this.menus = menus;
  }

  private async shellKey(window: AppWindow, keys: string): Promise<void> {
    // The launcher has no menu.
    if (window.kind !== 'game') return;
    if (keys === 'Alt+Enter') {
      await window.toggleFullScreen();
      return;
    }
    if (keys === MENU_KEY) {
      // An update that arrives while the menu is open adds entries to the next one.
      const { menus } = this;
      const choice = await window.overlay.menuBar(menus);
      const item = choice && menus[choice[0]]?.items[choice[1]];
      if (item) await this.choose(item, window);
      return;
    }
    const item = this.menus.flatMap((menu) => menu.items).find((one) => 'keys' in one && one.keys === keys);
    if (item) await this.choose(item, window);
  }

  private async choose(item: MenuItem, window: AppWindow): Promise<void> {
    if ('click' in item) await item.click(window);
    else if ('role' in item) {
      if (item.role === 'quit') this.quit();
      else if (item.role === 'fullScreen') await window.toggleFullScreen();
      else await window.openDeveloperTools();
    }
  }

  /** Shows a question over a window, or in a new one if none is open. */
  private async over<T>(parent: ShellWindow | null, ask: (overlay: Overlay) => Promise<T>): Promise<T> {
    const standing = this.open.filter((one) => !one.isClosed);
    const window = standing.find((one) => one === parent) ?? standing[0];
    if (window) return ask(window.overlay);
    const own = await this.openWindow({
      kind: 'launcher',
      title: 'CVO Zuvuvu',
      width: 720,
      height: 420,
      background: '#0a0c11',
      bridge: '',
      navigationRule: () => 'stop',
      events: {},
    });
    await own.load(`corvel://launcher${BLANK_PAGE}`);
    const answer = await ask(own.overlay);
    own.destroy();
    return answer;
  }

  messageBox(parent: ShellWindow | null, box: MessageBox): Promise<number> {
    return this.over(parent, (overlay) => overlay.messageBox(box));
  }

  pickFolder(
    parent: ShellWindow | null,
    title: string,
    message: string,
    known: string | null = null,
  ): Promise<string | null> {
    const home = os.homedir();
    const places = [
      { name: 'Home', path: home },
      ...(['downloads', 'desktop', 'documents'] as const).map((name) => {
        const folder = this.place(name);
        return { name: path.basename(folder), path: folder };
      }),
      { name: 'Computer', path: COMPUTER },
      ...(known === null ? [] : [{ name: path.basename(known), path: known }]),
    ];
    return this.over(parent, (overlay) =>
      overlay.pickFolder({ title, message, home, places, words: PICKER_WORDS }),
    );
  }

  openFolder(folder: string): void {
    openWithSystem(folder, () => void this.messageBox(null, notOpenedBox(folder)));
  }

  openAddress(address: string): void {
    if (!/^https?:\/\//i.test(address)) return;
    openWithSystem(address, () => void this.messageBox(null, notOpenedBox(address)));
  }

  startChild(module: string, events: ChildEvents): ChildTask {
    return this.children.start(module, events);
  }

  onQuit(listener: () => void): void {
    this.quitListeners.push(listener);
  }

  quit(): void {
    this.quitting = true;
    if (this.open.length === 0) void this.end();
    for (const window of this.open) window.close();
  }

  /**
   * The only way to quit. The order matters: pending questions are settled, then the disk processes end, then
   * the windows with their files. Only then is the lock released, so that another instance can start.
   */
  async end(): Promise<void> {
    if (this.ending) return;
    this.ending = true;
    for (const listener of this.quitListeners) listener();
    this.children.end();
    for (const window of this.open) window.destroy();
    const late = new Promise((resolve) => setTimeout(resolve, END_MS).unref());
    await Promise.race([Promise.all(this.leaving), late]);
    this.server?.close();
    this.release();
    this.options.ended();
  }
}
