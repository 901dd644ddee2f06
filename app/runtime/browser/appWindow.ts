/** A window of the shell: one browser process in application style, driven over its pipe. */

import { rm } from 'node:fs/promises';
import type { ShellWindow, WindowOptions } from '../runtime';
import { BrowserProcess } from './browserProcess';
import type { Session } from './devtools';
import { Overlay, type OverlayStart } from './overlay';
import { BINDING, CLOSE, HEAR } from './pagePort';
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
  readonly overlay: Omit<OverlayStart, 'shellKey'>;
  readonly openAddress: (address: string) => void;
  /** A key that belongs to the shell, such as Ctrl+R, was pressed in the window. */
  readonly shellKey: (window: AppWindow, keys: string) => void;
  readonly closed: (window: AppWindow) => void;
}

/** What a game page may be allowed without asking; the browser refuses it all others. */
const GAME_PERMISSIONS = [
  'audioCapture',
  'clipboardReadWrite',
  'clipboardSanitizedWrite',
  'durableStorage',
  'localFonts',
  'midi',
  'notifications',
  'videoCapture',
  'wakeLockScreen',
];

const CLOSE_MS = 3000;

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
  hasOpened = false;
  page!: Session;
  overlay!: Overlay;
  private readonly start: AppWindowStart;
  private readonly browser: BrowserProcess;
  private readonly leaveServer: () => void;
  private readonly secret: string;
  private targetId = '';
  /** The address that the shell itself is loading: no fence stands before it. */
  private wanted: string | null = null;
  /** A navigation that the page began by itself; such a one may hold its own unload. */
  private ownNavigation = false;
  /** Where the main frame is going, until it is there. */
  private navigating: { readonly url: string; readonly reload: boolean } | null = null;
  /** The frame shows a page of ours, no longer the dark one that stands while the browser starts. */
  private standing = false;
  /** The player has said that the page may go. */
  private letGo = false;
  private painted = false;
  private loading: { resolve(): void; reject(error: Error): void } | null = null;
  private fullScreen = false;
  private reloading: ((replaced: boolean) => void) | null = null;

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
    void this.browser.ended.then(() => this.ended());
  }

  /** Everything that has to stand before the first document is asked for. */
  async open(): Promise<void> {
    const root = this.browser.devtools.session();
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
      shellKey: (keys) => this.start.shellKey(this, keys),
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
    await this.fitContents();
    this.hasOpened = true;
  }

  /** The size asked for is the page's; the window's frame takes what it needs. */
  private async fitContents(): Promise<void> {
    const { width, height } = this.options;
    if (this.start.headless) {
      const metrics = { width, height, deviceScaleFactor: 1, mobile: false };
      await this.page.send('Emulation.setDeviceMetricsOverride', metrics);
      return;
    }
    const { windowId } = await this.page.send('Browser.getWindowForTarget', {});
    // An older browser does not know the request; its page is a little smaller then.
    await this.page.send('Browser.setContentsSize', { windowId, width, height }).catch(() => {});
    const [left = 0, top = 0] = (await this.run(
      '[(screen.availWidth - outerWidth) / 2, (screen.availHeight - outerHeight) / 2].map(Math.round)',
    )) as number[];
    const bounds = { left: Math.max(left, 0), top: Math.max(top, 0) };
    await this.page.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private listen(): void {
    const { page, options } = this;
    const { events } = options;
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name !== BINDING) return;
      if (payload === CLOSE) this.close();
      else events.message?.(JSON.parse(payload));
    });
    page.on('Page.frameRequestedNavigation', ({ frameId }) => {
      if (frameId === this.targetId) this.ownNavigation = true;
    });
    page.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (frameId === this.targetId) this.navigating = { url, reload: navigationType === 'reload' };
    });
    page.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const allowed = this.judge(toShell(request.url), frameId === this.targetId);
      if (allowed) page.send('Fetch.continueRequest', { requestId }).catch(() => {});
      else page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
    });
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId !== undefined) return;
      this.ownNavigation = false;
      this.navigating = null;
      this.letGo = false;
      this.reloaded(true);
      this.painted = false;
      this.standing = frame.url.startsWith('http');
      events.navigated?.(toShell(frame.url));
      if (frame.unreachableUrl === undefined) return;
      this.loading?.reject(new Error(`[shell] ${toShell(frame.unreachableUrl)} could not be loaded.`));
      this.loading = null;
      events.failed?.('load');
    });
    page.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId !== this.targetId || name !== 'firstPaint' || this.painted || !this.standing) return;
      this.painted = true;
      events.firstPaint?.();
    });
    page.on('Page.loadEventFired', () => {
      if (!this.standing) return;
      this.loading?.resolve();
      this.loading = null;
      events.loaded?.();
    });
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') void this.heldUnload();
    });
    page.on('Inspector.targetCrashed', () => events.failed?.('process'));
  }

  /** Whether a document may be asked for. */
  private judge(address: string, mainFrame: boolean): boolean {
    const ownWish = mainFrame && address === this.wanted && !this.ownNavigation;
    const verdict = ownWish ? 'go' : this.options.fence(address);
    if (verdict === 'browser' && mainFrame) this.start.openAddress(address);
    if (verdict !== 'go') {
      this.ownNavigation = false;
      this.navigating = null;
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
    const { page, options } = this;
    if (this.letGo) {
      await page.send('Page.handleJavaScriptDialog', { accept: true });
      return;
    }
    const going = this.navigating;
    const own = this.ownNavigation;
    this.ownNavigation = false;
    this.navigating = null;
    // Neither the page nor the shell began to go anywhere: the player closes the window.
    if (!going && !own) options.events.closing?.();
    await page.send('Page.handleJavaScriptDialog', { accept: false });
    if (!(await options.events.unloadHeld?.()) || this.isClosed) {
      this.reloaded(false);
      return;
    }
    this.letGo = true;
    if (!going) this.destroy();
    else if (going.reload) await page.send('Page.reload', {});
    else await page.send('Page.navigate', { url: going.url });
  }

  async load(address: string): Promise<void> {
    this.wanted = address;
    const loaded = new Promise<void>((resolve, reject) => {
      this.loading = { resolve, reject };
    });
    // The failure may come through either answer; the other one then has no listener.
    loaded.catch(() => {});
    const { errorText } = await this.page.send('Page.navigate', { url: toBrowser(address) });
    if (errorText !== undefined) throw new Error(`[shell] ${address} could not be loaded: ${errorText}`);
    await loaded;
  }

  async reload(): Promise<boolean> {
    const replaced = new Promise<boolean>((resolve) => {
      this.reloading = resolve;
    });
    await this.page.send('Page.reload', {});
    return replaced;
  }

  private reloaded(replaced: boolean): void {
    this.reloading?.(replaced);
    this.reloading = null;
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
    this.fullScreen = bounds.windowState !== 'fullscreen';
    const windowState = this.fullScreen ? 'fullscreen' : 'normal';
    await this.page.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  }

  async openDeveloperTools(): Promise<void> {
    await this.browser.devtools.session().send('Target.openDevTools', { targetId: this.targetId });
  }

  close(): void {
    this.page.send('Page.close', {}).catch(() => {});
  }

  /** The browser ends by itself, so that what the page stored reaches the disk; one that hangs is ended. */
  destroy(): void {
    this.browser.devtools
      .session()
      .send('Browser.close', {})
      .catch(() => {});
    const timer = setTimeout(() => this.browser.kill(), CLOSE_MS);
    void this.browser.ended.then(() => clearTimeout(timer));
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
    this.reloaded(false);
    this.leaveServer();
    this.loading?.reject(new Error('[shell] The window was closed while its page loaded.'));
    this.options.events.closed?.();
    this.start.closed(this);
    if (this.start.throwAway) {
      await rm(this.start.profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
    }
  }
}
