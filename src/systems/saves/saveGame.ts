/** Saving and loading the game that is played on this page. */

import { type PageStorage, pageStorage } from '../pageStorage';
import { type SaveBody, type SaveSections, saveSections } from './saveSections';
import {
  QUICK_SAVE_SLOT,
  type Save,
  type SaveInfo,
  SaveSlots,
  type SaveSummary,
  type SlotEntry,
} from './saveSlots';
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

/** How many saves the game keeps by itself for each character, and the first slot that it takes for them. */
const KEPT = 3;
const FIRST_KEPT = 1001;

export class SaveGame {
  readonly slots: SaveSlots;
  /** Where the next save that nobody asks for goes: the oldest one's slot comes first. */
  private own: number[] = [];
  private keeping = false;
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
    // Those of whoever was played before.
    this.own = [];
    this.sections.begin();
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

  /** Saves of the character that is played, the newest first. */
  private ofThisLife(): readonly SlotEntry[] {
    const { life, name } = this.host?.summary() ?? {};
    return this.slots
      .list()
      .filter(({ info }) => info && (info.life === undefined ? info.name === name : info.life === life));
  }

  newestOwn(): SlotEntry | undefined {
    return this.ofThisLife()[0];
  }

  /** Where the newest save lies in a fight: the one from before it. */
  newestPeaceful(): SlotEntry | undefined {
    const own = this.ofThisLife();
    return own[0]?.info?.inBattle ? own.find(({ info }) => !info?.inBattle) : undefined;
  }

  /** What the quick-load key means: the character's quick save, or their newest one where another has that slot. */
  quickSlot(): number {
    const own = this.ofThisLife();
    return (own.find(({ slot }) => slot === QUICK_SAVE_SLOT) ?? own[0])?.slot ?? QUICK_SAVE_SLOT;
  }

  /** Looks up where this character's own saves lie, before the first of them is written. */
  findKept(): void {
    const kept = this.ofThisLife().flatMap(({ slot, info }) => (info?.byItself ? [slot] : []));
    this.own = kept.slice(0, KEPT).reverse();
    const free: number[] = [];
    while (free.length + this.own.length < KEPT)
      free.push(this.slots.freeSlot((free.at(-1) ?? FIRST_KEPT - 1) + 1));
    this.own.unshift(...free);
  }

  /** Keeps the game without being asked. False where that cannot be, and while the last one is still on its way. */
  async keepByItself(): Promise<boolean> {
    const { host, sections } = this;
    if (!host || host.keep || this.keeping || host.refusal?.() !== undefined) return false;
    if (this.own.length === 0) this.findKept();
    const slot = this.own[0]!;
    this.keeping = true;
    try {
      const info = await this.slots.writeLater(slot, host.summary(), sections.write());
      this.own = [...this.own.filter((other) => other !== slot), slot];
      if (this.host !== host) return true;
      if ((this.lastSave?.savedAt ?? 0) < info.savedAt) this.lastSave = info;
      requestScreenshot(slot, info.stamp, { later: true });
      return true;
    } catch (error) {
      console.warn('[save] the game could not be kept by itself:', error);
      return false;
    } finally {
      this.keeping = false;
    }
  }

  /** Puts a save that was read into the running game's sections. */
  restore(save: Save): void {
    this.sections.load(save.sections);
    this.lastSave = save.info;
  }
}

/** The page's one game. */
export const saveGame = new SaveGame(pageStorage, saveSections);
