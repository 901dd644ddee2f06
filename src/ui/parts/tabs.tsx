import { useEffect, useRef } from 'preact/hooks';
import { KeyPrompt } from './keyPrompt';
import { onTabStep } from './uiKeys';

export interface Tab<Id extends string> {
  readonly id: Id;
  readonly label: string;
}

export interface TabsProps<Id extends string> {
  readonly list: readonly Tab<Id>[];
  readonly active: Id;
  onSelect(id: Id): void;
}

/** Page Up and Page Down, or the pad's shoulder buttons, turn the tabs of the window that `element` is in. */
export function useTabSteps<Id extends string>(
  element: { readonly current: HTMLElement | null },
  tabs: TabsProps<Id> | undefined,
): void {
  // Two quick steps turn two tabs, however late the next picture comes.
  const at = useRef(0);
  const latest = useRef(tabs);
  latest.current = tabs;
  at.current = tabs?.list.findIndex(({ id }) => id === tabs.active) ?? 0;
  useEffect(
    () =>
      onTabStep((step) => {
        const { current } = latest;
        // A window that lies under another one hears nothing.
        if (!current || element.current?.closest('[inert]')) return;
        const { length } = current.list;
        at.current = (at.current + step + length) % length;
        current.onSelect(current.list[at.current]!.id);
      }),
    [element],
  );
}

/** Turned with a press, with Page Up and Page Down, or with the pad's shoulder buttons. */
export function Tabs<Id extends string>(props: TabsProps<Id>) {
  const { list, active, onSelect } = props;
  const row = useRef<HTMLDivElement>(null);
  useTabSteps(row, props);
  return (
    <div class="tabs" role="tablist" ref={row}>
      <KeyPrompt code="PageUp" pad="Pad4" />
      {list.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          role="tab"
          class="choosable"
          tabIndex={-1}
          aria-selected={id === active}
          onClick={() => onSelect(id)}
        >
          {label}
        </button>
      ))}
      <KeyPrompt code="PageDown" pad="Pad5" />
    </div>
  );
}
