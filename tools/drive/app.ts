/** Starts the real application headless and gives access to its windows: for screenshots, live tests and benchmarks. */

import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Shell } from '../../app/main/shell';
import { startShell } from '../../app/main/start';
import type { AppWindow } from '../../app/runtime/browser/appWindow';
import { BrowserRuntime } from '../../app/runtime/browser/browserRuntime';
import type { Session } from '../../app/runtime/browser/devtools';
import { findBrowser, NO_BROWSER } from '../../app/runtime/browser/findBrowser.mjs';
import type { WindowKind, WindowOptions } from '../../app/runtime/runtime';
import type { PageReport } from '../../src/core/shell';
import { removeFolder } from './removeFolder';

/** Timeout in seconds for a window to open, on a busy machine. */
const WINDOW_TIMEOUT_S = 90;

export interface AppStart {
  /** A complete data folder. Without one the launcher asks for it. */
  readonly dataFolder?: string | undefined;
  /** Skips the launcher. */
  readonly play?: boolean;
  /** Query string of the game page. */
  readonly query?: string;
  /** Kept if given. Otherwise a temporary folder, which `close` deletes. */
  readonly storageRoot?: string;
  readonly config?: Readonly<Record<string, unknown>>;
  readonly env?: Readonly<Record<string, string>>;
  /** Folder of a released copy. Default: the latest build. */
  readonly copy?: string;
}

export class App {
  readonly storageRoot: string;
  /** Uncaught errors, `console.error` output and missing texts of all pages. */
  readonly errors: string[] = [];
  shell: Shell | null = null;
  private readonly runtime: WatchedRuntime;
  private readonly isThrownAway: boolean;
  private readonly ended: Promise<void>;

  private constructor(start: AppStart) {
    this.isThrownAway = start.storageRoot === undefined;
    this.storageRoot = start.storageRoot ?? mkdtempSync(path.join(os.tmpdir(), 'corvel-app-'));
    const program = findBrowser();
    if (program === null) throw new Error(NO_BROWSER);
    const appFolder = path.resolve(start.copy ?? path.join('build', 'shell'));
    const { version } = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8')) as {
      version: string;
    };
    let ended = () => {};
    this.ended = new Promise((resolve) => {
      ended = resolve;
    });
    this.runtime = new WatchedRuntime(
      {
        ended,
        program,
        headless: true,
        facts: {
          platform: process.platform,
          appFolder,
          appVersion: version,
          packaged: start.copy !== undefined,
          locale: 'en',
          arguments: start.play ? ['--play'] : [],
          engine: { name: 'node', version: process.versions.node },
        },
      },
      this.errors,
    );
  }

  static async start(start: AppStart = {}): Promise<App> {
    const app = new App(start);
    const config = {
      ...(start.dataFolder === undefined ? {} : { kelth2Path: path.resolve(start.dataFolder) }),
      ...(start.play && start.dataFolder === undefined ? { kelth2InGame: true } : {}),
      ...start.config,
    };
    if (Object.keys(config).length > 0) {
      mkdirSync(app.storageRoot, { recursive: true });
      writeFileSync(path.join(app.storageRoot, 'config.json'), JSON.stringify(config, null, 2));
    }
    const env = { ...start.env, CORVEL_USER_DATA: app.storageRoot };
    app.shell = await startShell(app.runtime, { env, ...(start.query ? { query: start.query } : {}) });
    return app;
  }

  /** Waits for a window of this kind. */
  async window(kind: WindowKind): Promise<AppWindow> {
    return until(
      `the ${kind} window`,
      () => this.runtime.ready.find((one) => one.kind === kind && !one.isClosed),
      WINDOW_TIMEOUT_S,
    );
  }

  /** Waits until the game page reports that it is loaded. */
  async loaded(window: AppWindow, seconds = 60): Promise<PageReport> {
    const report = async () => {
      if (this.errors.length > 0) throw new Error(`The page had an error: ${this.errors[0]}`);
      const current = await value<PageReport | null>(window.page, 'globalThis.corvelReport ?? null').catch(
        () => null,
      );
      return current?.loadedAt == null ? undefined : current;
    };
    return until('the page to report that it is loaded', report, seconds);
  }

  async close(): Promise<void> {
    await this.runtime.end();
    await this.ended;
    if (this.isThrownAway) removeFolder(this.storageRoot);
  }
}

