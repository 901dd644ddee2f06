/** Collects the features of a running game, with their save sections and cleanup. */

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

  /** In reverse order, as later features may use earlier ones. */
  end(): void {
    for (const feature of this.#all.splice(0).reverse()) feature.end?.();
  }
}
