/** Saving and loading the game that is played on this page. */

import { type PageStorage, pageStorage } from '../pageStorage';
import { type SaveBody, type SaveSections, saveSections } from './saveSections';
import { QUICK_SAVE_SLOT, type Save, type SaveInfo, SaveSlots, type SaveSummary } from './saveSlots';
import { requestScreenshot } from './thumbnail';

/** What the running game tells the saves. */
export interface SaveHost {
  summary(): SaveSummary;
  /** A text key that says why saving is not possible just now, or nothing. */
  refusal?(): string | undefined;
  /** Keeps this game instead of the slots: a character of the shared world has its one save there. */
  keep?(summary: SaveSummary, sections: SaveBody): SaveInfo;
}

export type SaveResult =
  | { readonly ok: true; readonly info: SaveInfo }
  /** `reason` is a text key. */
  | { readonly ok: false; readonly reason: string };

export class SaveGame {
  readonly slots: SaveSlots;
  /** What the player would lose by leaving now. */
  lastSave: SaveInfo | undefined;
  private host: SaveHost | undefined;

  constructor(
    storage: PageStorage,
    private readonly sections: SaveSections,
  ) {
    this.slots = new SaveSlots(storage);
  }

  /** The game begins; the answer ends it. */
  begin(host: SaveHost): () => void {
    this.host = host;
    this.lastSave = undefined;
    return () => {
      if (this.host === host) this.host = undefined;
    };
  }

  get running(): boolean {
    return this.host !== undefined;
  }

  /** The game that runs is not kept in a slot, and no slot can be loaded into it. */
  get keptElsewhere(): boolean {
    return this.host?.keep !== undefined;
  }

  save(slot: number): SaveResult {
    const refusal = this.host ? this.host.refusal?.() : 'menu.save.notHereWhy';
    if (!this.host || refusal !== undefined) return { ok: false, reason: refusal ?? 'menu.save.notHereWhy' };
    try {
      const { host, sections } = this;
      const info = host.keep
        ? host.keep(host.summary(), sections.write())
        : this.slots.write(slot, host.summary(), sections.write());
      this.lastSave = info;
      if (!host.keep) requestScreenshot(slot, info.stamp);
      return { ok: true, info };
    } catch (error) {
      console.error('[save] the save could not be written:', error);
      return { ok: false, reason: 'menu.save.failed' };
    }
  }

  quickSave(): SaveResult {
    return this.save(QUICK_SAVE_SLOT);
  }

  /** Puts a save that was read into the running game's sections. */
  restore(save: Save): void {
    this.sections.load(save.sections);
    this.lastSave = save.info;
  }
}

/** The page's one game. */
export const saveGame = new SaveGame(pageStorage, saveSections);
