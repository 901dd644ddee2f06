/** A window of the shell: a browser process in app mode, controlled over its pipe. */

import { rm } from 'node:fs/promises';
import type { ShellWindow, WindowOptions } from '../runtime';
import { BrowserError, OLDEST_BROWSER, START_PROBLEMS } from '../startError';
import { BrowserProcess } from './browserProcess';
import type { Session } from './devtools';
import { Navigation } from './navigation';
import { Overlay, type OverlayStart } from './overlay';
import { BINDING, CLOSE, HEAR, UNLOAD_PREFIX } from './pagePort';
import { Placement, placeSwitches } from './placement';
import { unlockProfile } from './profile';
import type { TargetInfo } from './protocol';
import { hostOf, type LoopbackServer, SECRET_COOKIE } from './server';

export interface AppWindowStart {
  readonly program: string;
  readonly profile: string;
  /** Deletes the profile when the window closes. */
  readonly throwAway: boolean;
  readonly headless: boolean;
  /** Time for the browser to start, in milliseconds. */
  readonly patience: number;
  readonly switches: readonly string[];
  readonly server: LoopbackServer;
  readonly port: number;
  readonly overlay: Omit<OverlayStart, 'shellKey' | 'moved'>;
  readonly openAddress: (address: string) => void;
  /** A key of the shell, such as Ctrl+R, was pressed in the window. */
  readonly shellKey: (window: AppWindow, keys: string) => Promise<void>;
  readonly runCommand: (window: AppWindow, command: () => unknown) => void;
  /** The player was asked, and keeps the window open. */
  readonly stays: () => void;
  readonly closed: (window: AppWindow) => void;
}

/**
 * Permissions that the game uses: writing to the clipboard, persistent storage, the list of installed fonts, MIDI devices,
 * tilting a tablet to aim, and keeping the screen on. All others are denied, also ones that browsers grant by default.
 */
const GAME_PERMISSIONS = [
  'clipboardSanitizedWrite',
  'durableStorage',
  'localFonts',
  'midi',
  // Newer browsers ask for it even if no such messages are sent.
  'midiSysex',
  'sensors',
  'wakeLockScreen',
];

/** A browser that has not ended after this time is killed. */
const CLOSE_MS = 3000;
/** Time for a page to save its last data. */
const PAGE_SAVE_MS = 1000;
/** A page that neither unloads nor objects within this time is considered frozen. */
const FROZEN_PAGE_MS = 8000;

export function toBrowser(address: string): string {
  return address.replace(/^corvel:\/\/([a-z]+)/, 'http://$1.localhost');
}

function toShell(address: string): string {
  return address.replace(/^http:\/\/(game|launcher)\.localhost(?=\/|$)/, 'corvel://$1');
}

export class AppWindow implements ShellWindow {
  readonly kind: WindowOptions['kind'];
  readonly options: WindowOptions;
  isClosed = false;
  /** Its browser has been told to end. */
  isEnding = false;
  hasOpened = false;
  page!: Session;
  overlay!: Overlay;
  private readonly start: AppWindowStart;
  private readonly browser: BrowserProcess;
  private readonly leaveServer: () => void;
  private readonly secret: string;
  private readonly navigation = new Navigation();
  /** Resolves when the browser has ended and its files are released. */
  readonly gone: Promise<void>;
  private targetId = '';
  private placement: Placement | null = null;
  private silence: NodeJS.Timeout | undefined;

  constructor(options: WindowOptions, start: AppWindowStart) {
    this.kind = options.kind;
    this.options = options;
    this.start = start;
    const { secret, leave } = start.server.admit(options.kind, options.events.ask);
    this.secret = secret;
    this.leaveServer = leave;
    const host = hostOf(options.kind);
    const dark = `data:text/html,<title>${encodeURIComponent(options.title)}</title><body bgcolor=${encodeURIComponent(options.background)}>`;
    this.browser = new BrowserProcess({
      program: start.program,
      profile: start.profile,
      headless: start.headless,
      patience: start.patience,
      switches: [
        ...start.switches,
        `--host-resolver-rules=MAP ${host} 127.0.0.1:${start.port}`,
        ...placeSwitches(options, start.program),
        `--app=${dark}`,
      ],
    });
    this.gone = this.browser.ended.then(() => this.ended());
  }

  /** The session of the browser itself. */
  get root(): Session {
    return this.browser.devtools.session();
  }

  /**
   * Prepares everything that must be in place before the first document loads. If that fails, the browser ends, so that
   * the next start finds its profile free.
   */
  async open(): Promise<void> {
    try {
      const { product } = await this.whileItStarts(this.root.send('Browser.getVersion', {}));
      const [, version = ''] = /\/(\d+)/.exec(product) ?? [];
      if (Number(version) < OLDEST_BROWSER) throw new BrowserError(START_PROBLEMS.browserTooOld(version));
      await this.prepare();
    } catch (error) {
      this.isEnding = true;
      this.browser.kill();
      await this.gone;
      throw error;
    }
  }

