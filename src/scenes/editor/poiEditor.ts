/**
 * State of the editor for player-made places: the places, the selection, and functions that change or delete.
 */

import { Emitter } from '../../core/emitter';
import type { Poi, PoiEdit, PoiEntry, PoiPart, PoiSelection } from '../../rules/property/poi';
import { t } from '../../text/textManager';

export interface EditorNotice {
  readonly text: string;
  readonly tone: 'good' | 'bad';
}

export class PoiEditor {
  readonly #entries = new Map<string, PoiEntry>();
  selection: PoiSelection | null = null;
  notice: EditorNotice | null = null;
  readonly edited = new Emitter<[entry: PoiEntry, edit: PoiEdit]>();

  get entries(): readonly PoiEntry[] {
    return [...this.#entries.values()];
  }

  entryOf(id: string): PoiEntry | null {
    return this.#entries.get(id) ?? null;
  }

  /** Adds a new place, or one from an earlier session. */
  add(poi: Poi, state: PoiEntry['state']): PoiEntry {
    const entry: PoiEntry = { poi, state, saved: state === 'kept' };
    this.#entries.set(poi.id, entry);
    return entry;
  }

  select(id: string, part: string | null = null, light: number | null = null): void {
    this.selection = { id, part, light };
    this.notice = null;
  }

  get selectedPart(): PoiPart | null {
    const { id = '', part = null } = this.selection ?? {};
    return this.entryOf(id)?.poi.parts.find(({ key }) => key === part) ?? null;
  }

  edit(id: string, edit: PoiEdit, change: (poi: Poi) => void): void {
    const entry = this.entryOf(id);
    if (!entry) return;
    change(entry.poi);
    this.edited.emit(entry, edit);
  }

  /** Deletes the selection. A stored place is not deleted by this: it has to be retired. */
  deleteSelection(): void {
    const { selection } = this;
    if (!selection) return;
    const { id, part, light } = selection;
    const entry = this.entryOf(id);
    if (part !== null) {
      this.edit(id, 'part', (poi) => {
        poi.parts = poi.parts.filter(({ key }) => key !== part);
      });
      this.select(id);
    } else if (light !== null) {
      this.edit(id, 'light', (poi) => {
        poi.lights.splice(light, 1);
      });
      this.select(id);
    } else if (entry?.state === 'new' && !entry.saved) this.take(id);
    else this.notice = { text: t('poi.editor.deleteSaved'), tone: 'bad' };
  }

  /** Removes a place from the world. */
  take(id: string): void {
    const entry = this.entryOf(id);
    if (!entry) return;
    this.#entries.delete(id);
    if (this.selection?.id === id) this.selection = null;
    this.edited.emit(entry, 'whole');
  }
}
