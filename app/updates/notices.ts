/** Updates to report to the player, and whether the launcher or the game's page has shown them. */

import type { UpdateLine } from '../../src/core/shell';
import type { ToGame } from '../bridge/messages';
import type { ShellParts } from '../main/shell';

/** With `game` it is used from the page's next load on; otherwise it is installed on quitting. */
export interface ReadyUpdate {
  readonly version: string;
  readonly game: boolean;
}

/** An update that the player has to download. */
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

  /** `changed` is called when the menu's entries have changed. */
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

  /**
   * Sets the update that is ready. With `tell` false the game is not notified, because the launcher is about
   * to install it.
   */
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

  /** Returns true if this version is new to the player. */
  setManual(manual: ManualUpdate): boolean {
    const fresh = this.manual?.version !== manual.version;
    this.manual = manual;
    if (fresh) {
      this.manualTold = false;
      this.changed();
    }
    return fresh;
  }

  /** Notifies the player once: by the launcher if it shows the notice, otherwise in the game. */
  tellManualOnce(): void {
    if (!this.manual || this.manualTold) return;
    const state = this.shell.launcher?.state;
    const shown = state?.launch === null && state.update.status === 'notice';
    if (shown && state.update.version === this.manual.version) this.manualTold = 'launcher';
    else this.tellManual();
  }

  /** A reloaded page does not show earlier messages any more. */
  pageLoaded(): void {
    if (this.ready) this.tellReady();
    else if (this.manualTold !== 'launcher') this.tellManual();
  }
}
