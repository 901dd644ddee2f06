/** A shop: its goods at one side, the player's at the other, and the total. */

import { entityMaxEncumbrance } from '../../rules/combat/characterValues';
import type { ItemRecord } from '../../rules/items/item';
import { carriedWeight } from '../../rules/items/weight';
import { SkinWindow } from '../classic/artWindow';
import { ClassicTrade } from '../classic/classicTrade';
import { SHELVES_ART } from '../classic/folderArt';
import { Comparison } from '../inventory/comparison';
import { ItemRow, itemId } from '../inventory/itemRow';
import { itemLines, itemName, kilograms, rarityShown } from '../inventory/itemWords';
import { SplitButton } from '../inventory/moveButtons';
import { Button } from '../parts/button';
import { ChoosePrompt, KeyButton } from '../parts/keyPrompt';
import { NoticeLine, useAnnounced } from '../parts/notice';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import type { Desk } from './desk';
import { type RepairHost, useRepairs } from './useRepairs';
import { type TradeHost, useTrade } from './useTrade';
import '../inventory/inventory.css';
import './trade.css';

/**
 * Draws the window from one desk and keeps no state of its own: the staged set and the focused
 * item are signals of the desk, so a press goes out through toggle and its result comes back with
 * the next redraw. Several functions are taken off the desk here and called bare, so a desk has to
 * build them as closures that do not use `this`.
 */
function Trade({ desk }: { readonly desk: Desk }) {
  const { customer, notice, staged, focused, own, shelves, sum, toggle, some, all, deal, leave } = desk;
  // Both lists use this builder, so a press on either side reaches the same toggle, and the desk
  // must tell from the item which side it lies on. Items are compared by identity, so the lists,
  // the staged set and `first` must hold the same record objects.
  const row = (item: ItemRecord) => (
    <ItemRow
      key={itemId(item)}
      item={item}
      first={item === desk.first}
      staged={staged.value.has(item)}
      value={desk.valueText(item)}
      onFocused={() => (focused.value = item)}
      onPress={() => toggle(item)}
    />
  );
  // Null until a row has been focused; the prompt and the details pane are left out until then.
  const shown = focused.value;
  // The words carry the direction, so the amount loses its sign: a sum of 120 reads as paying 120,
  // one of -45 as getting 45. A sum of 0 with something staged takes the getting form.
  const total =
    staged.value.size === 0
      ? t('trade.choose')
      : t(sum > 0 ? 'trade.pay' : 'trade.get', { gold: Math.abs(sum) });
  // The same text labels the main button, so what is announced and what is shown cannot differ.
  useAnnounced(total);
  return (
    <Window
      title={desk.title}
      size="large"
      onClose={leave}
      footer={
        <>
          <KeyButton main does="agree" disabled={staged.value.size === 0} label={total} onPress={deal} />
          {shown && desk.pressText(shown) && <ChoosePrompt label={desk.pressText(shown)} />}
          {some && <SplitButton item={shown} onPress={some} />}
          <KeyButton does="all" label={desk.allText} disabled={own.length === 0} onPress={all} />
          {desk.canClear && !some && <Button onPress={desk.clear}>{desk.clearText}</Button>}
          <NoticeLine of={notice} />
        </>
      }
    >
      <div class="trade">
        <div class="list">
          <header>
            <h3>{desk.theirs}</h3>
          </header>
          <div class="rows">
            {shelves.map(row)}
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
            {own.map(row)}
            {own.length === 0 && <p class="nothing">{desk.nothingText}</p>}
          </div>
        </div>
        <div class="wares">
          {shown && (
            <>
              <b class="name" data-rarity={rarityShown(shown)}>
                {itemName(shown)}
              </b>{' '}
              {itemLines(shown, customer).join(' · ')}
              <Comparison wearer={customer} item={shown} />
            </>
          )}
        </div>
      </div>
    </Window>
  );
}

interface DeskProps<Host> {
  readonly host: Host;
  close(): void;
}
/**
 * Both skins are handed the same desk, so they share one basket and one focused item.
 */
const deskWindow = (desk: Desk) => (
  <SkinWindow
    window="trade"
    art={SHELVES_ART}
    classic={<ClassicTrade desk={desk} />}
    enhanced={<Trade desk={desk} />}
  />
);
/**
 * Shops and repairs are separate components because useTrade and useRepairs are hooks: each needs
 * a component to keep its signals in, and a hook must not be picked by a condition inside one.
 */
const Trading = ({ host, close }: DeskProps<TradeHost>) => deskWindow(useTrade(host, close));
const Repairs = ({ host, close }: DeskProps<RepairHost>) => deskWindow(useRepairs(host, close));

export const mountEnhancedTrade = (host: TradeHost, onClose?: () => void): (() => void) =>
  showWindow((close) => <Trading host={host} close={close} />, onClose);

export const showRepairs = (host: RepairHost): (() => void) =>
  showWindow((close) => <Repairs host={host} close={close} />);
