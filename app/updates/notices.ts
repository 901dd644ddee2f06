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
  private readyNotified = false;
  private manualNotifiedBy: false | 'launcher' | 'game' = false;
  private readonly shell: ShellParts;
  private readonly changed: () => void;

  /** `changed` is called when the menu's entries have changed. */
  constructor(shell: ShellParts, changed: () => void) {
    this.shell = shell;
    this.changed = changed;
  }

  private notifyGame(updateLine: UpdateLine): boolean {
    const { gameWindow } = this.shell;
    if (!gameWindow || gameWindow.isClosed) return false;
    const message: ToGame = { updateLine };
    gameWindow.send(message);
    return true;
  }

  private notifyReady(): void {
    if (this.ready) this.readyNotified = this.notifyGame({ version: this.ready.version, manual: false });
  }

  private notifyManual(): void {
    if (!this.manual) return;
    this.manualNotifiedBy = this.notifyGame({ version: this.manual.version, manual: true }) && 'game';
  }

  /**
   * Sets the update that is ready. With `tell` false the game is not notified, because the launcher is about
   * to install it.
   */
  setReady(ready: ReadyUpdate, tell = true): void {
    if (this.ready?.version !== ready.version) {
      this.ready = ready;
      this.readyNotified = false;
    }
    if (!tell || this.readyNotified) return;
    this.notifyReady();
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
      this.manualNotifiedBy = false;
      this.changed();
    }
    return fresh;
  }

  /** Removes the download notice. Call after a newer version was downloaded automatically. */
  clearManual(): void {
    if (!this.manual) return;
    this.manual = null;
    this.changed();
  }

  /** Notifies the player once: by the launcher if it shows the notice, otherwise in the game. */
  notifyManualOnce(): void {
    if (!this.manual || this.manualNotifiedBy) return;
    const state = this.shell.launcher?.state;
    const shown = state?.launch === null && state.update.status === 'notice';
    if (shown && state.update.version === this.manual.version) this.manualNotifiedBy = 'launcher';
    else this.notifyManual();
  }

  /** A reloaded page does not show earlier messages any more. */
  pageLoaded(): void {
    if (this.ready) this.notifyReady();
    else if (this.manualNotifiedBy !== 'launcher') this.notifyManual();
  }
}
