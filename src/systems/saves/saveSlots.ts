/**
 * Save slots in the page's storage. A slot has the save, a short summary for the list, and a screenshot. Summary and
 * screenshot contain the stamp of their save; if it does not match, they are replaced or ignored.
 */

import { isRecord, numberOf, textOf } from '../../core/loose';
import { SAVE_INFO_PREFIX, SAVE_PREFIX, SAVE_SHOT_PREFIX } from '../../core/shell';
import type { PageStorage } from '../pageStorage';
import type { SaveBody } from './saveSections';
import { readShotStamp } from './thumbnail';

/** Quick save of the first character. Those of others have higher numbers. */
export const QUICK_SAVE_SLOT = 0;
/** First slot for quick saves of other characters. Autosaves have higher slots, the player's own saves lower ones. */
export const FIRST_OTHER_QUICK_SLOT = 501;

/** Increase it only if older builds cannot read the save any more. Sections handle their own changes. */
export const SAVE_FORMAT = 1;

export interface SaveSummary {
  /** The character's name. */
  readonly name: string;
  readonly level: number;
  readonly place: string;
  readonly gold: number;
  /** Game minutes since the first midnight of the calendar. */
  readonly minutes: number;
  /** Id of the character; missing in old saves. */
  readonly life?: string;
  /** The character's face; missing in old saves. */
  readonly looks?: Looks;
  /** Seconds that this character has been played. */
  readonly played?: number;
  /** The player was in a fight. */
  readonly inBattle?: true;
}

export interface Looks {
  readonly race: string;
  readonly gender: 'female' | 'male';
  readonly face: number;
  /** Has the skin of a vampire. */
  readonly isPale?: true;
}

export interface SaveInfo extends SaveSummary {
  /** Unique id of this save. */
  readonly stamp: string;
  /** Time of the save in milliseconds since 1970. */
  readonly savedAt: number;
  /** An autosave. */
  readonly byItself?: true;
  /** Written by the quick-save key. In slot 0, saves of earlier versions are quick saves without this mark. */
  readonly quick?: true;
  /** Must not be replaced automatically: it is from another computer, or some of its data could not be read. */
  readonly kept?: true;
  /** The player's name for the save. */
  readonly title?: string;
}

/** Maximum length of a save's name. */
export const MAX_TITLE_LENGTH = 60;

export interface Save {
  readonly format: number;
  readonly info: SaveInfo;
  readonly sections: SaveBody;
}

/** Why a save cannot be played. The save itself is not changed. */
export type SaveFault = 'missing' | 'cut' | 'later' | 'foreign';

/** A new save with the current time. */
export function newSave(
  summary: Omit<SaveInfo, 'stamp' | 'savedAt'>,
  sections: SaveBody,
  savedAt: number,
): Save {
  return { format: SAVE_FORMAT, info: { ...summary, stamp: newStamp(savedAt), savedAt }, sections };
}

export type SaveAnswer =
  { readonly ok: true; readonly save: Save } | { readonly ok: false; readonly fault: SaveFault };

export interface SlotEntry {
  readonly slot: number;
  /** Undefined if the save cannot be read. */
  readonly info: SaveInfo | undefined;
  readonly fault?: SaveFault;
}

/** Saves that the game writes and may replace automatically. A save that the player has named is neither. */
export type OwnKind = 'quick' | 'auto';

export function ownKindOf({ slot, info }: SlotEntry): OwnKind | null {
  if (!info || info.kept || info.title !== undefined) return null;
  // The player has copied it there by hand, as a backup.
  if (slot !== QUICK_SAVE_SLOT && slot < FIRST_OTHER_QUICK_SLOT) return null;
  if (info.byItself) return 'auto';
  return info.quick || slot === QUICK_SAVE_SLOT ? 'quick' : null;
}

export class SaveSlots {
  /** Slots whose save is still being written. */
  private readonly writing = new Set<number>();
  /** Date of the newest save that was listed or written. */
  private latest = 0;

  constructor(
    private readonly storage: PageStorage,
    private readonly now: () => number = Date.now,
  ) {}

  /** Writes a save. Throws if the storage is full; the old save then stays. */
  write(
    slot: number,
    summary: SaveSummary,
    sections: SaveBody,
    mark: { readonly quick?: true } = {},
  ): SaveInfo {
    const save = newSave({ ...summary, ...mark }, sections, this.nextDate());
    this.put(slot, save);
    return save.info;
  }

