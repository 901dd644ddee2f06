/**
 * What a window's main frame is doing. The browser tells it in events; here they become one state at a time:
 *
 *   rest ──the page asks──▶ wish ──the browser begins──▶ going ──a new document──▶ rest
 *     └───────the shell, or the player, asks────────────▶ going
 *
 * A page can hold its unload: then the way ends in `rest`, and the player may be asked. When they want to leave after
 * all, the state is `released` until the page has gone.
 */

export interface Way {
  /** As the browser spells it. */
  readonly url: string;
  readonly reload: boolean;
}

type State =
  | { readonly at: 'rest' | 'released' }
  /** `own`: the page's own idea, and no one else's. */
  | { readonly at: 'wish' | 'going'; readonly way: Way; readonly own: boolean };

interface Loading {
  resolve(): void;
  reject(error: Error): void;
}

/** Why a page is left that holds its unload. */
export type Leaving =
  /** The player has been asked and said yes. */
  | { readonly by: 'released' }
  /** The window is being closed. */
  | { readonly by: 'closing' }
  | { readonly by: 'way'; readonly way: Way };

export class Navigation {
  private state: State = { at: 'rest' };
  /** The dark page that stands while the browser starts is none of ours; nothing is told of it. */
  private document: 'dark' | 'new' | 'painted' = 'dark';
  /** The address that the shell loaded last: no fence stands before it, unless the page itself wants to go there. */
  private home: string | null = null;
  private loading: Loading | null = null;
  private reloading: ((replaced: boolean) => void) | null = null;

  /** The shell loads an address; settles once the page has loaded. */
  load(address: string): Promise<void> {
    this.home = address;
    const loaded = new Promise<void>((resolve, reject) => {
      this.loading = { resolve, reject };
    });
    // The failure may come through the answer to the request as well; this one then has no listener.
    loaded.catch(() => {});
    return loaded;
  }

  /** The shell reloads the page; true once another document has taken its place. */
  reload(): Promise<boolean> {
    return new Promise((resolve) => {
      this.reloading = resolve;
    });
  }

  pageAsked(url: string): void {
    if (this.state.at !== 'released') this.state = { at: 'wish', way: { url, reload: false }, own: true };
  }

  begun(way: Way): void {
    if (this.state.at === 'released') return;
    this.state = { at: 'going', way, own: this.isOwn };
  }

  private get isOwn(): boolean {
    return 'own' in this.state && this.state.own;
  }

  /** Whether a document of this address is the shell's own wish. */
  isHome(address: string): boolean {
    return address === this.home && !this.isOwn;
  }

  /** The fence has stopped it. */
  stopped(): void {
    this.state = { at: 'rest' };
  }

  held(): Leaving {
    const { state } = this;
    if (state.at === 'released') return { by: 'released' };
    this.state = { at: 'rest' };
    return 'way' in state ? { by: 'way', way: state.way } : { by: 'closing' };
  }

  /** The player stays, or the page was not the player's to leave. */
  stays(): void {
    this.replaced(false);
  }

  release(): void {
    this.state = { at: 'released' };
  }

  /** The main frame shows another document; `failed` is the address that could not be reached. */
  arrived(isOurs: boolean, failed: string | null): void {
    this.state = { at: 'rest' };
    this.document = isOurs ? 'new' : 'dark';
    this.replaced(true);
    if (failed !== null) this.fail(new Error(`[shell] ${failed} could not be loaded.`));
  }

  /** True for the first paint of a document of ours. */
  painted(): boolean {
    if (this.document !== 'new') return false;
    this.document = 'painted';
    return true;
  }

  /** True when it was a document of ours that has loaded. */
  loaded(): boolean {
    if (this.document === 'dark') return false;
    this.loading?.resolve();
    this.loading = null;
    return true;
  }

  /** The window is gone. */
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
