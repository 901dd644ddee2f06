import { useEffect } from 'preact/hooks';
import { KeyPrompt } from './keyPrompt';
import { onTabStep } from './uiKeys';

export interface Tab<Id extends string> {
  readonly id: Id;
  readonly label: string;
}

/** Turned with a press, with Page Up and Page Down, or with the pad's shoulder buttons. */
export function Tabs<Id extends string>(props: {
  readonly list: readonly Tab<Id>[];
  readonly active: Id;
  onSelect(id: Id): void;
}) {
  const { list, active, onSelect } = props;
  useEffect(() =>
    onTabStep((step) => {
      const at = list.findIndex(({ id }) => id === active);
      onSelect(list[(at + step + list.length) % list.length]!.id);
    }),
  );
  return (
    <div class="tabs" role="tablist">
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
