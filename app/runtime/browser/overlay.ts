/** The shell's side of the overlay: dialogs, the folder picker and the menu. */

import { translated } from '../../words';
import type { Menu, MessageBox } from '../runtime';
import type { Session } from './devtools';
import type { FolderListing } from './folders';
import type { FolderPickerOptions } from './overlay/folderPicker';
import type { MenuView } from './overlay/menuBar';
import type { OverlayMessage, OverlayPage } from './overlay/page';

/**
 * The binding and the page's script are both registered under this world name, and `install`
 * recognises the script's context by it. The three uses must agree, or calls wait for a context
 * that is never noticed.
 */
const WORLD = 'corvel shell';
const BINDING = 'corvelOverlayPost';

export interface OverlayStart {
  /** The script of the page's side. */
  readonly script: string;
  readonly listFolder: (folder: string) => Promise<FolderListing>;
  readonly shellKey: (keys: string) => void;
  /** The window was moved or resized. */
  readonly moved: () => void;
}

/**
 * Separators become null instead of being dropped, so the pair of indices that the page returns
 * still fits the `menus` given here.
 */
export function menuView(menus: readonly Menu[]): MenuView[] {
  const roles = {
    quit: ['Quit', ''],
    fullScreen: ['Full Screen', 'Alt+Enter'],
    developerTools: ['Developer Tools', ''],
  };
  return menus.map(({ label, items }) => ({
    label,
    items: items.map((item) => {
      if ('separator' in item) return null;
      if ('role' in item) return { label: roles[item.role][0]!, keys: roles[item.role][1]!, checked: null };
      const keys = (item.keys ?? '').replace('CmdOrCtrl', process.platform === 'darwin' ? 'Cmd' : 'Ctrl');
      // Null marks a plain entry. False is kept, because it marks an entry that can be checked but
      // is not.
      return { label: item.label, keys, checked: item.checked ?? null };
    }),
  }));
}

export class Overlay {
  private readonly page: Session;
  private readonly mainFrame: string;
  private readonly start: OverlayStart;
  /**
   * Null until the first context of the main frame appears. Each new document replaces the id.
   */
  private context: number | null = null;
  private ready: (() => void)[] = [];
  /** Dialogs are shown one at a time; later ones wait. */
  private line: Promise<unknown> = Promise.resolve();

  constructor(page: Session, mainFrame: string, start: OverlayStart) {
    this.page = page;
    this.mainFrame = mainFrame;
    this.start = start;
  }

  /**
   * The listeners are attached before the commands are sent, so that no early event is missed.
   */
  async install(): Promise<void> {
    const { page, start } = this;
    page.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== WORLD || context.auxData?.frameId !== this.mainFrame) return;
      this.context = context.id;
      // `splice(0)` empties the list while handing over its content, so a waiting call is resumed
      // once and not again by the next document.
      for (const resolve of this.ready.splice(0)) resolve();
    });
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === BINDING) this.hear(JSON.parse(payload) as OverlayMessage);
    });
    await page.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
    await page.send('Page.addScriptToEvaluateOnNewDocument', { source: start.script, worldName: WORLD });
  }

  private hear(message: OverlayMessage): void {
    if ('keys' in message) this.start.shellKey(message.keys);
    else if ('moved' in message) this.start.moved();
    else void this.list(message.list, message.ticket).catch(() => {});
  }

  /**
   * Calls the page directly, not through `queue`: the folder picker that asked still holds the
   * line, so a queued reply would wait for the picker, and the picker for the reply.
   */
  private async list(folder: string, ticket: number): Promise<void> {
    const listing = await this.start.listFolder(folder);
    // Folder names must not be translated.
    await this.call('listed', ticket, { ...listing, problem: translated(listing.problem) });
  }

  /**
   * Waits for the first context, then runs the function in the page and returns its result. A
   * dialog's promise is awaited there, so this settles when the player has answered.
   */
  private async call<K extends keyof OverlayPage>(
    name: K,
    ...args: Parameters<OverlayPage[K]>
  ): Promise<Awaited<ReturnType<OverlayPage[K]>>> {
    if (this.context === null) await new Promise<void>((resolve) => this.ready.push(resolve));
    // Arguments become JSON literals, so quotes in a folder name cannot break the expression:
    // `listed` with ticket 3 gives `corvelOverlay.listed(3,{...})`.
    const expression = `corvelOverlay.${name}(${args.map((arg) => JSON.stringify(arg)).join(',')})`;
    const { result, exceptionDetails } = await this.page.send('Runtime.evaluate', {
      expression,
      contextId: this.context ?? 0,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value as Awaited<ReturnType<OverlayPage[K]>>;
  }

  /** `otherwise` is the result if the page goes away during the dialog. */
  private queue<T>(ask: () => Promise<T>, otherwise: T): Promise<T> {
    // The `catch` also keeps the line from rejecting. Otherwise one failed dialog would make the
    // later ones skip their question.
    const answer = this.line.then(ask).catch(() => otherwise);
    this.line = answer;
    return answer;
  }

  messageBox(box: MessageBox): Promise<number> {
    return this.queue(() => this.call('messageBox', translated(box)), box.cancelId);
  }

  pickFolder(options: FolderPickerOptions): Promise<string | null> {
    return this.queue(() => this.call('pickFolder', translated(options)), null);
  }

  menuBar(menus: readonly Menu[]): Promise<readonly [number, number] | null> {
    return this.queue(() => this.call('menuBar', translated(menuView(menus))), null);
  }
}
