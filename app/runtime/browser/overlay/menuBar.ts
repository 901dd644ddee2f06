import { openLayer } from './layer';
import { make } from './make';

/** A menu for the page: only texts. The shell has the actions. */
export interface MenuView {
  readonly label: string;
  readonly items: readonly ({
    readonly label: string;
    readonly keys: string;
    readonly checked: boolean | null;
  } | null)[];
}

/** Resolves with the indices of the menu and the entry, or null if the player closed it. */
export function menuBar(menus: readonly MenuView[]): Promise<readonly [number, number] | null> {
  return new Promise((resolve) => {
    const closed = new AbortController();
    const answer = (choice: readonly [number, number] | null) => {
      closed.abort();
      layer.close();
      resolve(choice);
    };
    const layer = openLayer('menu', () => answer(null));
    // The player closes the window: the question about unsaved progress comes after the menu.
    addEventListener('beforeunload', () => answer(null), closed);
    const { doc } = layer;
    const columns = menus.map(({ label, items }, menu) => {
      const rows = items.map((item, place) => {
        if (!item) return make(doc, 'hr');
        const tick = item.checked === null ? '' : item.checked ? '✓' : '';
        const role = item.checked === null ? { role: 'menuitem' } : { role: 'menuitemcheckbox' };
        const attributes = {
          ...role,
          ...(item.checked === null ? {} : { 'aria-checked': String(item.checked) }),
        };
        const row = make(
          doc,
          'button',
          attributes,
          make(doc, 'span', { class: 'tick' }, tick),
          make(doc, 'span', {}, item.label),
          make(doc, 'kbd', {}, item.keys),
        );
        row.addEventListener('click', () => answer([menu, place]));
        return row;
      });
      return make(doc, 'div', { role: 'menu', 'aria-label': label }, make(doc, 'h2', {}, label), ...rows);
    });
    doc.body.append(make(doc, 'section', { class: 'bar' }, ...columns));
    doc.body.addEventListener('click', (event) => {
      if (event.target === doc.body) answer(null);
    });
    doc.querySelector('button')?.focus({ focusVisible: true } as FocusOptions);
  });
}