  /** Writes an autosave without blocking a frame. The slot counts as used until it is written. */
  async writeLater(slot: number, summary: SaveSummary, sections: SaveBody): Promise<SaveInfo> {
    const save = newSave({ ...summary, byItself: true }, sections, this.nextDate());
    // Convert it to text immediately, as the game continues and changes the sections.
    const text = JSON.stringify(save);
    this.writing.add(slot);
    try {
      await setLater(this.storage, SAVE_PREFIX + slot, text);
      await setLater(this.storage, SAVE_INFO_PREFIX + slot, JSON.stringify(save.info));
    } finally {
      this.writing.delete(slot);
    }
    return save.info;
  }

  /** Later than all saves, even if the computer's clock was put back: the newest one is continued. */
  private nextDate(): number {
    this.latest = Math.max(this.now(), this.latest + 1);
    return this.latest;
  }

  /** Puts an existing save into a slot unchanged. */
  put(slot: number, save: Save): void {
    this.storage.setItem(SAVE_PREFIX + slot, JSON.stringify(save));
    this.writeInfo(slot, save.info);
  }

  read(slot: number): SaveAnswer {
    const text = this.storage.getItem(SAVE_PREFIX + slot);
    return text === null ? { ok: false, fault: 'missing' } : readSave(text);
  }

  /** Slots with a save, even if it cannot be read. */
  private taken(): readonly number[] {
    const slots: number[] = [];
    const count = this.storage.length();
    for (let index = 0; index < count; index++) {
      const key = this.storage.key(index);
      const slot = key?.startsWith(SAVE_PREFIX) ? key.slice(SAVE_PREFIX.length) : '';
      if (/^(0|[1-9]\d{0,8})$/.test(slot)) slots.push(Number(slot));
    }
    return slots;
  }

  /** All slots with a save: newest first, unreadable ones last. */
  list(): readonly SlotEntry[] {
    const slots = this.taken();
    const ends = this.storage.saveEnds?.() ?? {};
    const entries = slots.map((slot) => this.entry(slot, ends[SAVE_PREFIX + slot]));
    entries.sort((a, b) => (b.info?.savedAt ?? -1) - (a.info?.savedAt ?? -1) || a.slot - b.slot);
    this.latest = entries[0]?.info?.savedAt ?? 0;
    return entries;
  }

  /** The newest playable save. */
  newest(): SlotEntry | undefined {
    return this.list().find(({ info }) => info);
  }

  /**
   * The entry of a slot. Compares the summary with the save itself, and creates it again after an interrupted write or
   * if the save was copied in by hand. `ends` is enough of the save to compare.
   */
  private entry(slot: number, ends?: string): SlotEntry {
    const read = () => this.storage.getItem(SAVE_PREFIX + slot) ?? '';
    const text = ends ?? read();
    const info = readSaveInfo(parse(this.storage.getItem(SAVE_INFO_PREFIX + slot) ?? ''));
    // The stamp is near the beginning of the save, which avoids reading and parsing megabytes.
    if (info && text.endsWith('}') && text.slice(0, 2000).includes(`"stamp":${JSON.stringify(info.stamp)}`)) {
      return { slot, info };
    }
    const answer = readSave(ends === undefined ? text : read());
    if (!answer.ok) return { slot, info: undefined, fault: answer.fault };
    this.writeInfo(slot, answer.save.info);
    return { slot, info: answer.save.info };
  }

  /** Whether the slot still has the save of this entry. */
  isUnchanged({ slot, info }: SlotEntry): boolean {
    return !this.writing.has(slot) && this.entry(slot).info?.stamp === info?.stamp;
  }

  /** The slot's summary without checking the save. Undefined if the slot is free or being written. */
  summary(slot: number): SaveInfo | undefined {
    if (this.writing.has(slot)) return undefined;
    return readSaveInfo(parse(this.storage.getItem(SAVE_INFO_PREFIX + slot) ?? ''));
  }

  /** The screenshot of the slot's save; undefined if there is none or it belongs to another save. */
  shot(entry: SlotEntry): string | undefined {
    const picture = this.storage.getItem(SAVE_SHOT_PREFIX + entry.slot);
    if (!picture?.startsWith('data:image/')) return undefined;
    const stamp = readShotStamp(picture);
    // A screenshot without a stamp was put there by the player.
    return stamp === undefined || stamp === entry.info?.stamp ? picture : undefined;
  }

