/** The enchanting table: pieces of one's own make that hold enough to break, twice pressed and gone. */

import { useSignal } from '@preact/signals';
import { disenchant, essenceIn } from '../../rules/crafts/disenchant';
import type { Bench } from '../../rules/crafts/making';
import { hasPath } from '../../rules/crafts/paths';
import type { ItemRecord } from '../../rules/items/item';
import { itemId } from '../inventory/itemRow';
import { itemName } from '../inventory/itemWords';
import { ActionRow } from '../parts/rows';
import { t } from '../words';

export function Disenchanting({ bench, tell }: { readonly bench: Bench; tell(line: string): void }) {
  const { work, maker, fee } = bench;
  const armed = useSignal<ItemRecord | null>(null);
  const pieces = maker.items.filter((item) => essenceIn(item, work));
  const press = (item: ItemRecord) => {
    if (armed.value !== item) {
      armed.value = item;
      return;
    }
    armed.value = null;
    const left = disenchant(maker, item, work, fee);
    tell(left ? essenceText(left, false) : t('prof.page.purse.enchanter', { fee, have: maker.gold }));
  };
  const isDouble = hasPath(work, 'disenchanter');
  return (
    <div class="rows">
      {pieces.length === 0 && <p class="nothing">{t('prof.page.enchant.none')}</p>}
      {pieces.map((item) => (
        <ActionRow
          key={itemId(item)}
          label={itemName(item)}
          note={essenceText(essenceIn(item, work)!, isDouble)}
          value={t(armed.value === item ? 'prof.page.enchant.armed' : 'prof.page.enchant.go')}
          onPress={() => press(item)}
        />
      ))}
    </div>
  );
}

const essenceText = (left: NonNullable<ReturnType<typeof essenceIn>>, isDouble: boolean): string =>
  t(isDouble ? 'prof.page.enchant.givesTwo' : 'prof.page.enchant.gives', { ...left });
