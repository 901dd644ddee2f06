/** A part of the card table's window that folds away: what it shows next is the window's choice. */

import type { ComponentChildren } from 'preact';
import { t } from '../words';
import './gambit.css';

const PRESSES = ['Enter', ' '];

/** `toggle` is told which section is to be open from now on, or shut. */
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
          // By which the light finds it: arrows and pads go from one such control to the next.
          tabIndex={0}
          data-focus={`fold-${id}`}
          title={t(open ? 'cards.table.fold.hide' : 'cards.table.fold.show')}
          onClick={press}
          onKeyDown={(event) => {
            if (!PRESSES.includes(event.key)) return;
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
