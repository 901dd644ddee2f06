/** Picks a folder: the usual places on the left, the folders of the one that is open on the right. */

import type { Folder, FolderListing } from '../folders';
import { make, openLayer } from './layer';

export interface FolderPickerOptions {
  readonly title: string;
  readonly message: string;
  readonly places: readonly Folder[];
}

/** Asks the shell for the folders inside a folder. */
export type ListFolder = (folder: string) => Promise<FolderListing>;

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
    const path = make(doc, 'output', { class: 'path' });
    const folders = make(doc, 'div', { class: 'folders', role: 'group', 'aria-label': 'Folders' });
    const up = button('Up', { class: 'small' }, () => {});
    const choose = button('Choose this folder', { class: 'primary' }, () => answer(open));

    async function show(folder: string): Promise<void> {
      open = folder;
      // Both marks keep the slashes of the path in order while its end stays in sight.
      path.textContent = `\u200e${folder}\u200e`;
      // Above all drives there is nothing to choose.
      choose.disabled = folder === '';
      folders.replaceChildren(make(doc, 'p', {}, 'Looking'));
      const listing = await list(folder);
      if (open !== folder) return;
      up.disabled = listing.parent === null;
      up.onclick = () => void show(listing.parent ?? folder);
      const rows = listing.folders.map((entry) => button(entry.name, {}, () => void show(entry.path)));
      const note = listing.problem ?? (rows.length === 0 ? 'No folders in here.' : null);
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
        { class: 'box picker', role: 'dialog', 'aria-labelledby': 'message' },
        make(doc, 'h1', { id: 'message' }, options.title),
        make(doc, 'p', {}, options.message),
        make(doc, 'div', { class: 'row' }, up, path),
        make(
          doc,
          'div',
          { class: 'panes' },
          make(doc, 'nav', { 'aria-label': 'Places' }, ...places),
          folders,
        ),
        make(
          doc,
          'footer',
          {},
          choose,
          button('Cancel', {}, () => answer(null)),
        ),
      ),
    );
    if (options.places[0]) void show(options.places[0].path);
  });
}
