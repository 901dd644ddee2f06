/** The updates that the player has to hear of, and who has told them: the launcher, or the game's page. */

import type { UpdateLine } from '../../src/core/shell';
import type { ToGame } from '../bridge/messages';
import type { ShellParts } from '../main/shell';

/** Plays from the page's next load (`game`), or installs when the application quits. */
export interface ReadyUpdate {
  readonly version: string;
  readonly game: boolean;
}

/** The player downloads it by hand. */
export interface ManualUpdate {
  readonly version: string;
  readonly download: string;
}

export class Notices {
  ready: ReadyUpdate | null = null;
  manual: ManualUpdate | null = null;
  private readyTold = false;
  private manualTold: false | 'launcher' | 'game' = false;
  private readonly shell: ShellParts;
  private readonly changed: () => void;

  /** `changed`: the menu shows some of it. */
  constructor(shell: ShellParts, changed: () => void) {
    this.shell = shell;
    this.changed = changed;
  }

  private tellGame(updateLine: UpdateLine): boolean {
    const { gameWindow } = this.shell;
    if (!gameWindow || gameWindow.isClosed) return false;
    const message: ToGame = { updateLine };
    gameWindow.send(message);
    return true;
  }

  private tellReady(): void {
    if (this.ready) this.readyTold = this.tellGame({ version: this.ready.version, manual: false });
  }

  private tellManual(): void {
    if (!this.manual) return;
    this.manualTold = this.tellGame({ version: this.manual.version, manual: true }) && 'game';
  }

  /** An update is ready. The launcher may be about to install it, and then the game needs to hear nothing. */
  setReady(ready: ReadyUpdate, tell = true): void {
    if (this.ready?.version !== ready.version) {
      this.ready = ready;
      this.readyTold = false;
    }
    if (!tell || this.readyTold) return;
    this.tellReady();
    this.changed();
  }

  clearReady(): void {
    this.ready = null;
    this.changed();
  }

  /** Answers whether this version is news. */
  setManual(manual: ManualUpdate): boolean {
    const fresh = this.manual?.version !== manual.version;
    this.manual = manual;
    if (fresh) {
      this.manualTold = false;
      this.changed();
    }
    return fresh;
  }

  /** Once: by the launcher when it shows the notice, else by the game. */
  tellManualOnce(): void {
    if (!this.manual || this.manualTold) return;
    const state = this.shell.launcher?.state;
    const shown = state?.launch === null && state.update.status === 'notice';
    if (shown && state.update.version === this.manual.version) this.manualTold = 'launcher';
    else this.tellManual();
  }

  /** A page that was replaced forgets what it was told. */
  pageLoaded(): void {
    if (this.ready) this.tellReady();
    else if (this.manualTold !== 'launcher') this.tellManual();
  }
}
