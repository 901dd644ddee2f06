/** The folder picker: the usual places at the left, the current folder's content at the right. */

import type { Folder, FolderListing } from '../folders';
import { openLayer } from './layer';
import { make } from './make';

export interface FolderPickerOptions {
  readonly title: string;
  readonly message: string;
  /** The player's own folder. */
  readonly home: string;
  readonly places: readonly Folder[];
  readonly words: Readonly<
    Record<'up' | 'choose' | 'cancel' | 'none' | 'folder' | 'folders' | 'places', string>
  >;
}

/** Requests the subfolders of a folder from the shell. */
export type ListFolder = (folder: string) => Promise<FolderListing>;

/** The path in a text that was typed or pasted. Windows copies paths with quotes around them; guides for Linux write `~`. */
export function typedPath(text: string, home: string): string {
  const path = text.trim().replace(/^"(.*)"$/, '$1');
  return path.replace(/^~(?=$|\/)/, () => home);
}

export function pickFolder(options: FolderPickerOptions, list: ListFolder): Promise<string | null> {
  return new Promise((resolve) => {
    const answer = (folder: string | null) => {
      layer.close();
      resolve(folder);
    };
    const layer = openLayer('dialog', () => answer(null));
    const { doc } = layer;
    const button = (label: string, attributes: Record<string, string>, click: () => void) => {
      const element = make(doc, 'button', attributes, label);
      element.addEventListener('click', click);
      return element;
    };

    let open: string | null = null;
    const path = make(doc, 'input', {
      class: 'path',
      'aria-label': options.words.folder,
      spellcheck: 'false',
    });
    const typed = () => typedPath(path.value, options.home);
    path.addEventListener('keydown', (event) => {
      if (event.key === 'Enter' && typed() !== '') void show(typed());
      // The arrow keys move the text cursor, not the focus.
      if (event.key !== 'Escape') event.stopPropagation();
    });
    const folders = make(doc, 'div', {
      class: 'folders',
      role: 'group',
      'aria-label': options.words.folders,
    });
    // A letter moves the focus to the next folder that begins with it.
    folders.addEventListener('keydown', ({ key, ctrlKey, altKey, metaKey }) => {
      if (key.length !== 1 || key === ' ' || ctrlKey || altKey || metaKey) return;
      const rows = [...folders.querySelectorAll('button')];
      const from = rows.indexOf(doc.activeElement as HTMLButtonElement) + 1;
      const begins = (row: HTMLElement) => row.textContent.toLowerCase().startsWith(key.toLowerCase());
      [...rows.slice(from), ...rows.slice(0, from)].find(begins)?.focus();
    });
    const up = button(options.words.up, { class: 'small' }, () => {});
    // A path may also be typed or pasted, and not opened with Enter.
    const choose = button(options.words.choose, { class: 'primary' }, () =>
      answer(path.value === open ? open : typed()),
    );
    path.addEventListener('input', () => {
      choose.disabled = typed() === '';
    });

    async function show(folder: string): Promise<void> {
      open = folder;
      path.value = folder;
      path.scrollLeft = path.scrollWidth;
      // The list of drives cannot be chosen.
      choose.disabled = folder === '';
      folders.replaceChildren(make(doc, 'p', {}, '...'));
      const listing = await list(folder);
      if (open !== folder) return;
      up.disabled = listing.parent === null;
      up.onclick = () => void show(listing.parent ?? folder);
      const rows = listing.folders.map((entry) => button(entry.name, {}, () => void show(entry.path)));
      const note = listing.problem ?? (rows.length === 0 ? options.words.none : null);
      if (listing.problem) choose.disabled = true;
      folders.replaceChildren(...(note ? [make(doc, 'p', {}, note)] : rows));
      folders.scrollTop = 0;
      (rows[0] ?? choose).focus({ preventScroll: true });
    }

    const places = options.places.map((place) => button(place.name, {}, () => void show(place.path)));
    doc.body.append(
      make(
        doc,
        'section',
        { class: 'box picker', role: 'dialog', 'aria-labelledby': 'message', 'aria-describedby': 'detail' },
        make(doc, 'h1', { id: 'message' }, options.title),
        make(doc, 'p', { id: 'detail' }, options.message),
        make(doc, 'div', { class: 'row' }, up, path),
        make(
          doc,
          'div',
          { class: 'panes' },
          make(doc, 'nav', { 'aria-label': options.words.places }, ...places),
          folders,
        ),
        make(
          doc,
          'footer',
          {},
          choose,
          button(options.words.cancel, {}, () => answer(null)),
        ),
      ),
    );
    if (options.places[0]) void show(options.places[0].path);
  });
}
