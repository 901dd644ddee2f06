/**
 * The state of a window's main frame, derived from the browser's events:
 *
 *   idle ──the page navigates──▶ requested ──the browser starts──▶ navigating ──new document──▶ idle
 *     └──────────the shell or the player navigates──────────────▶ navigating
 *
 * A page can object to unloading: then the state returns to `idle`, and the player may be asked. If they choose to
 * leave, the state is `released` until the page has gone.
 */

export interface PageRequest {
  /** As the browser writes it. */
  readonly url: string;
  readonly reload: boolean;
}

type State =
  | { readonly at: 'idle' | 'released' }
  /** `own`: started by the page itself. */
  | { readonly at: 'requested' | 'navigating'; readonly way: PageRequest; readonly own: boolean };

interface Loading {
  resolve(): void;
  reject(error: Error): void;
}

/** Why a page that objects to unloading is being left. */
export type Leaving =
  /** The player was asked and agreed. */
  | { readonly by: 'released' }
  /** The window is being closed. */
  | { readonly by: 'closing' }
  | { readonly by: 'way'; readonly way: PageRequest };

export class Navigation {
  private state: State = { at: 'idle' };
  /** `dark` is the blank page while the browser starts. It fires no events. */
  private document: 'dark' | 'new' | 'painted' = 'dark';
  /**
   * The address that the shell loaded last. It bypasses the navigation rules, unless the page itself
   * navigates there.
   */
  private home: string | null = null;
  private loading: Loading | null = null;
  private reloading: ((replaced: boolean) => void) | null = null;

  /**
   * Called when the shell loads an address, which the browser writes as `url`. Resolves once the page has loaded.
   */
  load(address: string, url = address): Promise<void> {
    this.home = address;
    this.state = { at: 'navigating', way: { url, reload: false }, own: false };
    const loaded = new Promise<void>((resolve, reject) => {
      this.loading = { resolve, reject };
    });
    // The error may also reach the caller through the request. Then nothing else listens to this promise.
    loaded.catch(() => {});
    return loaded;
  }

  /**
   * Called when the shell reloads the page. Resolves to true if another document has replaced it. Older browsers do not
   * report the start of a navigation, so the state changes here.
   */
  reload(): Promise<boolean> {
    this.state = { at: 'navigating', way: { url: '', reload: true }, own: false };
    return new Promise((resolve) => {
      this.reloading = resolve;
    });
  }

  pageAsked(url: string): void {
    if (this.state.at !== 'released')
      this.state = { at: 'requested', way: { url, reload: false }, own: true };
  }

  begun(way: PageRequest): void {
    if (this.state.at === 'released') return;
    this.state = { at: 'navigating', way, own: this.isOwn };
  }

  private get isOwn(): boolean {
    return 'own' in this.state && this.state.own;
  }

  /** Whether the shell itself asked for this address. */
  isHome(address: string): boolean {
    return address === this.home && !this.isOwn;
  }

  /** The navigation rules have blocked it. */
  stopped(): void {
    this.state = { at: 'idle' };
  }

  objected(): Leaving {
    const { state } = this;
    if (state.at === 'released') return { by: 'released' };
    this.state = { at: 'idle' };
    return 'way' in state ? { by: 'way', way: state.way } : { by: 'closing' };
  }

  /** The player stays, the page was not left by the player, or the browser refused to leave it. */
  stays(): void {
    this.state = { at: 'idle' };
    this.replaced(false);
  }

  release(): void {
    this.state = { at: 'released' };
  }

  /** The main frame shows another document. `failed` is the address that could not be loaded. */
  arrived(isOurs: boolean, failed: string | null): void {
    this.state = { at: 'idle' };
    this.document = isOurs ? 'new' : 'dark';
    this.replaced(true);
    if (failed !== null) this.fail(new Error(`[shell] ${failed} could not be loaded.`));
  }

  /** True for the first paint of one of our documents. */
  painted(): boolean {
    if (this.document !== 'new') return false;
    this.document = 'painted';
    return true;
  }

  /** True if the loaded document is one of ours. */
  loaded(): boolean {
    if (this.document === 'dark') return false;
    this.loading?.resolve();
    this.loading = null;
    return true;
  }

  /** The window has closed. */
  ended(): void {
    this.replaced(false);
    this.fail(new Error('[shell] The window was closed while its page loaded.'));
  }

  private fail(error: Error): void {
    this.loading?.reject(error);
    this.loading = null;
  }

  private replaced(replaced: boolean): void {
    this.reloading?.(replaced);
    this.reloading = null;
  }
}
