/** The sections of a save. Each feature registers its own. */

import { recordOf, recordsOf } from '../../core/loose';
import type { Json, SaveSection, TimePaths } from '../../core/saveSection';
import type { Unread } from '../../core/schema';

export type SaveBody = { readonly [section: string]: Json };

/** The part of a save with data that its sections could not read, by section. */
const UNREAD = 'unread';

function readUnread(raw: unknown): Map<string, Unread[]> {
  const entries = Object.entries(recordOf(raw)).map(([section, parts]) => {
    const whole = recordsOf(parts).flatMap(({ at, raw }) =>
      Array.isArray(at) && at.every((name) => typeof name === 'string') ? [{ at, raw }] : [],
    );
    return [section, whole] as const;
  });
  return new Map(entries);
}

/** Data that is missing in the game after loading, although the save still has it. */
export interface Missing {
  readonly section: string;
  /** False if an earlier load of this save has reported it already. */
  readonly isNew: boolean;
}

/**
 * No data of a loaded save is ever lost:
 * - Unknown sections are written back unchanged.
 * - So is a section that failed to load; its feature starts empty, and is not saved.
 * - Parts that a section could not read stay in the save, and are tried again at the next load.
 */
export class SaveSections {
  private readonly sections = new Map<string, SaveSection>();
  private untouched: SaveBody = {};
  /** Also has sections that failed to load, but without parts: their data is in `untouched`. */
  private unread = new Map<string, Unread[]>();

  /** Returns the unregister function, for scenes that end. */
  register(section: SaveSection): () => void {
    if (this.sections.has(section.key) || section.key === UNREAD)
      throw new Error(`[save] two sections are called ${section.key}`);
    this.sections.set(section.key, section);
    return () => this.sections.delete(section.key);
  }

  /** Another game starts, which must not get data of the previous save. */
  begin(): void {
    this.untouched = {};
    this.unread.clear();
  }

  /** Paths of the times in each section. */
  moments(): ReadonlyMap<string, TimePaths> {
    return new Map([...this.sections].map(([key, { moments }]) => [key, moments]));
  }

  /** The complete save, or only the given sections with their unreadable parts. */
  write(only?: readonly string[]): SaveBody {
    const isAsked = ([key]: readonly [string, unknown]) => !only || only.includes(key);
    const body: Record<string, Json> = {};
    for (const [key, section] of [...this.sections].filter(isAsked)) body[key] = section.write();
    Object.assign(body, Object.fromEntries(Object.entries(this.untouched).filter(isAsked)));
    const unread = [...this.unread].filter(isAsked);
    if (unread.length > 0) body[UNREAD] = Object.fromEntries(unread) as unknown as Json;
    return body;
  }

  /**
   * Loads all sections in the order of their registration, then calls `loaded` of each. Returns what could not be read:
   * failed sections at every load, single parts only at the first. Throws if a required section fails.
   */
  load(body: SaveBody): readonly Missing[] {
    const untouched = Object.entries(body).filter(([key]) => !this.sections.has(key) && key !== UNREAD);
    const before = readUnread(body[UNREAD]);
    this.unread = new Map([...before].filter(([key]) => !this.sections.has(key)));
    const missing: Missing[] = [];
    for (const section of this.sections.values()) {
      const { key } = section;
      const part = Object.hasOwn(body, key) ? body[key] : undefined;
      const known = before.get(key) ?? [];
      const unread = [...known];
      try {
        section.load(part, unread);
        const isNew = unread.some(
          ({ raw, isUnknown }) => !isUnknown && !known.some((old) => old.raw === raw),
        );
        if (isNew) missing.push({ section: key, isNew });
        if (unread.length > 0) this.unread.set(key, unread);
      } catch (error) {
        if (section.isRequired) throw error;
        console.error(`[save] the section ${key} could not be loaded:`, error);
        missing.push({ section: key, isNew: !before.has(key) });
        this.unread.set(key, known);
        if (part !== undefined) untouched.push([key, part]);
        section.load(undefined);
      }
    }
    this.untouched = Object.fromEntries(untouched);
    for (const section of this.sections.values()) {
      try {
        section.loaded?.();
      } catch (error) {
        console.error(`[save] the section ${section.key} could not join the others:`, error);
      }
    }
    return missing;
  }
}

/** The sections of the running game. */
export const saveSections = new SaveSections();