/** Start of the warning by `text/textManager`. */
const MISSING_TEXT = '[text] no text has the key';

/** Collects the pages' errors from their first script on. */
class WatchedRuntime extends BrowserRuntime {
  readonly ready: AppWindow[] = [];
  private readonly errors: string[];

  constructor(options: ConstructorParameters<typeof BrowserRuntime>[0], errors: string[]) {
    super(options);
    this.errors = errors;
  }

  override async openWindow(options: WindowOptions): Promise<AppWindow> {
    const window = await super.openWindow(options);
    window.page.on('Runtime.exceptionThrown', ({ exceptionDetails: fault }) => {
      this.errors.push(fault.exception?.description ?? fault.text);
    });
    window.page.on('Runtime.consoleAPICalled', ({ type, args }) => {
      const text = args.map((arg) => String(arg.value ?? arg.description ?? '')).join(' ');
      // The page only warns of a missing text, because the game goes on.
      if (type === 'error' || text.startsWith(MISSING_TEXT)) this.errors.push(text);
      else console.error(`page: ${text}`);
    });
    this.ready.push(window);
    return window;
  }
}

export function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

export async function until<T>(
  what: string,
  look: () => T | undefined | Promise<T | undefined>,
  seconds = 20,
): Promise<T> {
  const end = performance.now() + seconds * 1000;
  while (performance.now() < end) {
    const found = await look();
    if (found !== undefined) return found;
    await pause(20);
  }
  throw new Error(`Waited ${seconds} s for ${what}.`);
}

/** Evaluates an expression in the page. Awaits promises, and throws if it throws. */
export async function value<T>(page: Session, expression: string): Promise<T> {
  const options = { awaitPromise: true, returnByValue: true, userGesture: true };
  const { result, exceptionDetails } = await page.send('Runtime.evaluate', { expression, ...options });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value as T;
}

const KEY_CODES: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  Space: 32,
  ArrowRight: 39,
  F10: 121,
};

/** Presses a key by its code: `Escape`, or `KeyW:800` to hold it for 800 ms. */
export async function press(page: Session, wish: string): Promise<void> {
  const [code = '', held = '60'] = wish.split(':');
  await keyEvent(page, 'keyDown', code);
  await pause(Number(held));
  await keyEvent(page, 'keyUp', code);
}

/** Loads the quick save. The game asks first if it is older than five seconds, as on a busy machine. */
export async function quickLoad(page: Session): Promise<void> {
  await press(page, 'F11');
  await pause(1000);
  const button = `[...document.querySelectorAll('.layer:not([inert]) button')].find((one) => one.textContent === 'Load Game')`;
  await value(page, `void ${button}?.click()`);
}

/** Holds a key for `repeats` auto-repeat events. `meanwhile` runs before the first of them. */
export async function holdKey(
  page: Session,
  code: string,
  repeats: number,
  meanwhile: () => Promise<unknown> = async () => {},
): Promise<void> {
  await keyEvent(page, 'keyDown', code);
  await pause(100);
  await meanwhile();
  for (let repeat = 0; repeat < repeats; repeat++) {
    await keyEvent(page, 'keyDown', code, true);
    await pause(30);
  }
  await keyEvent(page, 'keyUp', code);
}

async function keyEvent(
  page: Session,
  type: 'keyDown' | 'keyUp',
  code: string,
  autoRepeat = false,
): Promise<void> {
  const letter = /^(?:Key|Digit)(.)$/.exec(code)?.[1];
  const key = letter?.toLowerCase() ?? (code === 'Space' ? ' ' : code);
  const windowsVirtualKeyCode = letter?.charCodeAt(0) ?? KEY_CODES[code] ?? 0;
  const text = code === 'Enter' ? '\r' : key.length === 1 ? key : undefined;
  const named = { key, code, windowsVirtualKeyCode, autoRepeat };
  await page.send('Input.dispatchKeyEvent', {
    type,
    ...named,
    ...(text && type === 'keyDown' ? { text } : {}),
  });
}
