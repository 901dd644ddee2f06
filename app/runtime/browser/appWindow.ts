/** A window of the shell: one browser process in application style, driven over its pipe. */

import { rm } from 'node:fs/promises';
import type { ShellWindow, WindowOptions } from '../runtime';
import { BrowserProcess } from './browserProcess';
import type { Session } from './devtools';
import { Navigation } from './navigation';
import { Overlay, type OverlayStart } from './overlay';
import { BINDING, CLOSE, HEAR, LAST_WORDS } from './pagePort';
import { Placement } from './placement';
import { freeProfile } from './profile';
import type { TargetInfo } from './protocol';
import { hostOf, type LoopbackServer, SECRET_COOKIE } from './server';

export interface AppWindowStart {
  readonly program: string;
  readonly profile: string;
  /** The profile goes with the window. */
  readonly throwAway: boolean;
  readonly headless: boolean;
  readonly switches: readonly string[];
  readonly server: LoopbackServer;
  readonly port: number;
  readonly overlay: Omit<OverlayStart, 'shellKey' | 'moved'>;
  readonly openAddress: (address: string) => void;
  /** A key that belongs to the shell, such as Ctrl+R, was pressed in the window. */
  readonly shellKey: (window: AppWindow, keys: string) => Promise<void>;
  readonly runCommand: (window: AppWindow, command: () => unknown) => void;
  readonly closed: (window: AppWindow) => void;
}

/**
 * What the game uses: texts on the clipboard, a database that outlives a full disk, and the names of the player's fonts.
 * The browser refuses everything else.
 */
const GAME_PERMISSIONS = ['clipboardSanitizedWrite', 'durableStorage', 'localFonts'];

