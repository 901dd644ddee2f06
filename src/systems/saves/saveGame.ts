/** Saves and loads the running game. */

import { Emitter } from '../../core/emitter';
import { type PageStorage, pageStorage } from '../pageStorage';
import { type SaveBody, type SaveSections, saveSections } from './saveSections';
import {
  FIRST_OTHER_QUICK_SLOT,
  type OwnKind,
  ownKindOf,
  QUICK_SAVE_SLOT,
  type Save,
  type SaveInfo,
  SaveSlots,
  type SaveSummary,
  type SlotEntry,
} from './saveSlots';
import { forgetScreenshot, requestScreenshot } from './thumbnail';

/** What the running game provides for saving. */
export interface SaveHost {
  summary(): SaveSummary & { readonly life: string };
  /** Text key of the reason why saving is not possible now, or undefined. */
  refusal?(): string | undefined;
  /** Stores the save elsewhere instead of in a slot: the service has the only save of a shared-world character. */
  keep?(summary: SaveSummary, sections: SaveBody): SaveInfo;
  /** The test room: it is never saved, so the player is not asked about unsaved progress. */
  readonly isTest?: boolean;
}

export type SaveResult =
  | { readonly ok: true; readonly info: SaveInfo }
  /** `reason` is a text key. */
  | { readonly ok: false; readonly reason: string };

/** Where to save. An entry is an existing save that the player agreed to replace. */
export type SaveTarget = 'quick' | 'new' | SlotEntry;

const AUTOSAVE_SLOTS = 3;
/** High numbers for autosaves, so that the player's own saves count from 1. */
const FIRST_AUTOSAVE_SLOT = 1001;

/** The running game. */
interface Played {
  readonly host: SaveHost;
  /** Slot of this character's quick save, and slots of its autosaves, oldest first. Null until looked up. */
  slots: Readonly<Record<OwnKind, readonly number[]>> | null;
  isAutosaving: boolean;
}

export class SaveGame {
  readonly slots: SaveSlots;
  /** The last save of the running game, to warn the player of lost progress. */
  lastSave: SaveInfo | undefined;
  /** Sections of the loaded save that could not be read, completely or in part. */
  missing: readonly string[] = [];
  /** An autosave could not be written, for example because the disk is full. */
  readonly autosaveFailed = new Emitter();
  private played: Played | undefined;

  constructor(
    storage: PageStorage,
    private readonly sections: SaveSections,
  ) {
    this.slots = new SaveSlots(storage);
  }

  /** Starts a game. Returns the function that ends it. */
  begin(host: SaveHost): () => void {
    const played: Played = { host, slots: null, isAutosaving: false };
    this.played = played;
    this.lastSave = undefined;
    this.missing = [];
    this.sections.begin();
    return () => {
      if (this.played !== played) return;
      this.played = undefined;
      forgetScreenshot();
    };
  }

  get running(): boolean {
    return this.played !== undefined;
  }

  /** The running game is not saved in slots, and no slot can be loaded into it. */
  get usesExternalStore(): boolean {
    return this.played?.host.keep !== undefined;
  }

  /** The running game has progress that the player would miss. */
  get hasProgress(): boolean {
    return this.played !== undefined && !this.played.host.isTest;
  }

  save(target: SaveTarget): SaveResult {
    const { played, sections } = this;
    const refusal = played ? played.host.refusal?.() : 'menu.save.notHereWhy';
    if (!played || refusal !== undefined) return { ok: false, reason: refusal ?? 'menu.save.notHereWhy' };
    const { host } = played;
    try {
      const summary = host.summary();
      if (host.keep) {
        this.lastSave = host.keep(summary, sections.write());
        return { ok: true, info: this.lastSave };
      }
      const slot = this.slotFor(target, played, summary.life);
      const mark = target === 'quick' ? { quick: true as const } : {};
      const info = this.slots.write(slot, summary, sections.write(), mark);
      this.lastSave = info;
      requestScreenshot(slot, info.stamp);
      return { ok: true, info };
    } catch (error) {
      console.error('[save] the save could not be written:', error);
      return { ok: false, reason: 'menu.save.failed' };
    }
  }

  quickSave(): SaveResult {
    return this.save('quick');
  }

