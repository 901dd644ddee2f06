/** The button that moves only some pieces of a stack. */

import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { KeyButton } from '../parts/keyPrompt';
import { t } from '../words';

/**
 * Draws the button for splitting a stack and leaves the work to `onPress`. It is disabled without
 * an item and for a count of 1.
 */
export function SplitButton(props: { readonly item: ItemRecord | null | undefined; onPress(): void }) {
  const { item, onPress } = props;
  return (
    <KeyButton
      does="split"
      aside
      disabled={!item || countOf(item) === 1}
      label={t('gear.some')}
      onPress={onPress}
    />
  );
}
