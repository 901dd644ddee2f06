/** A section of the card table's window that folds. The window decides which one is open. */

import type { ComponentChildren } from 'preact';
import { t } from '../words';
import './gambit.css';

const PRESS_KEYS = ['Enter', ' '];

/** Calls `toggle` with the section's id and whether it is to be open. */
export const foldSection =
  (toggle: (id: string, open: boolean) => void) =>
  (id: string, title: string, open: boolean, children: ComponentChildren) => {
    const press = (event: Event) => {
      event.preventDefault();
      toggle(id, !open);
    };
    return (
      <details class="corvgambit-sec" open={open}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a summary is pressed like a button */}
        <summary
          class="choosable"
          // Makes it focusable: arrow keys and pads move between such controls.
          tabIndex={0}
          data-focus={`fold-${id}`}
          title={t(open ? 'cards.table.fold.hide' : 'cards.table.fold.show')}
          onClick={press}
          onKeyDown={(event) => {
            if (!PRESS_KEYS.includes(event.key)) return;
            event.stopPropagation();
            press(event);
          }}
        >
          {title}
        </summary>
        {children}
      </details>
    );
  };
