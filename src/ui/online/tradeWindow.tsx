/** A trade with another player. Both see both offers, and both must accept the same state. */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { TradeSession } from '../../net/relay/tradeSession';
import type { Entity } from '../../rules/entity';
import { canCarry } from '../../rules/items/carry';
import type { ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import { countAll, countOf } from '../../rules/items/stacks';
import { type Goods, hasGoods, MAX_GOODS, NO_GOODS, type Purse } from '../../rules/online/trade';
import { askAmount } from '../inventory/askAmount';
import { ItemRow, itemId } from '../inventory/itemRow';
import { sorted } from '../inventory/itemTabs';
import { itemName } from '../inventory/itemWords';
import { hudText } from '../notify';
import { Button } from '../parts/button';
import { NoticeLine, useAnnounced, useNotice } from '../parts/notice';
import { ActionRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { moneyText } from './money';
import '../inventory/inventory.css';
import './tradeWindow.css';

/**
 * The two currencies have different sources: gold is read from `trader`, silver from `purse`. That
 * is why checks such as `hasGoods` are given both.
 */
export interface TradeHost {
  readonly name: string;
  readonly trader: Entity;
  readonly purse: Readonly<Purse>;
  readonly session: TradeSession;
}

/** The player's offer: items of the pack with their amounts. */
type Staged = ReadonlyMap<ItemRecord, number>;
type Money = Pick<Goods, 'gold' | 'silver'>;
const CURRENCIES = ['silver', 'gold'] as const;

/**
 * One sum covers all three, so 0 items, 0 gold and 5 silver make 5 and count as something. This
 * relies on no amount being negative.
 */
const isNothing = ({ items, gold, silver }: Goods): boolean => items.length + gold + silver === 0;

function TradeWindow({ host, close }: { readonly host: TradeHost; close(): void }) {
  const { name, trader, purse, session } = host;
  const staged = useSignal<Staged>(new Map());
  const money = useSignal<Money>(NO_GOODS);
  const notice = useNotice();
  useChanges(session.changed);
  useEffect(
    () =>
      session.changed.on(() => {
        // The trade can also end without a press in this window, and then the window goes by
        // itself. That runs the same closing callback as a withdrawal, so `cancel` is also called
        // on a session that is already over.
        if (session.over) close();
      }),
    [],
  );

  // Every change of the player's goods goes through here. The session is asked first, and `staged`
  // and `money` follow only if it accepts, so after a refusal the list still marks what was
  // offered before. An accepted offer also clears the old notice.
  const offer = (goods: Staged, { gold, silver }: Money) => {
    const items = [...goods].flatMap(([item, count]) => {
      const plain = readItemRecord(item);
      // Only a part of a stack gets its own `stackCount`: 5 of 20 sends a copy with 5, while all
      // 20 send the plain record as it is. An item that `readItemRecord` does not accept is left
      // out of the offer.
      return plain ? [count === countOf(plain) ? plain : { ...plain, stackCount: count }] : [];
    });
    if (!session.offer({ items, gold, silver })) return;
    staged.value = goods;
    money.value = { gold, silver };
    notice.say();
  };
  // Works as a toggle. It edits a copy of the map, because the signal only notices a new object
  // and a refused offer must leave the staged goods untouched.
  const put = (item: ItemRecord) => {
    const next = new Map(staged.value);
    // `delete` returns true if the item was staged, so a second press takes the whole amount back
    // without asking.
    if (next.delete(item)) {
      offer(next, money.value);
      return;
    }
    // Checked after the removal above, so a full offer can still be reduced. A stack counts as one
    // entry whatever its amount, and money does not count here.
    if (next.size >= MAX_GOODS) {
      notice.refuse(t('online.trade.full', { max: MAX_GOODS }));
      return;
    }
    const most = countOf(item);
    // For a single item this runs at once, for a stack only when the amount has been answered.
    const stage = (count: number) => offer(next.set(item, count), money.value);
    if (most === 1) stage(1);
    else askAmount(itemName(item), most, stage, { deed: t('online.trade.offer') });
  };
  const owned: Money = { gold: trader.gold, silver: purse.silver };
  const putMoney = (kind: keyof Money) => {
    // Replaces one currency and keeps the other: with 30 gold and 5 silver, a sum of 0 for gold
    // offers 0 gold and 5 silver. As with items, pressing a currency that is already offered takes
    // it back, and one the player has none of does nothing.
    const put = (sum: number) => offer(staged.value, { ...money.value, [kind]: sum });
    if (money.value[kind] > 0) put(0);
    else if (owned[kind] > 0)
      askAmount(t(`online.trade.${kind}`), owned[kind], put, {
        deed: t('online.trade.offer'),
        question: t('gear.howMuch'),
      });
  };
  // Tests the goods as the session holds them, not the staged ones, at the moment of the press.
  // Possession comes first, then weight, which takes both the incoming and the outgoing items into
  // account. Either failure leaves the trade unconfirmed.
  const confirm = () => {
    if (!hasGoods(trader, purse, session.mine)) notice.refuse(t('online.trade.missing'));
    else if (!canCarry(trader, session.theirs.items, session.mine.items)) notice.refuse(t('gear.tooHeavy'));
    else session.confirm();
  };

  // Once the player has confirmed, is withdrawing, or the phase is no longer open, the offer
  // cannot be edited or confirmed again. The other player's confirmation alone does not lock it.
  const fixed = session.myConfirm || session.withdrawing || session.phase !== 'open';
  // One empty side is allowed, so a gift can be confirmed; only two empty sides disable the
  // button.
  const isEmpty = isNothing(session.mine) && isNothing(session.theirs);
  // The order decides which text wins when several conditions hold: if both players have confirmed
  // and the phase is still open, the player reads that they are waiting.
  const state =
    session.phase === 'committing'
      ? t('online.trade.changing')
      : session.withdrawing
        ? t('online.trade.withdrawing')
        : session.myConfirm
          ? t('online.trade.waiting', { name })
          : session.theirConfirm
            ? t('online.trade.confirmed', { name })
            : '';
  useAnnounced(state);
  // Worn and untradeable items are not offered.
  const pack = sorted(trader.items).filter(
    (item) => typeof item.equipSlot !== 'number' && readItemRecord(item),
  );
  return (
    <Window
      title={t('online.trade.title', { name })}
      size="large"
      onClose={close}
      closeLabel={t('online.trade.withdraw')}
      footer={
        <>
          <Button main disabled={fixed || isEmpty} onPress={confirm}>
            {t('online.trade.confirm')}
          </Button>
          <NoticeLine of={notice} or={state} />
        </>
      }
    >
      <div class="player-trade">
        <div class="list">
          <h3>{t('online.trade.pack')}</h3>
          <div class="rows">
            {CURRENCIES.map((kind) => (
              <ActionRow
                key={kind}
                label={t(`online.trade.${kind}`)}
                value={moneyText(owned[kind], kind)}
                disabled={fixed}
                onPress={() => putMoney(kind)}
              />
            ))}
            {pack.map((item) => (
              <ItemRow
                key={itemId(item)}
                item={item}
                staged={staged.value.has(item)}
                onPress={() => !fixed && put(item)}
              />
            ))}
          </div>
        </div>
        {([session.mine, session.theirs] as const).map((goods, side) => (
          <div class="list" key={side}>
            <h3>{t(side === 0 ? 'online.trade.yours' : 'online.trade.theirs')}</h3>
            {goods.items.length > 0 && (
              <p class="coins">{t('online.trade.count', { n: countAll(goods.items) })}</p>
            )}
            <div class="rows">
              {CURRENCIES.map(
                (kind) =>
                  goods[kind] > 0 && (
                    <p class="coins" key={kind}>
                      {moneyText(goods[kind], kind)}
                    </p>
                  ),
              )}
              {goods.items.map((item) => (
                <ItemRow key={itemId(item)} item={item} onPress={() => {}} />
              ))}
              {isNothing(goods) && <p class="nothing">{t('online.trade.nothingYet')}</p>}
            </div>
          </div>
        ))}
      </div>
    </Window>
  );
}

/**
 * However the window closes, the player withdraws. It closes at once, even if the service is silent: the session goes
 * on until the service has settled the trade.
 */
export const showTrade = (host: TradeHost): (() => void) =>
  showWindow(
    (close) => <TradeWindow host={host} close={close} />,
    () => {
      // The window is already closing, so the result goes to the HUD. A reason in `why` takes
      // precedence over the general withdrawing text, and with neither nothing is shown.
      const { pending, why } = host.session.cancel();
      if (why || pending) hudText(t(why ?? 'online.trade.withdrawing'));
    },
    { mayComeUnasked: true },
  );