  /** The pipe breaks before the process ends, but its end gives the better error. */
  private whileItStarts<T>(work: Promise<T>): Promise<T> {
    const { failed } = this.browser;
    return Promise.race([work.catch(() => failed), failed]);
  }

  private async prepare(): Promise<void> {
    const { root } = this;
    const first = new Promise<void>((resolve) => {
      root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
        const session = this.browser.devtools.session(sessionId);
        if (this.targetId === '' && targetInfo.type === 'page') {
          this.targetId = targetInfo.targetId;
          this.page = session;
          resolve();
        } else void this.childTarget(session, targetInfo);
      });
    });
    root.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId === this.page?.id) this.destroy();
    });
    const attach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    await this.whileItStarts(root.send('Target.setAutoAttach', attach).then(() => first));

    const { page, options } = this;
    const origin = `http://${hostOf(this.kind)}`;
    this.listen();
    this.overlay = new Overlay(page, this.targetId, {
      ...this.start.overlay,
      shellKey: (keys) => this.start.runCommand(this, () => this.start.shellKey(this, keys)),
      moved: () => void this.reportPlace(),
    });
    const cookie = { name: SECRET_COOKIE, value: this.secret, url: origin, httpOnly: true } as const;
    const permissions = this.kind === 'game' ? GAME_PERMISSIONS : [];
    await Promise.all([
      page.send('Runtime.runIfWaitingForDebugger', {}),
      page.send('Page.enable', {}),
      page.send('Runtime.enable', {}),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      root.send('Storage.setCookies', { cookies: [{ ...cookie, sameSite: 'Strict' }] }),
      root.send('Browser.grantPermissions', { permissions, origin }),
      page.send('Runtime.addBinding', { name: BINDING }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: options.bridge }),
      this.overlay.install(),
      page.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
    ]);
    const { width, height } = options;
    if (this.start.headless) {
      const metrics = { width, height, deviceScaleFactor: 1, mobile: false };
      await page.send('Emulation.setDeviceMetricsOverride', metrics);
    } else {
      this.placement = new Placement(page, (expression) => this.run(expression));
      await this.placement.put({ width, height }, options.place ?? null);
    }
    this.hasOpened = true;
  }

  private async reportPlace(): Promise<void> {
    const place = await this.placement?.read().catch(() => null);
    if (place) this.options.events.placed?.(place);
  }

  private answerUnloadQuestion(words: string): void {
    const [question, key, value] = JSON.parse(words) as [string, string, string];
    try {
      this.options.events.ask?.(question, key, value);
    } catch (error) {
      console.warn('[shell] the last words of a page could not be kept:', error);
    }
  }

  private listen(): void {
    const { page, navigation } = this;
    const { events } = this.options;
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name !== BINDING) return;
      if (payload === CLOSE) this.close();
      else if (payload.startsWith(UNLOAD_PREFIX))
        this.answerUnloadQuestion(payload.slice(UNLOAD_PREFIX.length));
      else events.message?.(JSON.parse(payload));
    });
    page.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId === this.targetId) navigation.pageAsked(url);
    });
    page.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (frameId === this.targetId) navigation.begun({ url, reload: navigationType === 'reload' });
    });
    page.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const allowed = this.allows(toShell(request.url), frameId === this.targetId);
      if (allowed) page.send('Fetch.continueRequest', { requestId }).catch(() => {});
      else page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
    });
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId !== undefined) return;
      const failed = frame.unreachableUrl === undefined ? null : toShell(frame.unreachableUrl);
      navigation.arrived(frame.url.startsWith('http'), failed);
      events.navigated?.(toShell(frame.url));
      if (failed !== null) events.failed?.('load');
    });
    page.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId !== this.targetId || name !== 'firstPaint' || !navigation.painted()) return;
      events.firstPaint?.();
      // Also for a window that is never moved: the next start then opens it in its place at once.
      void this.reportPlace();
    });
    page.on('Page.loadEventFired', () => {
      if (!navigation.loaded()) return;
      // Clears the history, so that keys and buttons for "back" do nothing.
      page.send('Page.resetNavigationHistory', {}).catch(() => {});
      events.loaded?.();
    });
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') this.start.runCommand(this, () => this.handleObjection());
    });
    page.on('Inspector.targetCrashed', () => events.failed?.('process'));
  }

  /** Whether a document may load. Addresses for the player's own browser are opened there instead. */
  private allows(address: string, mainFrame: boolean): boolean {
    const verdict =
      mainFrame && this.navigation.isHome(address) ? 'go' : this.options.navigationRule(address);
    if (verdict === 'browser' && mainFrame) this.start.openAddress(address);
    if (verdict !== 'go') {
      if (mainFrame) this.navigation.stopped();
      return false;
    }
    if (mainFrame) this.options.events.documentStarts?.();
    return true;
  }

  /**
   * Handles a window opened by the page. It gets no bridge, and is closed unless its first document is
   * allowed.
   */
  private async childTarget(session: Session, info: TargetInfo): Promise<void> {
    if (info.type === 'page') {
      session.on('Fetch.requestPaused', ({ requestId, request }) => {
        const address = toShell(request.url);
        const verdict = this.options.navigationRule(address);
        if (verdict === 'go') {
          session.send('Fetch.continueRequest', { requestId }).catch(() => {});
          return;
        }
        if (verdict === 'browser') this.start.openAddress(address);
        const { targetId } = info;
        this.browser.devtools
          .session()
          .send('Target.closeTarget', { targetId })
          .catch(() => {});
      });
      await session
        .send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] })
        .catch(() => {});
    }
    await session.send('Runtime.runIfWaitingForDebugger', {}).catch(() => {});
  }

  /**
   * The page objects to unloading. The browser's own dialog would block the page, and our dialog with it, so
   * it is answered with "stay" at once. If the player then chooses to leave, unloading starts again.
   */
  private async handleObjection(): Promise<void> {
    const { page, options, navigation } = this;
    clearTimeout(this.silence);
    const leaving = navigation.objected();
    if (leaving.by === 'released') {
      await page.send('Page.handleJavaScriptDialog', { accept: true });
      return;
    }
    if (leaving.by === 'closing') options.events.closing?.();
    await page.send('Page.handleJavaScriptDialog', { accept: false });
    if (!(await options.events.unloadHeld?.()) || this.isClosed) {
      navigation.stays();
      this.start.stays();
      return;
    }
    navigation.release();
    if (leaving.by === 'closing') this.destroy();
    else if (leaving.way.reload) await page.send('Page.reload', {});
    else await page.send('Page.navigate', { url: leaving.way.url });
  }

  async load(address: string): Promise<void> {
    const loaded = this.navigation.load(address, toBrowser(address));
    try {
      const { errorText } = await this.page.send('Page.navigate', { url: toBrowser(address) });
      if (errorText !== undefined) throw new Error(`[shell] ${address} could not be loaded: ${errorText}`);
      await loaded;
    } catch (error) {
      this.navigation.stays();
      // If the player closed the window, the request fails before the browser has ended. Waits for that, so
      // that `isClosed` is true.
      await Promise.race([this.gone, new Promise((resolve) => setTimeout(resolve, CLOSE_MS))]);
      throw error;
    }
  }

  async reload(): Promise<boolean> {
    const replaced = this.navigation.reload();
    try {
      await this.page.send('Page.reload', {});
    } catch (error) {
      this.navigation.stays();
      throw error;
    }
    return replaced;
  }

  focus(): void {
    void this.bringForward().catch(() => {});
  }

  private async bringForward(): Promise<void> {
    const { windowId, bounds } = await this.page.send('Browser.getWindowForTarget', {});
    if (bounds.windowState === 'minimized') {
      await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    }
    await this.page.send('Page.bringToFront', {});
  }

  async toggleFullScreen(): Promise<void> {
    const { windowId, bounds } = await this.page.send('Browser.getWindowForTarget', {});
    const windowState = bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen';
    await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    await this.reportPlace();
  }

  async openDeveloperTools(): Promise<void> {
    await this.browser.devtools.session().send('Target.openDevTools', { targetId: this.targetId });
  }

  close(): void {
    if (!this.hasOpened) {
      this.destroy();
      return;
    }
    this.page.send('Page.close', {}).catch(() => {});
    clearTimeout(this.silence);
    this.silence = setTimeout(() => this.destroy(), FROZEN_PAGE_MS);
  }

  /** Lets the browser end normally, so that stored data reaches the disk. If it hangs, it is killed. */
  destroy(): void {
    this.isEnding = true;
    void this.savePageData().then(() =>
      this.browser.devtools
        .session()
        .send('Browser.close', {})
        .catch(() => {}),
    );
    const timer = setTimeout(() => this.browser.kill(), CLOSE_MS);
    void this.browser.ended.then(() => clearTimeout(timer));
  }

  /** When the browser is told to end, pages receive no event, so they are asked to save before. */
  private async savePageData(): Promise<void> {
    if (!this.hasOpened) return;
    const late = new Promise((resolve) => setTimeout(resolve, PAGE_SAVE_MS));
    await Promise.race([this.run('dispatchEvent(new Event("pagehide"))').catch(() => {}), late]);
  }

  send(message: unknown): void {
    this.run(`${HEAR}(${JSON.stringify(message)})`).catch(() => {
      // The page is being replaced. Its next document requests what it needs.
    });
  }

  async run(expression: string): Promise<unknown> {
    const options = { awaitPromise: true, returnByValue: true, userGesture: true };
    const { result, exceptionDetails } = await this.page.send('Runtime.evaluate', { expression, ...options });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  private async ended(): Promise<void> {
    if (this.isClosed) return;
    this.isClosed = true;
    clearTimeout(this.silence);
    // Must be done before the next window uses the profile.
    unlockProfile(this.start.profile);
    this.leaveServer();
    this.navigation.ended();
    this.options.events.closed?.();
    this.start.closed(this);
    if (this.start.throwAway) {
      // The browser's helper processes may still write for a moment, so deleting is retried.
      await rm(this.start.profile, { recursive: true, force: true, maxRetries: 10 }).catch(() => {});
    }
  }
}
