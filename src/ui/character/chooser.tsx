/** A list of cards at one side, and the details of the focused entry at the other. */

import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { createPortal } from 'preact/compat';
import { useContext, useLayoutEffect } from 'preact/hooks';
import { ListPlace } from '../parts/listPlace';
import { Section } from '../parts/rows';
import { focusFirst } from '../parts/window';

export interface ChooserProps<Entry extends object | number> {
  readonly entries: readonly Entry[];
  readonly keyOf: (entry: Entry) => string;
  /** The entry that has the focus at first. */
  readonly chosen?: Entry | undefined;
  readonly card: (entry: Entry) => ComponentChildren;
  /** What a screen reader says of a card that has only a picture. */
  readonly label?: (entry: Entry) => string;
  readonly about: (entry: Entry) => ComponentChildren;
  /** Each has a column of its own, with its title as the head. */
  readonly groups?: readonly { readonly title: string; readonly has: (entry: Entry) => boolean }[];
  /** More cards after the entries. */
  readonly children?: ComponentChildren;
  /** Minimum width of a card in rem. */
  readonly width?: number;
  onChoose(entry: Entry): void;
}

export function Chooser<Entry extends object | number>(props: ChooserProps<Entry>) {
  const { entries, keyOf, card, about, onChoose, width = 8 } = props;
  const first: Entry = props.chosen ?? entries[0]!;
  const focused = useSignal<Entry>(first);
  const list = useContext(ListPlace);
  useLayoutEffect(() => {
    if (!list) return;
    // Entries that move to the list lose the focus.
    focusFirst(list);
    document.activeElement?.scrollIntoView({ block: 'nearest' });
  }, [list]);
  const cardOf = (entry: Entry) => (
    <button
      key={keyOf(entry)}
      type="button"
      class="choosable card"
      data-first={entry === first ? '' : undefined}
      data-tells=""
      aria-label={props.label?.(entry)}
      onFocus={() => (focused.value = entry)}
      onClick={() => onChoose(entry)}
    >
      {card(entry)}
    </button>
  );
  const choices = (
    <div class="choices">
      {props.groups && (
        <div class="groups">
          {props.groups.map(({ title, has }) => (
            <div key={title}>
              <Section title={title} />
              {entries.filter(has).map(cardOf)}
            </div>
          ))}
        </div>
      )}
      <div class="cards" style={{ '--card-width': `${width}rem` }}>
        {!props.groups && entries.map(cardOf)}
        {props.children}
      </div>
    </div>
  );
  return (
    <div class="chooser">
      <div class="about">{about(focused.value)}</div>
      {list ? createPortal(choices, list) : choices}
    </div>
  );
}