  /**
   * Chooses the slot for every save of the running game. Never one with another character's save, one that the player
   * has named, or one that is still being written: only the player may replace those.
   */
  private slotFor(target: SaveTarget | 'auto', played: Played, life: string): number {
    const { slots } = this;
    if (target === 'new') return slots.freeSlot();
    // The save that the player chose may have changed meanwhile.
    if (typeof target === 'object') return slots.isUnchanged(target) ? target.slot : slots.freeSlot();
    const mayReplace = (slot: number) => {
      const info = slots.summary(slot);
      return info ? info.life === life && ownKindOf({ slot, info }) === target : slots.isFree(slot);
    };
    const known = played.slots?.[target][0];
    if (known !== undefined && mayReplace(known)) return known;
    played.slots = this.ownSlots(life);
    return played.slots[target][0]!;
  }

  /** Finds the slots for quick saves and autosaves. Reads every save, so call it when no frame is waiting. */
  findOwnSlots(): void {
    if (this.played) this.played.slots ??= this.ownSlots(this.played.host.summary().life);
  }

  private ownSlots(life: string): Readonly<Record<OwnKind, readonly number[]>> {
    const { slots } = this;
    const own = slots.list().filter(({ slot, info }) => info?.life === life && !slots.isWriting(slot));
    const slotsOf = (kind: OwnKind) =>
      own.filter((entry) => ownKindOf(entry) === kind).map(({ slot }) => slot);
    const auto = slotsOf('auto').slice(0, AUTOSAVE_SLOTS).reverse();
    const free: number[] = [];
    while (free.length + auto.length < AUTOSAVE_SLOTS)
      free.push(slots.freeSlot((free.at(-1) ?? FIRST_AUTOSAVE_SLOT - 1) + 1));
    const quick = slotsOf('quick').slice(0, 1);
    if (quick.length === 0)
      quick.push(slots.isFree(QUICK_SAVE_SLOT) ? QUICK_SAVE_SLOT : slots.freeSlot(FIRST_OTHER_QUICK_SLOT));
    return { quick, auto: [...free, ...auto] };
  }

  /** Writes an autosave. Returns false if that is not possible now, or if the last one is still being written. */
  async autosave(): Promise<boolean> {
    const { played, sections } = this;
    if (!played || played.isAutosaving) return false;
    const { host } = played;
    if (host.keep || host.refusal?.() !== undefined) return false;
    played.isAutosaving = true;
    try {
      const summary = host.summary();
      const slot = this.slotFor('auto', played, summary.life);
      const info = await this.slots.writeLater(slot, summary, sections.write());
      const { quick = [], auto = [] } = played.slots ?? {};
      played.slots = { quick, auto: [...auto.filter((other) => other !== slot), slot] };
      // Another game may have started during the wait.
      if (this.played !== played) return true;
      if ((this.lastSave?.savedAt ?? 0) < info.savedAt) this.lastSave = info;
      requestScreenshot(slot, info.stamp, { later: true });
      return true;
    } catch (error) {
      console.warn('[save] the autosave failed:', error);
      if (this.played === played) this.autosaveFailed.emit();
      return false;
    } finally {
      played.isAutosaving = false;
    }
  }

  /** Deletes a save that the player chose. If it was the last one of the running game, an older one is. */
  remove({ slot, info }: SlotEntry): void {
    this.slots.remove(slot);
    if (info && info.stamp === this.lastSave?.stamp) this.lastSave = this.newestOwn()?.info;
  }

  /** Saves of the current character, newest first. Those of early versions are matched by name. */
  private ofThisLife(): readonly SlotEntry[] {
    const { life, name } = this.played?.host.summary() ?? {};
    return this.slots
      .list()
      .filter(({ info }) => info && (info.life === undefined ? info.name === name : info.life === life));
  }

  newestOwn(): SlotEntry | undefined {
    return this.ofThisLife()[0];
  }

  /** The newest save from before the current fight, if the newest save was made in a fight. */
  newestPeaceful(): SlotEntry | undefined {
    const own = this.ofThisLife();
    return own[0]?.info?.inBattle ? own.find(({ info }) => !info?.inBattle) : undefined;
  }

  /** The slot for the quick-load key: the character's quick save, or else their newest save. */
  quickSlot(): number {
    const own = this.ofThisLife();
    return (own.find((entry) => ownKindOf(entry) === 'quick') ?? own[0])?.slot ?? QUICK_SAVE_SLOT;
  }

  /** Loads a save into the running game's sections. Throws if it cannot be played. */
  restore(save: Save): void {
    const missing = this.sections.load(save.sections);
    this.lastSave = save.info;
    this.missing = missing.map(({ section }) => section);
    if (!missing.some(({ isNew }) => isNew) || this.usesExternalStore) return;
    try {
      this.slots.keep(save);
    } catch (error) {
      console.warn('[save] the save could not be marked:', error);
    }
  }
}

/** The only instance. */
export const saveGame = new SaveGame(pageStorage, saveSections);
