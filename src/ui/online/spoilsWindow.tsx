/** After a duel for gear: the winner claims one piece of the loser's. */

import type { ItemRecord } from '../../rules/items/item';
import { ItemRow, itemId } from '../inventory/itemRow';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import '../inventory/inventory.css';

/** Closing it claims nothing. */
export const showSpoils = (
  name: string,
  gear: readonly ItemRecord[],
  claim: (item: ItemRecord) => void,
): (() => void) =>
  showWindow(
    (close) => (
      <Window
        title={t('duel.spoils', { name })}
        size="middle"
        onClose={close}
        closeLabel={t('duel.claimNothing')}
      >
        {gear
          .toSorted((a, b) => b.value - a.value)
          .map((item) => (
            <ItemRow
              key={itemId(item)}
              item={item}
              value={t('market.worth', { money: t('trade.price', { gold: item.value }) })}
              onPress={() => {
                close();
                claim(item);
              }}
            />
          ))}
        {gear.length === 0 && <p class="nothing">{t('gear.nothing')}</p>}
      </Window>
    ),
    undefined,
    // A friend's journey must not cost the winner their prize.
    { mayComeUnasked: true, staysOnJourneys: true },
  );
