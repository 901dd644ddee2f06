/** The market on a notice board: offers, the player's own sales, and gold to collect. */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { UnknownRecord } from '../../core/loose';
import {
  type AccountService,
  askAs,
  type OwnBody,
  type OwnRequest,
  refusalText,
} from '../../net/account/accountService';
import { type Listing, marketRequest, readListings, searchListings } from '../../net/account/market';
import type { Entity } from '../../rules/entity';
import { planCarryTransfer } from '../../rules/items/carry';
import { conditionWord } from '../../rules/items/condition';
import type { ItemGroup, ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import {
  familiesOf,
  isUnlisted,
  MARKET_VIEWS,
  MAX_ORDERED,
  type MarketView,
} from '../../rules/online/market';
import { type Deal, meetsOrder, readDeals } from '../../rules/online/trade';
import { askAmount } from '../inventory/askAmount';
import { ItemPicture, ItemRow, itemId } from '../inventory/itemRow';
import { sorted } from '../inventory/itemTabs';
import { itemLabel, itemName } from '../inventory/itemWords';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { useMounted } from './useMounted';
import '../inventory/inventory.css';
import './market.css';

export interface MarketHost {
  readonly service: AccountService;
  readonly character: string;
  readonly trader: Entity;
  readonly region: string;
  readonly regionName: string;
  /** The map id of the board's town. */
  readonly map: number;
  townOf(map: number): string;
  /** Moves the goods of a deal. */
  settle(deal: Deal): void;
  /** Pays the gold of sales into the player's bank account. */
  settleGold(deal: Deal): void;
}

/** Pages on which the player makes an offer, with the heading above the items to choose from. */
const OFFERS: Readonly<Partial<Record<MarketView, string>>> = {
  mine: 'market.sell',
  orders: 'market.order',
  auctions: 'market.auction',
};

const gold = (amount: number) => t('trade.price', { gold: amount });

function Piece(props: { readonly row: Listing; readonly town: string; onPress(): void }) {
  const { row, town, onPress } = props;
  const condition = conditionWord(row.item);
  return (
    <button type="button" class="choosable item market-piece market-good" onClick={onPress}>
      <ItemPicture item={row.item} />
      <span class="name">{itemLabel(row.item)}</span>
      <span class="market-quality">{condition ? t(`gear.condition.${condition}`) : t('market.whole')}</span>
      <span class="market-price">{gold(row.price)}</span>
      <span class="market-where">{town}</span>
      {row.count !== null && <span class="market-where">{t('market.wanted', { n: row.count })}</span>}
      {row.auction && (
        <span class="market-where">
          {t(row.auction.leads ? 'market.leads' : row.auction.bid ? 'market.bidOn' : 'market.noBid', {
            minutes: row.auction.minutes,
          })}
        </span>
      )}
      {row.mine && <span class="market-mine">{t('market.yours')}</span>}
      {row.reports !== null && <span class="market-mod">{t('market.reports', { n: row.reports })}</span>}
    </button>
  );
}

function MarketBoardWindow({ host, close }: { readonly host: MarketHost; close(): void }) {
  const { service, character, trader, region, regionName } = host;
  const view = useSignal<MarketView>('goods');
  const family = useSignal<ItemGroup | ''>('');
  const rows = useSignal<readonly Listing[] | null>(null);
  const held = useSignal(0);
  const query = useSignal('');
  const notice = useSignal('');
  const busy = useSignal(false);
  const alive = useMounted();

  const reload = async () => {
    const state = { view: view.value, family: family.value, currency: 'gold' } as const;
    const asked = marketRequest(state, { region, hubs: [host.map] });
    const answer = await service.ask('market', { ...asked, character });
    // Another page was opened while waiting.
    if (!alive.current || state.view !== view.value || state.family !== family.value) return;
    if (answer.ok) {
      rows.value = readListings(answer['rows']);
      held.value = Number(answer['goldHeld'] ?? 0);
    } else notice.value = refusalText(answer);
  };
  useEffect(() => {
    rows.value = null;
    void reload();
  }, [view.value, family.value]);

  /** Sends a request that moves goods. They move here only after the service has confirmed it. */
  const deal = async <N extends OwnRequest>(
    request: N,
    body: OwnBody<N>,
    told: (answer: UnknownRecord) => string,
    settle = host.settle,
  ) => {
    if (busy.value) return;
    busy.value = true;
    const answer = await askAs(service, character, request, body);
    const granted: UnknownRecord = answer.ok ? answer : {};
    const [settled] = readDeals([granted['deal']]);
    // Even if the window has been closed: the goods belong to the player.
    if (settled) settle(settled);
    if (!alive.current) return;
    busy.value = false;
    notice.value = answer.ok ? told(granted) : refusalText(answer);
    await reload();
  };

  /** Fills another player's order from the player's own pack. */
  const deliver = async (row: Listing) => {
    const name = itemName(row.item);
    const own = trader.items.find((item) => typeof item.equipSlot !== 'number' && meetsOrder(row.item, item));
    const plain =
      own && readItemRecord({ ...own, stackCount: Math.min(own.stackCount ?? 1, row.count ?? 1) });
    if (!plain) notice.value = t('market.haveNone', { name });
    else await deal('deliver', { listing: row.id, item: plain }, () => t('market.delivered', { name }));
  };
  const bid = (row: Listing) => {
    const least = row.auction?.bid ? Math.ceil(row.price * 1.05) : row.price;
    askAmount(
      t('market.yourBid', { name: itemName(row.item), least: gold(least) }),
      Math.max(least, trader.gold),
      (price) => {
        void deal('bid', { listing: row.id, price }, () =>
          t('market.leads', { minutes: row.auction?.minutes ?? 0 }),
        );
      },
    );
  };
  const take = async (row: Listing) => {
    if (!row.mine && row.count !== null) return deliver(row);
    if (!row.mine && row.auction) return bid(row);
    const name = itemName(row.item);
    if (planCarryTransfer(trader, row.item).short) {
      notice.value = t('gear.tooHeavy');
      return;
    }
    if (!row.mine && trader.gold < row.price) {
      notice.value = t('trade.refuse.tooPoor');
      return;
    }
    const question = row.mine
      ? t('market.askBack', { name })
      : t('market.askBuy', { name, price: gold(row.price) });
    const buttons = [t(row.mine ? 'market.takeBack' : 'market.buy'), t('keys.cancel')];
    if ((await messageBox(question, { buttons })) !== 0) return;
    const back = row.count !== null ? 'withdrawOrder' : row.auction ? 'withdrawAuction' : 'withdraw';
    await deal(row.mine ? back : 'buy', { listing: row.id, price: row.price }, () =>
      t(row.mine ? 'market.tookBack' : 'market.bought', { name }),
    );
  };
  /** On the orders page an item is an example of what to buy; on the auctions page it is put up for bids. */
  const sell = (item: ItemRecord) => {
    const plain = readItemRecord(item);
    if (!plain) return;
    const request = view.value === 'orders' ? 'order' : view.value === 'auctions' ? 'auction' : 'sell';
    const name = itemName(item);
    const offer = (worth: number, count: number) => {
      const dearest = Math.max(100, worth * 10);
      const first = Math.max(1, Math.round(worth));
      askAmount(
        t('market.priceOf', { name }),
        Math.ceil(dearest / 100) * 100,
        (price) =>
          void deal(request, { item: plain, price, count, region, map: host.map }, () =>
            t('market.listed', { name }),
          ),
        { first },
      );
    };
    // The price of an order is per piece. Everything else is sold as a whole stack.
    if (request === 'order') askAmount(name, MAX_ORDERED, (count) => offer(plain.value, count), { first: 1 });
    else offer(plain.value * (plain.stackCount ?? 1), 1);
  };
  const collect = () => {
    const amount = held.value;
    void deal(
      'collectGold',
      { region },
      (answer) => t('market.collected', { gold: gold(Number(answer['gold'] ?? amount)), region: regionName }),
      host.settleGold,
    );
  };

  const shown = searchListings(rows.value ?? [], query.value, { nameOf: itemName, townOf: host.townOf });
  const families = familiesOf(view.value);
  const own = sorted(trader.items).filter(
    (item) => typeof item.equipSlot !== 'number' && !isUnlisted(item) && readItemRecord(item),
  );
  return (
    <Window
      title={t('market.title', { region: regionName })}
      size="large"
      onClose={close}
      tabs={{
        list: MARKET_VIEWS.map((id) => ({ id, label: t(`market.view.${id}`) })),
        active: view.value,
        onSelect: (id) => {
          view.value = id;
          family.value = '';
          notice.value = '';
        },
      }}
      footer={
        <span class="trouble" role="status">
          {notice.value}
        </span>
      }
    >
      {held.value > 0 && (
        <div class="market-goldheld">
          <span class="market-ask">{t('market.held', { gold: gold(held.value) })}</span>
          <Button main onPress={collect}>
            <span class="market-collectgold">{t('market.collect')}</span>
          </Button>
        </div>
      )}
      {view.value !== 'mine' && (
        <div class="market-filters">
          {families.length > 1 && (
            <ChoiceRow
              label={t('market.family')}
              value={family.value}
              choices={(['', ...families] as const).map((value) => ({
                value,
                label: value === '' ? t('market.all') : t(`market.group.${value}`),
              }))}
              onChange={(value) => {
                family.value = value;
              }}
            />
          )}
          <input
            class="choosable field"
            type="text"
            maxLength={60}
            aria-label={t('market.search')}
            placeholder={t('market.search')}
            value={query.value}
            onInput={(event) => {
              query.value = event.currentTarget.value;
            }}
          />
        </div>
      )}
      <div class="market-rows">
        {rows.value === null && notice.value === '' && <p>{t('menu.realm.asking')}</p>}
        {rows.value !== null && shown.length === 0 && <p class="nothing">{t('market.empty')}</p>}
        {shown.map((row) => (
          <Piece
            key={row.id}
            row={row}
            town={row.map === null ? '' : host.townOf(row.map)}
            onPress={() => void take(row)}
          />
        ))}
      </div>
      {OFFERS[view.value] && (
        <>
          <h3>{t(OFFERS[view.value]!)}</h3>
          {own.map((item) => (
            <ItemRow key={itemId(item)} item={item} value={gold(item.value)} onPress={() => sell(item)} />
          ))}
          {own.length === 0 && <p class="nothing">{t('gear.nothing')}</p>}
        </>
      )}
    </Window>
  );
}

export const showMarket = (host: MarketHost): (() => void) =>
  showWindow((close) => <MarketBoardWindow host={host} close={close} />);