/** A browser that is asked to end and does not is killed. */
const CLOSE_MS = 3000;
/** In which a page says what it would still keep. */
const LAST_WORDS_MS = 1000;
/** A page that neither goes nor holds its unload within this time hangs. */
const SILENCE_MS = 8000;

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
  /** Its browser is told to end. */
  isGoing = false;
  hasOpened = false;
  page!: Session;
  overlay!: Overlay;
  private readonly start: AppWindowStart;
  private readonly browser: BrowserProcess;
  private readonly leaveServer: () => void;
  private readonly secret: string;
  private readonly navigation = new Navigation();
  /** Settles when the browser has ended and has left nothing behind. */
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
      switches: [
        ...start.switches,
        `--host-resolver-rules=MAP ${host} 127.0.0.1:${start.port}`,
        `--window-size=${options.width},${options.height}`,
        `--app=${dark}`,
      ],
    });
    this.gone = this.browser.ended.then(() => this.ended());
  }

  /** The browser itself, beside its page. */
  get root(): Session {
    return this.browser.devtools.session();
  }

  /** Everything that has to stand before the first document is asked for. */
  async open(): Promise<void> {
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
    const attached = root.send('Target.setAutoAttach', attach).then(() => first);
    // The pipe breaks first, but the process's end says more.
    attached.catch(() => {});
    const gone = this.browser.ended.then(() => {
      throw new Error(`${this.start.program} ended before its window was there. Is there a screen?`);
    });
    await Promise.race([attached.catch(() => gone), gone]);

    const { page, options } = this;
    const origin = `http://${hostOf(this.kind)}`;
    this.listen();
    this.overlay = new Overlay(page, this.targetId, {
      ...this.start.overlay,
      shellKey: (keys) => this.start.runCommand(this, () => this.start.shellKey(this, keys)),
      moved: () => void this.notePlace(),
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

  private async notePlace(): Promise<void> {
    const place = await this.placement?.read().catch(() => null);
    if (place) this.options.events.placed?.(place);
  }

  private takeLastWords(words: string): void {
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
      else if (payload.startsWith(LAST_WORDS)) this.takeLastWords(payload.slice(LAST_WORDS.length));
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
      if (frameId === this.targetId && name === 'firstPaint' && navigation.painted()) events.firstPaint?.();
    });
    page.on('Page.loadEventFired', () => {
      if (!navigation.loaded()) return;
      // Whatever key or button leafs back finds nothing there.
      page.send('Page.resetNavigationHistory', {}).catch(() => {});
      events.loaded?.();
    });
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') this.start.runCommand(this, () => this.heldUnload());
    });
    page.on('Inspector.targetCrashed', () => events.failed?.('process'));
  }

  /** Whether a document may be asked for; an address for the player's own browser is opened there instead. */
  private allows(address: string, mainFrame: boolean): boolean {
    const verdict = mainFrame && this.navigation.isHome(address) ? 'go' : this.options.fence(address);
    if (verdict === 'browser' && mainFrame) this.start.openAddress(address);
    if (verdict !== 'go') {
      if (mainFrame) this.navigation.stopped();
      return false;
    }
    if (mainFrame) this.options.events.documentStarts?.();
    return true;
  }

  /** A window that the page opened. It gets no bridge, and lives only when the fence lets its first document pass. */
  private async childTarget(session: Session, info: TargetInfo): Promise<void> {
    if (info.type === 'page') {
      session.on('Fetch.requestPaused', ({ requestId, request }) => {
        const address = toShell(request.url);
        const verdict = this.options.fence(address);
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
   * The page holds its unload. The browser's own question would stop the page, and with it our own way of asking,
   * so it is answered "stay" at once; when the player wants to leave after all, the leaving starts again.
   */
  private async heldUnload(): Promise<void> {
    const { page, options, navigation } = this;
    clearTimeout(this.silence);
    const leaving = navigation.held();
    if (leaving.by === 'released') {
      await page.send('Page.handleJavaScriptDialog', { accept: true });
      return;
    }
    if (leaving.by === 'closing') options.events.closing?.();
    await page.send('Page.handleJavaScriptDialog', { accept: false });
    if (!(await options.events.unloadHeld?.()) || this.isClosed) {
      navigation.stays();
      return;
    }
    navigation.release();
    if (leaving.by === 'closing') this.destroy();
    else if (leaving.way.reload) await page.send('Page.reload', {});
    else await page.send('Page.navigate', { url: leaving.way.url });
  }

  async load(address: string): Promise<void> {
    const loaded = this.navigation.load(address);
    try {
      const { errorText } = await this.page.send('Page.navigate', { url: toBrowser(address) });
      if (errorText !== undefined) throw new Error(`[shell] ${address} could not be loaded: ${errorText}`);
      await loaded;
    } catch (error) {
      // If the player closed the window, the request fails before the browser has ended: `isClosed` must be true by then.
      await Promise.race([this.gone, new Promise((resolve) => setTimeout(resolve, CLOSE_MS))]);
      throw error;
    }
  }

  async reload(): Promise<boolean> {
    const replaced = this.navigation.reload();
    await this.page.send('Page.reload', {});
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
    await this.notePlace();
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
    this.silence = setTimeout(() => this.destroy(), SILENCE_MS);
  }

  /** The browser ends by itself, so that what the page stored reaches the disk; one that hangs is ended. */
  destroy(): void {
    this.isGoing = true;
    void this.hearLastWords().then(() =>
      this.browser.devtools
        .session()
        .send('Browser.close', {})
        .catch(() => {}),
    );
    const timer = setTimeout(() => this.browser.kill(), CLOSE_MS);
    void this.browser.ended.then(() => clearTimeout(timer));
  }

  /** A browser that is told to end asks its pages nothing: what they would still keep is asked for before. */
  private async hearLastWords(): Promise<void> {
    if (!this.hasOpened) return;
    const late = new Promise((resolve) => setTimeout(resolve, LAST_WORDS_MS));
    await Promise.race([this.run('dispatchEvent(new Event("pagehide"))').catch(() => {}), late]);
  }

  send(message: unknown): void {
    this.run(`${HEAR}(${JSON.stringify(message)})`).catch(() => {
      // The page is being replaced; its next document asks for what it needs.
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
    // Before the next window may take the profile over.
    freeProfile(this.start.profile);
    this.leaveServer();
    this.navigation.ended();
    this.options.events.closed?.();
    this.start.closed(this);
    if (this.start.throwAway) {
      // Its helpers write for a moment longer.
      await rm(this.start.profile, { recursive: true, force: true, maxRetries: 10 }).catch(() => {});
    }
  }
}
