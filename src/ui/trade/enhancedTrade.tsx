/** A shop: its goods at one side, the player's at the other, and the total. */

import { entityMaxEncumbrance } from '../../rules/combat/characterValues';
import { compareWorn } from '../../rules/items/compare';
import type { ItemRecord } from '../../rules/items/item';
import { carriedWeight } from '../../rules/items/weight';
import { enhancedSkinOn } from '../../systems/settings/uiPrefs';
import { WithArt } from '../classic/artWindow';
import { ClassicTrade } from '../classic/classicTrade';
import { SHELVES_ART } from '../classic/shelf';
import { Comparison } from '../inventory/comparison';
import { ItemRow, itemId } from '../inventory/itemRow';
import { itemLines, itemName, kilograms, rarityShown } from '../inventory/itemWords';
import { SplitButton } from '../inventory/splitButton';
import { KeyButton, KeyPrompt } from '../parts/keyPrompt';
import { Notice } from '../parts/pieces';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type TradeHost, useTrade } from './useTrade';
import '../inventory/inventory.css';
import './trade.css';

function Trade({ host, close }: { readonly host: TradeHost; readonly close: () => void }) {
  const { customer } = host;
  const { notice, staged, focused, own, nothingText, shelves, sum, priceOf, toggle, some, all, deal, leave } =
    useTrade(host, close);
  const row = (item: ItemRecord, first: boolean) => (
    <ItemRow
      key={itemId(item)}
      item={item}
      first={first}
      staged={staged.value.has(item)}
      value={t('trade.price', { gold: priceOf(item) })}
      onFocused={() => (focused.value = item)}
      onPress={() => toggle(item)}
    />
  );
  const shown = focused.value;
  return (
    <Window
      title={host.title}
      size="large"
      onClose={leave}
      footer={
        <>
          <KeyButton
            main
            does="agree"
            disabled={staged.value.size === 0}
            label={
              staged.value.size === 0
                ? t('trade.choose')
                : t(sum > 0 ? 'trade.pay' : 'trade.get', { gold: Math.abs(sum) })
            }
            onPress={deal}
          />
          {shown && (
            <span class="prompt">
              <KeyPrompt does="choose" />{' '}
              {t(staged.value.has(shown) ? 'trade.putBack' : 'keys.window.choose')}
            </span>
          )}
          <SplitButton item={shown} onPress={some} />
          <KeyButton does="all" label={t('trade.all')} disabled={own.length === 0} onPress={all} />
          <Notice {...notice.value} />
        </>
      }
    >
      <div class="trade">
        <div class="list">
          <header>
            <h3>{t('trade.theirs')}</h3>
          </header>
          <div class="rows">
            {shelves.map((item, place) => row(item, place === 0))}
            {shelves.length === 0 && <p class="nothing">{t('gear.nothing')}</p>}
          </div>
        </div>
        <div class="list">
          <header>
            <h3>{t('trade.yours')}</h3>
            <span>
              {t('gear.gold', { gold: customer.gold })} ·{' '}
              {t('gear.burdenOf', {
                kg: kilograms(carriedWeight(customer)),
                most: entityMaxEncumbrance(customer),
              })}
            </span>
          </header>
          <div class="rows">
            {own.map((item) => row(item, false))}
            {own.length === 0 && <p class="nothing">{nothingText}</p>}
          </div>
        </div>
        <div class="wares">
          {shown && (
            <>
              <b class="name" data-rarity={rarityShown(shown)}>
                {itemName(shown)}
              </b>{' '}
              {itemLines(shown, customer).join(' · ')}
              <Comparison of={compareWorn(customer, shown)} item={shown} />
            </>
          )}
        </div>
      </div>
    </Window>
  );
}

export const mountEnhancedTrade = (host: TradeHost, onClose?: () => void): (() => void) =>
  showWindow((close) => {
    const trade = <Trade host={host} close={close} />;
    if (enhancedSkinOn()) return trade;
    return (
      <WithArt art={SHELVES_ART} otherwise={trade}>
        <ClassicTrade host={host} close={close} />
      </WithArt>
    );
  }, onClose);
