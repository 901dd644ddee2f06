/** The parts of the game that live while one is in the world: what each has to save, and to undo at the end. */

import type { SaveSection } from '../core/saveSection';

export interface Feature {
  readonly section?: SaveSection;
  readonly sections?: readonly SaveSection[];
  end?(): void;
}

export class Features {
  readonly #all: Feature[] = [];

  add<Added extends Feature>(feature: Added): Added {
    this.#all.push(feature);
    return feature;
  }

  get sections(): readonly SaveSection[] {
    return this.#all.flatMap(({ section, sections = [] }) => (section ? [section] : sections));
  }

  /** The latest ends first: it may need those that were there before it. */
  end(): void {
    for (const feature of this.#all.splice(0).reverse()) feature.end?.();
  }
}
