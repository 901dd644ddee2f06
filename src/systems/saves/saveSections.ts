/** The sections that make a save: each feature registers its own, and the save is what they write. */

import { isRecord, recordOf, recordsOf } from '../../core/loose';
import type { Json, Moments, SaveSection } from '../../core/saveSection';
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

/**
 * Nothing of a loaded save is lost, whatever this build makes of it:
 * - Sections that this build does not have are written back as they were.
 * - So is a section whose loading failed; its feature starts as new, and is not saved.
 * - What a section left out stays in the save beside it, and is tried again at the next loading.
 */
export class SaveSections {
  private readonly sections = new Map<string, SaveSection>();
  private untouched: SaveBody = {};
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
  moments(): ReadonlyMap<string, Moments> {
    return new Map([...this.sections].map(([key, { moments }]) => [key, moments]));
  }

  write(): SaveBody {
    const body: Record<string, Json> = {};
    for (const section of this.sections.values()) body[section.key] = section.write();
    Object.assign(body, this.untouched);
    const unread = [...this.unread].filter(([, parts]) => parts.length > 0);
    if (unread.length > 0) body[UNREAD] = Object.fromEntries(unread) as unknown as Json;
    return body;
  }

  /** Hands every section its part, in the order of registering. Returns the sections that could not be loaded. */
  load(body: SaveBody): readonly string[] {
    const untouched = Object.entries(body).filter(([key]) => !this.sections.has(key) && key !== UNREAD);
    this.unread = readUnread(isRecord(body[UNREAD]) ? body[UNREAD] : {});
    const failed: string[] = [];
    for (const section of this.sections.values()) {
      const { key } = section;
      const part = Object.hasOwn(body, key) ? body[key] : undefined;
      const unread = this.unread.get(key) ?? [];
      this.unread.set(key, unread);
      try {
        section.load(part, unread);
      } catch (error) {
        console.error(`[save] the section ${key} could not be loaded:`, error);
        failed.push(key);
        if (part !== undefined) untouched.push([key, part]);
        section.load(undefined);
      }
    }
    this.untouched = Object.fromEntries(untouched);
    return failed;
  }
}

/** The sections of the game that is played on this page. */
export const saveSections = new SaveSections();
