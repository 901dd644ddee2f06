/** The sections that make a save: each feature registers its own, and the save is what they write. */

import type { Json, Moments, SaveSection } from '../../core/saveSection';

export type SaveBody = { readonly [section: string]: Json };

export class SaveSections {
  private readonly sections = new Map<string, SaveSection>();
  /** What the loaded save held for features that this build does not have: written back as it was. */
  private unknown: SaveBody = {};

  /** Answers the function that takes the section out again, for a scene that ends. */
  register(section: SaveSection): () => void {
    if (this.sections.has(section.key)) throw new Error(`[save] two sections are called ${section.key}`);
    this.sections.set(section.key, section);
    return () => this.sections.delete(section.key);
  }

  /** Where each section keeps moments. */
  moments(): ReadonlyMap<string, Moments> {
    return new Map([...this.sections].map(([key, { moments }]) => [key, moments]));
  }

  write(): SaveBody {
    const body: Record<string, Json> = { ...this.unknown };
    for (const section of this.sections.values()) body[section.key] = section.write();
    return body;
  }

  /** Hands every section its part, in the order of registering. One that fails starts as new. */
  load(body: SaveBody): void {
    this.unknown = Object.fromEntries(Object.entries(body).filter(([key]) => !this.sections.has(key)));
    for (const section of this.sections.values()) {
      try {
        section.load(Object.hasOwn(body, section.key) ? body[section.key] : undefined);
      } catch (error) {
        console.error(`[save] the section ${section.key} could not be read and starts as new:`, error);
        section.load(undefined);
      }
    }
  }
}

/** The sections of the game that is played on this page. */
export const saveSections = new SaveSections();
