/** Buttons that move items between the player and another place. */

import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { KeyButton } from '../parts/keyPrompt';
import { t } from '../words';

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

/** Takes everything from a container. The key that opens one does so, too. */
export function TakeAllButton(props: {
  readonly looting: boolean | undefined;
  readonly items: readonly ItemRecord[];
  onPress(): void;
}) {
  const { looting, items, onPress } = props;
  return (
    <KeyButton
      does="all"
      also={looting ? 'KeyE' : null}
      disabled={items.length === 0}
      label={t('gear.takeAll')}
      onPress={onPress}
    />
  );
}
