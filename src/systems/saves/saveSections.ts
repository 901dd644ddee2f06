/** The sections that make a save: each feature registers its own, and the save is what they write. */

import { recordOf, recordsOf } from '../../core/loose';
import type { Json, SaveSection, TimePaths } from '../../core/saveSection';
import type { Unread } from '../../core/schema';

export type SaveBody = { readonly [section: string]: Json };

/** The part of a save that holds what its sections could not read, by section. */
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

/** What the player misses after loading, although the save still has it. */
export interface Missing {
  readonly section: string;
  /** This save was the first in which it could not be read. */
  readonly isNew: boolean;
}

/**
 * Nothing of a loaded save is lost, whatever this build makes of it:
 * - Sections that this build does not have are written back as they were.
 * - So is a section whose loading failed; its feature starts as new, and is not saved.
 * - What a section left out stays in the save beside it, and is tried again at the next loading.
 */
export class SaveSections {
  private readonly sections = new Map<string, SaveSection>();
  private untouched: SaveBody = {};
  /** Sections that failed are in it as well, without parts: they are in `untouched` whole. */
  private unread = new Map<string, Unread[]>();

  /** Returns the function that removes the section, for a scene that ends. */
  register(section: SaveSection): () => void {
    if (this.sections.has(section.key) || section.key === UNREAD)
      throw new Error(`[save] two sections are called ${section.key}`);
    this.sections.set(section.key, section);
    return () => this.sections.delete(section.key);
  }

  /** Another game begins: nothing of the last one's save goes into its own. */
  begin(): void {
    this.untouched = {};
    this.unread.clear();
  }

  /** Where each section keeps moments. */
  moments(): ReadonlyMap<string, TimePaths> {
    return new Map([...this.sections].map(([key, { moments }]) => [key, moments]));
  }

  /** The whole save, or the sections with these keys and what could not be read of them. */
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
   * Hands every section its part, in the order of registering, and then tells all of them so. Returns what could not be
   * read: a section that failed each time, single things only the first time. Throws if a required section fails.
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

/** The sections of the game that is played on this page. */
export const saveSections = new SaveSections();
