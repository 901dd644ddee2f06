import { t } from '../words';
import { ActionRow } from './rows';
import { Window } from './window';
import { showWindow } from './windowStack';

/** Shows a list to choose one entry from. Returns the function that closes it. Closing it chooses nothing. */
export function pickFromList(
  labels: readonly string[],
  onChoice: (index: number) => void,
  title: string = t('pick.title'),
  /** Has the focus. */
  chosen = 0,
  /** As for `showWindow`. */
  mayComeUnasked = false,
): () => void {
  const content = (close: () => void) => (
    <Window title={title} size="small" onClose={close}>
      {labels.map((label, index) => (
        <ActionRow
          // Two entries can have the same label.
          key={index}
          label={label}
          first={index === chosen}
          onPress={() => {
            close();
            onChoice(index);
          }}
        />
      ))}
    </Window>
  );
  return showWindow(content, undefined, { mayComeUnasked });
}
