/** The market on a notice board: what others sell and want, the player's own offers, and gold to collect. */

import { type Signal, useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { UnknownRecord } from '../../core/loose';
import { askAs, type OwnBody, type OwnRequest, refusalText } from '../../net/account/accountService';
import {
  type Listing,
  type MarketPage,
  marketRequest,
  readMarketPage,
  searchListings,
} from '../../net/account/market';
import { MATERIALS_OF_WORK } from '../../rules/crafts/stores';
import { canCarry } from '../../rules/items/carry';
import type { ItemGroup, ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import { ITEM_TEMPLATES, templateOf } from '../../rules/items/templates';
import {
  CURRENCIES,
  type Currency,
  familiesOf,
  isMasterwork,
  MARKET_PAGE_ROWS,
  MARKET_VIEWS,
  type MarketView,
} from '../../rules/online/market';
import { readDeals } from '../../rules/online/trade';
import { thingName } from '../../rules/tableNames';
import { addressText, labelled } from '../../text/compose';
import { searchable } from '../../text/searchable';
import { listText } from '../../text/textManager';
import { leftText } from '../crafts/stationWords';
import { ItemPicture } from '../inventory/itemRow';
import { itemLabel, itemName, rarityShown } from '../inventory/itemWords';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { NoticeLine, useNotice } from '../parts/notice';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { pickPiece, qualityText, showListing, wishText } from './listingWindow';
import { type MarketHost, tradeable } from './marketHost';
import { moneyText } from './money';
import { askOffer } from './offerForm';
import { askOrder, groupName } from './orderForm';
import { useMounted } from './useMounted';
import '../inventory/inventory.css';
import './market.css';

/** Milliseconds without a key until a search is sent. */
const SEARCH_DELAY_MS = 400;
/** Words of a search, and their letters. */
const [MAX_WORDS, MAX_LETTERS] = [8, 60];
/**
 * Several materials share a tier, so the set removes repeats. The comparison is needed because
 * sort without one orders numbers as text, with 10 before 2.
 */
const TIERS = [...new Set([...MATERIALS_OF_WORK.values()].map(({ tier }) => tier))].sort((a, b) => a - b);

/**
 * Treated as immutable: each change puts a new object into the signal. Loading relies on this,
 * because it tells a stale answer by comparing the object itself and not its fields.
 */
interface Filters {
  readonly view: MarketView;
  readonly currency: Currency;
  /**
   * An empty text means all families, and a tier or material of null means no restriction.
   */
  readonly family: ItemGroup | '';
  readonly tier: number | null;
  /** A single kind of material. */
  readonly material: number | null;
  /**
   * Kept just as typed, since it is also the value of the input field. It is split and cut only
   * when a request is built.
   */
  readonly query: string;
}
/**
 * Leaves out view and currency on purpose: spreading it clears the narrowing filters when turning
 * to another page, but keeps the chosen coin.
 */
const NO_FILTERS = { family: '', tier: null, material: null, query: '' } as const;

/** In the player's language, kinds have other names than at the service. */
const kindsNamed = (word: string): number[] =>
  ITEM_TEMPLATES.filter(({ name }) => searchable(thingName(name)).includes(searchable(word))).map(
    ({ index }) => index,
  );

/**
 * Splits the query at white space, so that "Iron  Sword" becomes iron and sword, and an empty
 * query gives no words at all. Each word also carries the numbers of the kinds and towns whose
 * names match it, which lets the service search without knowing the player's language.
 */
const wordsIn = (query: string, host: MarketHost) =>
  query
    .toLowerCase()
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, MAX_WORDS)
    .map((word) => {
      const text = word.slice(0, MAX_LETTERS);
      return { text, kinds: kindsNamed(text), maps: [...host.townsNamed(text)] };
    });

function Piece({ row, place, onPress }: { readonly row: Listing; readonly place: string; onPress(): void }) {
  const { item, wanted, auction } = row;
  // In an auction, leading wins over merely having a bid, so the leader doesn't see the general
  // text. The minutes left are passed on as hours: 90 become 1.5. Reports are tested against null,
  // so a count of 0 would still be shown.
  return (
    <button
      type="button"
      class="choosable item market-piece market-good"
      data-rarity={rarityShown(item)}
      onClick={onPress}
    >
      <ItemPicture item={item} />
      <span class="name">{itemLabel(item)}</span>
      <span class="market-quality">{wanted ? wishText(row) : qualityText(item)}</span>
      <span class="market-price">
        {wanted
          ? t('market.each', { price: moneyText(row.price, row.currency) })
          : moneyText(row.price, row.currency)}
      </span>
      <span class="market-where">
        {wanted && `${t('market.wanted', { n: wanted.count })} · `}
        {auction
          ? t(auction.leads ? 'market.leads' : auction.bid ? 'market.bidOn' : 'market.noBid', {
              left: leftText(auction.minutes / 60),
            })
          : place}
      </span>
      {row.mine && <span class="market-mine">{t('market.yours')}</span>}
      {!row.mine && row.ofAccount && <span class="market-mine">{row.owner}</span>}
      {row.reports !== null && <span class="market-mod">{t('market.reports', { n: row.reports })}</span>}
    </button>
  );
}

const coinName = (currency: Currency): string => t(`online.trade.${currency}`);

/** The chosen filters, for the button that changes them. */
const filterText = ({ currency, family, tier, material }: Filters): string =>
  listText([
    coinName(currency),
    ...(family === '' ? [] : [groupName(family)]),
    ...(tier === null ? [] : [labelled(t('market.tier'), tier)]),
    ...(material === null ? [] : [thingName(MATERIALS_OF_WORK.get(material)?.name ?? '')]),
  ]);

/** Changes apply at once. */
function FilterWindow({ filters, close }: { readonly filters: Signal<Filters>; close(): void }) {
  const { view, currency, family, tier, material } = filters.value;
  // Writing the signal is enough to apply a choice: the board behind watches the same filters and
  // loads again.
  const change = (next: Partial<Filters>) => {
    filters.value = { ...filters.value, ...next };
  };
  const families = familiesOf(view);
  // While no tier is chosen nothing matches, because no material has the tier null. A chosen
  // family narrows the list further through the item's template.
  const materials = [...MATERIALS_OF_WORK.values()].filter(
    (one) => one.tier === tier && (family === '' || templateOf(one.index)?.group === family),
  );
  // The rows need a real value for "all", so 0 stands for all tiers and -1 for all materials, and
  // both are turned back into null. Changing family or tier clears the material, which might not
  // be among the new choices.
  return (
    <Window title={t('market.filter')} size="small" onClose={close}>
      <ChoiceRow
        label={t('market.coin')}
        value={currency}
        choices={CURRENCIES.map((coin) => ({ value: coin, label: coinName(coin) }))}
        onChange={(coin) => change({ currency: coin })}
      />
      {families.length > 1 && (
        <ChoiceRow
          label={t('market.family')}
          value={family}
          choices={(['', ...families] as const).map((value) => ({
            value,
            label: value === '' ? t('market.all') : groupName(value),
          }))}
          onChange={(value) => change({ family: value, material: null })}
        />
      )}
      {view === 'materials' && (
        <ChoiceRow
          label={t('market.tier')}
          value={tier ?? 0}
          choices={[0, ...TIERS].map((value) => ({
            value,
            label: value === 0 ? t('market.all') : String(value),
          }))}
          onChange={(value) => change({ tier: value || null, material: null })}
        />
      )}
      {view === 'materials' && tier !== null && (
        <ChoiceRow
          label={t('market.material')}
          value={material ?? -1}
          choices={[
            { value: -1, label: t('market.all') },
            ...materials.map(({ index, name }) => ({ value: index, label: thingName(name) })),
          ]}
          onChange={(value) => change({ material: value < 0 ? null : value })}
        />
      )}
    </Window>
  );
}

function MarketBoardWindow({ host, close }: { readonly host: MarketHost; close(): void }) {
  const { service, character, trader, region } = host;
  const regionName = host.regionName(region);
  // Guests start with gold, other players with the first currency in the list. The first answer
  // may still move the board to another page or coin.
  const filters = useSignal<Filters>({
    view: 'goods',
    currency: host.isGuest ? 'gold' : CURRENCIES[0],
    ...NO_FILTERS,
  });
  /** Null while the first page is loading. */
  const page = useSignal<MarketPage | null>(null);
  const notice = useNotice();
  // Holds for the whole board: while one deal is under way, no second one can start.
  const busy = useSignal(false);
  const alive = useMounted();
  // These are the values of this drawing. Code that runs after a wait reads filters.value again,
  // as they may have changed meanwhile.
  const { view, currency, query } = filters.value;
  const change = (next: Partial<Filters>) => {
    filters.value = { ...filters.value, ...next };
  };

  // Page 0 replaces the rows, and a higher number adds to them. The filters object is remembered
  // at the start, so that the answer can be matched against the filters in force when it arrives.
  const load = async (number: number) => {
    // Not the filters of this drawing: a new offer has just turned to the player's own page.
    const asked = filters.value;
    // On the player's own page the words are not sent; the search there is done below on the rows
    // already loaded.
    const fields = { page: number, search: asked.view === 'mine' ? [] : wordsIn(asked.query, host) };
    // The request takes a list of materials, whereas the filter holds at most one. Null leaves
    // them unrestricted.
    const materials = asked.material === null ? null : [asked.material];
    const request = marketRequest({ ...asked, materials, fields }, { region, hubs: [host.map] });
    const answer = await service.ask('market', { ...request, character });
    // The player has opened another page while waiting.
    if (!alive.current || asked !== filters.value) return;
    // Reached only for the current filters, so a late refusal of an abandoned search is not shown.
    // The rows already on the board stay.
    if (!answer.ok) {
      notice.refuse(refusalText(answer));
      return;
    }
    const next = readMarketPage(answer);
    // Rows can shift between pages while the player reads: if a new offer pushes the last row of
    // page 0 down, it comes again at the top of page 1. Such repeats are dropped by id, as they
    // would otherwise be listed twice under the same key.
    const before = number === 0 ? [] : (page.value?.rows ?? []);
    // Has to be worked out before the page is stored, because afterwards the signal is no longer
    // null.
    const isFirst = page.value === null && number === 0;
    page.value = {
      ...next,
      rows: [...before, ...next.rows.filter(({ id }) => !before.some((row) => row.id === id))],
    };
    if (isFirst) openFull(next);
  };
  /** The board opens on a page where something hangs. */
  const openFull = ({ rows, counts }: MarketPage) => {
    // Acts only if the opening page is empty.
    if (rows.length > 0) return;
    // Sorts the counts into the order of MARKET_VIEWS. One in the current coin is preferred even
    // if its view comes later: with gold chosen, gold auctions win over goods in another currency.
    // If there is none, the first count decides, and without counts the board stays where it is.
    const full = MARKET_VIEWS.flatMap((one) => counts.filter((count) => count.view === one));
    const found = full.find((count) => count.currency === currency) ?? full[0];
    if (found) change({ view: found.view, currency: found.currency });
  };
  // Each change of the filters starts a timer, and the cleanup cancels the one before. Typing four
  // letters in quick succession thus sends one search, 400 ms after the last. With an empty query
  // the load isn't held back, and closing the window cancels a load that hasn't started.
  useEffect(() => {
    const later = setTimeout(() => void load(0), query === '' ? 0 : SEARCH_DELAY_MS);
    return () => clearTimeout(later);
  }, [filters.value]);
  // Subscribed once, with the load function of the first drawing. That still works later on,
  // because load reads the filters from the signal. The news is said after loading, so that a
  // refusal from it doesn't cover the message.
  useEffect(() => host.dealsCame.on((news) => void load(0).then(() => notice.say(news))), []);

  /** Sends a request that moves goods. They move here only after the service has confirmed it. */
  const deal = async <N extends OwnRequest>(
    request: N,
    body: OwnBody<N>,
    told: (answer: UnknownRecord) => string,
    settle = host.settle,
  ) => {
    // A second press is answered with a notice and not queued, so the same goods can't be sent
    // twice while the first request is open.
    if (busy.value) {
      notice.refuse(t('account.refusal.busy'));
      return;
    }
    busy.value = true;
    const answer = await askAs(service, character, request, body);
    // After a refusal an empty object stands in, so the deal is looked up without a separate
    // branch.
    const granted: UnknownRecord = answer.ok ? answer : {};
    const [settled] = readDeals([granted['deal']]);
    // Even if the window has been closed: the goods belong to the player.
    if (settled) settle(settled);
    // From here on only the window is concerned. Moving this check above the settling would lose
    // the goods of a player who closes the board early.
    if (!alive.current) return;
    busy.value = false;
    // The told function may also turn the board to another page, so it has to run before the load
    // below, which then already asks with the new filters.
    if (answer.ok) notice.say(told(granted));
    else notice.refuse(refusalText(answer));
    // Loaded after refusals as well, since the offer may have been sold or changed in the
    // meantime.
    await load(0);
  };

  // In the board's own region the town alone is enough; elsewhere the region is added. A listing
  // without a map has an empty town.
  const placeOf = (row: Listing): string => {
    const town = row.map === null ? '' : host.townOf(row.map);
    return row.region === region ? town : addressText(town, host.regionName(row.region));
  };
  const open = (row: Listing) => {
    const { id: listing, item, price, wanted, auction } = row;
    const name = itemLabel(item);
    // Taking back is a different request for each kind of listing. The order is tested first, as
    // in the listing's window.
    const back = wanted ? 'withdrawOrder' : auction ? 'withdrawAuction' : 'withdraw';
    // Says why not and returns false if the item would be too heavy, so the callers can simply
    // chain the deal to it. Withdrawing an order brings no item into the pack and skips the test.
    // The listing's window has closed by then, so the notice appears on the board.
    const canTake = () => {
      const fitsIn = wanted !== null || canCarry(trader, [item], []);
      if (!fitsIn) notice.refuse(t('gear.tooHeavy'));
      return fitsIn;
    };
    showListing({
      host,
      row,
      place: placeOf(row),
      actions: {
        // The price that the player saw goes along with the request.
        buy: () => canTake() && void deal('buy', { listing, price }, () => t('market.bought', { name })),
        bid: (offer) =>
          void deal('bid', { listing, price: offer }, () =>
            t('market.leads', { left: leftText((auction?.minutes ?? 0) / 60) }),
          ),
        deliver: (piece) => {
          // The piece is read into a plain record before it is sent. If that fails, nothing is
          // sent.
          const plain = readItemRecord(piece);
          if (plain)
            void deal('deliver', { listing, item: plain }, () =>
              t('market.delivered', { name: itemLabel(piece) }),
            );
        },
        takeBack: () =>
          canTake() &&
          void deal(back, { listing }, () =>
            wanted ? t('market.orderBack') : t('market.tookBack', { name }),
          ),
        report: () => void deal('reportListing', { listing }, () => t('market.reported')),
      },
    });
  };

  /** Shows the player's own offers, where the new one hangs. */
  const onOwnPage = (told: string): string => {
    // Clearing the filters keeps an old search from hiding the new offer. The text is handed back
    // unchanged, which lets this wrap the message inside a deal's told function.
    change({ view: 'mine', ...NO_FILTERS });
    return told;
  };
  // In the view of auctions only masterworks may be chosen; in the others, whatever can be traded.
  const own = tradeable(trader).filter((item) => view !== 'auctions' || isMasterwork(item));
  // Region and town of this board, added to each new sale, auction or order so that it hangs here.
  const here = { region, map: host.map };
  const offer = (item: ItemRecord) =>
    askOffer({
      host,
      item,
      isAuction: view === 'auctions',
      first: currency,
      // The count isn't one of the terms but becomes the stack of the copy that is sent: offering
      // 5 out of 20 sends a record with a stackCount of 5. The stack in the pack stays as it is
      // until the deal is settled.
      onOffer: ({ count, ...terms }) => {
        const plain = readItemRecord({ ...item, stackCount: count });
        if (plain)
          void deal(view === 'auctions' ? 'auction' : 'sell', { ...here, ...terms, item: plain }, () =>
            onOwnPage(t('market.listed', { name: itemLabel(plain) })),
          );
      },
    });
  const order = () =>
    askOrder({
      host,
      first: currency,
      // An order moves no piece of the player's, so there is no record to read first. The message
      // uses the plain name of the wanted item.
      onOrder: (wish) =>
        void deal('order', { ...here, ...wish }, () =>
          onOwnPage(t('market.ordered', { name: itemName(wish.item) })),
        ),
    });
  const chooseOwn = () =>
    pickPiece({
      title: t(view === 'auctions' ? 'market.auction' : 'market.sell'),
      pieces: own,
      nothing: t(view === 'auctions' ? 'market.noMasterwork' : 'gear.nothing'),
      pick: offer,
    });

  const collect = () => {
    // Taken at the press and used in the message if the answer names no sum. This deal is settled
    // by host.settleGold in place of the usual host.settle.
    const amount = page.value?.goldHeld ?? 0;
    void deal(
      'collectGold',
      { region },
      (answer) =>
        t('market.collected', {
          gold: moneyText(Number(answer['gold'] ?? amount), 'gold'),
          region: regionName,
        }),
      host.settleGold,
    );
  };

  // The defaults let the board be drawn before the first page has arrived, without a check at each
  // use.
  const { rows = [], counts = [], goldHeld = 0, goldElsewhere = [], more = false } = page.value ?? {};
  // The player's own offers are filtered here by the names shown in their language, without asking
  // for new rows. In the other views the service has already applied the words.
  const shown =
    view === 'mine' ? searchListings(rows, query, { nameOf: itemName, townOf: host.townOf }) : rows;
  // Looks for offers of the same view in another coin. The button for them appears only if nothing
  // is shown, so an empty board can point to where something hangs.
  const otherCoin = counts.find((count) => count.view === view && count.currency !== currency);
  // The next page is worked out from the rows at hand. With 20 rows a page, 40 rows lead to page
  // 2, counted from 0; rounding up keeps that right if a dropped repeat has left only 39. The text
  // for an empty board waits for the first page, so it doesn't show while the service is still
  // being asked.
  return (
    <Window
      title={t('market.title', { region: regionName })}
      size="large"
      onClose={close}
      tabs={{
        list: MARKET_VIEWS.map((id) => ({ id, label: t(`market.view.${id}`) })),
        active: view,
        onSelect: (id) => {
          // Clears the rows at once, so that those of the old view don't stand under the new tab
          // while loading. The held gold and the counts are kept. A page that is still null stays
          // null, which preserves the sign that nothing has arrived yet.
          page.value &&= { ...page.value, rows: [], more: false };
          change({ view: id, ...NO_FILTERS });
          notice.say();
        },
      }}
      footer={
        <>
          <Button onPress={view === 'orders' ? order : chooseOwn}>
            {t(view === 'orders' ? 'market.order' : view === 'auctions' ? 'market.auction' : 'market.sell')}
          </Button>
          <NoticeLine of={notice} />
        </>
      }
    >
      {goldHeld > 0 && (
        <div class="market-goldheld">
          <span class="market-ask">{t('market.held', { gold: moneyText(goldHeld, 'gold') })}</span>
          <Button main onPress={collect}>
            <span class="market-collectgold">{t('market.collect')}</span>
          </Button>
        </div>
      )}
      <div class="market-filters">
        <input
          class="choosable field"
          type="text"
          maxLength={60}
          aria-label={t('market.search')}
          placeholder={t('market.search')}
          value={query}
          onInput={(event) => change({ query: event.currentTarget.value })}
        />
        {view !== 'mine' && (
          <Button onPress={() => showWindow((done) => <FilterWindow filters={filters} close={done} />)}>
            {labelled(t('market.filter'), filterText(filters.value))}
          </Button>
        )}
      </div>
      <div class="market-rows">
        {view === 'mine' &&
          goldElsewhere.map((held) => (
            <p key={held.region} class="note">
              {t('market.heldElsewhere', {
                gold: moneyText(held.gold, 'gold'),
                region: host.regionName(held.region),
              })}
            </p>
          ))}
        {page.value === null && notice.text === '' && <p>{t('menu.realm.asking')}</p>}
        {page.value !== null && shown.length === 0 && <p class="nothing">{t('market.empty')}</p>}
        {shown.length === 0 && otherCoin && view !== 'mine' && (
          <Button onPress={() => change({ currency: otherCoin.currency })}>
            {t('market.otherCoin', { n: otherCoin.count, coin: t(`market.for.${otherCoin.currency}`) })}
          </Button>
        )}
        {shown.map((row) => (
          <Piece key={row.id} row={row} place={placeOf(row)} onPress={() => open(row)} />
        ))}
        {more && (
          <Button onPress={() => void load(Math.ceil(rows.length / MARKET_PAGE_ROWS))}>
            {t('market.more')}
          </Button>
        )}
      </div>
    </Window>
  );
}

export const showMarket = (host: MarketHost): (() => void) =>
  showWindow((close) => <MarketBoardWindow host={host} close={close} />);