  /**
   * Names a save; an empty name removes it. Returns false if the save cannot be read. Named saves are never replaced
   * automatically.
   */
  rename(slot: number, title: string): boolean {
    const answer = this.read(slot);
    if (!answer.ok) return false;
    const { title: _, ...info } = answer.save.info;
    const { byItself, quick, ...unmarked } = info;
    const name = title.trim().slice(0, MAX_TITLE_LENGTH);
    // The autosave that is being written to this slot would replace the named one.
    const to = this.writing.has(slot) ? this.freeSlot() : slot;
    this.put(to, { ...answer.save, info: name ? { ...unmarked, title: name } : info });
    return true;
  }

  /** Marks a save so that only the player can replace it. */
  keep({ info }: Save): void {
    const slot = this.list().find((entry) => entry.info?.stamp === info.stamp)?.slot;
    const answer = slot === undefined ? null : this.read(slot);
    if (answer?.ok) this.put(slot!, { ...answer.save, info: { ...answer.save.info, kept: true } });
  }

  remove(slot: number): void {
    for (const prefix of [SAVE_PREFIX, SAVE_INFO_PREFIX, SAVE_SHOT_PREFIX]) {
      this.storage.removeItem(prefix + slot);
    }
  }

  /** The lowest free slot; slot 0 is only for quick saves. */
  freeSlot(from = QUICK_SAVE_SLOT + 1): number {
    let slot = from;
    while (!this.isFree(slot)) slot++;
    return slot;
  }

  /** Whether an autosave is being written to the slot. */
  isWriting(slot: number): boolean {
    return this.writing.has(slot);
  }

  isFree(slot: number): boolean {
    return !this.writing.has(slot) && !this.taken().includes(slot);
  }

  private writeInfo(slot: number, info: SaveInfo): void {
    try {
      this.storage.setItem(SAVE_INFO_PREFIX + slot, JSON.stringify(info));
    } catch (error) {
      // The save itself is complete. Remove the old summary, which would be wrong; listing the slots creates a new one.
      this.storage.removeItem(SAVE_INFO_PREFIX + slot);
      console.warn(`[save] the summary of slot ${slot} could not be written:`, error);
    }
  }
}

/** Writes synchronously if the storage has no `setItemLater`. */
export async function setLater(storage: PageStorage, key: string, value: string): Promise<void> {
  if (storage.setItemLater) await storage.setItemLater(key, value);
  else storage.setItem(key, value);
}

function newStamp(savedAt: number): string {
  const [chance] = crypto.getRandomValues(new Uint32Array(1));
  return `${savedAt.toString(36)}-${chance!.toString(36)}`;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Parses any save, whatever its origin. */
export function readSave(text: string): SaveAnswer {
  const save = parse(text);
  if (save === undefined) return { ok: false, fault: 'cut' };
  if (!isRecord(save) || typeof save['format'] !== 'number') return { ok: false, fault: 'foreign' };
  if (save['format'] > SAVE_FORMAT) return { ok: false, fault: 'later' };
  const info = readSaveInfo(save['info']);
  const sections = save['sections'];
  if (!info || !isRecord(sections)) return { ok: false, fault: 'foreign' };
  return { ok: true, save: { format: save['format'], info, sections: sections as SaveBody } };
}

export function readSaveInfo(raw: unknown): SaveInfo | undefined {
  if (!isRecord(raw) || typeof raw['stamp'] !== 'string') return undefined;
  const text = (value: unknown) => textOf(value).slice(0, 200);
  return {
    stamp: raw['stamp'],
    savedAt: numberOf(raw['savedAt']),
    name: text(raw['name']),
    level: numberOf(raw['level']),
    place: text(raw['place']),
    gold: numberOf(raw['gold']),
    minutes: numberOf(raw['minutes']),
    ...(typeof raw['life'] === 'string' ? { life: text(raw['life']) } : {}),
    ...(raw['byItself'] === true ? { byItself: true } : {}),
    ...(raw['quick'] === true ? { quick: true } : {}),
    ...(raw['kept'] === true ? { kept: true } : {}),
    ...(typeof raw['title'] === 'string' ? { title: textOf(raw['title']).slice(0, MAX_TITLE_LENGTH) } : {}),
    ...(typeof raw['played'] === 'number' ? { played: Math.max(0, numberOf(raw['played'])) } : {}),
    ...(raw['inBattle'] === true ? { inBattle: true } : {}),
    ...readLooks(raw['looks']),
  };
}

function readLooks(raw: unknown): { readonly looks?: Looks } {
  if (!isRecord(raw) || typeof raw['race'] !== 'string') return {};
  const face = Math.max(0, Math.trunc(numberOf(raw['face'])));
  const gender = raw['gender'] === 'male' ? 'male' : 'female';
  return { looks: { race: raw['race'], gender, face, ...(raw['isPale'] === true ? { isPale: true } : {}) } };
}
