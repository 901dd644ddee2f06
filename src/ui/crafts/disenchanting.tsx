/** The enchanting table: breaks down enchanted pieces of the player's own make. Takes two presses. */

import { useSignal } from '@preact/signals';
import { disenchant, type Essence, essenceIn, essenceRoom } from '../../rules/crafts/disenchant';
import type { Bench } from '../../rules/crafts/making';
import { hasPath } from '../../rules/crafts/paths';
import type { ItemRecord } from '../../rules/items/item';
import { itemId } from '../inventory/itemRow';
import { itemName } from '../inventory/itemWords';
import { ActionRow } from '../parts/rows';
import { t } from '../words';

export function Disenchanting(props: {
  readonly bench: Bench;
  /** Runs `act` after a short delay. */
  wait(act: () => void): void;
  showMessage(line: string): void;
}) {
  const { bench, wait, showMessage } = props;
  const { work, maker, fee } = bench;
  const armed = useSignal<ItemRecord | null>(null);
  const pieces = maker.items.filter((item) => essenceIn(item, work));
  const isDouble = hasPath(work, 'disenchanter');
  const textOf = (left: Essence) =>
    t(isDouble ? 'prof.page.enchant.givesTwo' : 'prof.page.enchant.gives', { ...left });
  const press = (item: ItemRecord) => {
    const room = essenceRoom(maker);
    if (essenceIn(item, work)!.essence > room) {
      showMessage(t('prof.page.enchant.full', { n: room }));
      return;
    }
    if (armed.value !== item) {
      armed.value = item;
      return;
    }
    armed.value = null;
    if (maker.gold < fee) {
      showMessage(t('prof.page.purse.enchanter', { fee, have: maker.gold }));
      return;
    }
    showMessage(t('prof.page.enchant.busy'));
    wait(() => {
      const left = disenchant(maker, item, work, fee);
      if (left) showMessage(textOf(left));
    });
  };
  return (
    <div class="rows">
      {pieces.length === 0 && <p class="nothing">{t('prof.page.enchant.none')}</p>}
      {pieces.map((item) => (
        <ActionRow
          key={itemId(item)}
          label={itemName(item)}
          note={textOf(essenceIn(item, work)!)}
          value={t(armed.value === item ? 'prof.page.enchant.armed' : 'prof.page.enchant.go')}
          onPress={() => press(item)}
        />
      ))}
    </div>
  );
}
