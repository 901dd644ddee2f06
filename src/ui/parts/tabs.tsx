import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { KeyPrompt } from './keyPrompt';
import { onTabStep } from './uiKeys';

export interface Tab<Id extends string> {
  readonly id: Id;
  readonly label: string;
  readonly picture?: ComponentChildren;
}

export interface TabsProps<Id extends string> {
  readonly list: readonly Tab<Id>[];
  readonly active: Id;
  /** For narrow rows: tabs with a picture have their label only as a tooltip. */
  readonly hidesLabels?: boolean;
  onSelect(id: Id): void;
}

/**
 * Page Up and Page Down, or the pad's shoulder buttons, switch the tabs of the window that contains
 * `element`.
 */
export function useTabSteps<Id extends string>(
  element: { readonly current: HTMLElement | null },
  tabs: TabsProps<Id> | undefined,
): void {
  // Updated here and not only by rendering, so that two quick steps move by two tabs.
  const at = useRef(0);
  const latest = useRef(tabs);
  latest.current = tabs;
  at.current = tabs?.list.findIndex(({ id }) => id === tabs.active) ?? 0;
  useEffect(
    () =>
      onTabStep((step) => {
        const { current } = latest;
        // Windows under another one ignore the keys.
        if (!current || element.current?.closest('[inert]')) return;
        const { length } = current.list;
        at.current = (at.current + step + length) % length;
        current.onSelect(current.list[at.current]!.id);
      }),
    [element],
  );
}

/** Switched by clicks, Page Up and Page Down, or the pad's shoulder buttons. */
export function Tabs<Id extends string>(props: TabsProps<Id>) {
  const { list, active, hidesLabels, onSelect } = props;
  const row = useRef<HTMLDivElement>(null);
  useTabSteps(row, props);
  return (
    <div class="tabs" role="tablist" ref={row}>
      <KeyPrompt does="pageBefore" />
      {list.map(({ id, label, picture }) => (
        <button
          key={id}
          type="button"
          role="tab"
          class="choosable"
          tabIndex={-1}
          aria-selected={id === active}
          {...(picture && hidesLabels ? { title: label, 'aria-label': label } : {})}
          onClick={() => onSelect(id)}
        >
          {picture}
          {picture && hidesLabels ? '' : label}
        </button>
      ))}
      <KeyPrompt does="pageAfter" />
    </div>
  );
}
