/** The form that puts something on the market: how many, in which coin, and at what price. Also for bids. */

import { useSignal } from '@preact/signals';
import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { afterTax, CURRENCIES, type Currency, MARKET_TAX, MAX_PRICE } from '../../rules/online/market';
import { fullWorth } from '../../rules/shops/prices';
import { itemName } from '../inventory/itemWords';
import { Button } from '../parts/button';
import { ChoiceRow } from '../parts/choiceRow';
import { NumberRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import type { MarketHost } from './marketHost';
import { moneyText } from './money';

/**
 * What the player settles on in OfferForm. The price is for all the pieces together, not for one,
 * and the count lies between 1 and the size of the stack.
 */
export interface Offer {
  readonly price: number;
  readonly count: number;
  readonly currency: Currency;
}

/** Digits of the highest price. */
const PRICE_DIGITS = String(MAX_PRICE).length;

export function CurrencyRow(props: {
  readonly host: MarketHost;
  readonly value: Currency;
  onChange(currency: Currency): void;
}) {
  const { host, value, onChange } = props;
  // Gold needs no explanation. Silver tells a guest that it takes an account, and tells others
  // where it comes from.
  const note =
    value === 'gold' ? '' : host.isGuest ? t('account.refusal.marksNeedAccount') : t('prof.silverFrom');
  return (
    <ChoiceRow
      label={t('market.coin')}
      note={note}
      value={value}
      choices={CURRENCIES.map((coin) => ({ value: coin, label: t(`online.trade.${coin}`) }))}
      onChange={onChange}
    />
  );
}

/**
 * Takes as many digits as MAX_PRICE has, which alone does not keep a price within range, so the
 * forms check the value themselves.
 */
export const PriceRow = (props: {
  readonly label: string;
  readonly value: number;
  onChange(price: number): void;
}) => <NumberRow {...props} digits={PRICE_DIGITS} />;

interface FormProps {
  readonly host: MarketHost;
  readonly item: ItemRecord;
  /** Auctions begin at the least bid. */
  readonly isAuction: boolean;
  /**
   * The coin that is chosen when the form opens; the player can still change it.
   */
  readonly first: Currency;
  onOffer(offer: Offer): void;
  close(): void;
}

function OfferForm({ host, item, isAuction, first, onOffer, close }: FormProps) {
  const most = countOf(item);
  const count = useSignal(most);
  const currency = useSignal<Currency>(first);
  /** Null for the suggested price. */
  const typed = useSignal<number | null>(null);
  // The count as typed may be out of range, so everything below uses this one. With a stack of 20,
  // a typed 0 becomes 1 and a typed 50 becomes 20.
  const pieces = Math.min(most, Math.max(1, count.value));
  // Until the player types a price, it follows the count: a worth of 2.4 for 5 pieces suggests 12,
  // and 0.1 for 3 pieces rounds to 0 and is raised to 1. Once typed, it no longer moves with the
  // count. A typed 0 is kept, since only null brings the suggestion.
  const price = typed.value ?? Math.max(1, Math.round(fullWorth(item) * pieces));
  // Covers the suggested price too: a stack worth more than MAX_PRICE cannot be put up until the
  // player types a lower price.
  const isPossible = price >= 1 && price <= MAX_PRICE && !(currency.value === 'silver' && host.isGuest);
  const offer = () => {
    if (!isPossible) return;
    // Closes first, so that whatever onOffer opens does not appear beneath or behind this form.
    close();
    onOffer({ price, count: pieces, currency: currency.value });
  };
  // An auction asks for its least bid, whatever the count. Otherwise the label says whether the
  // price is for several pieces or for one.
  const label = isAuction ? 'market.leastBid' : pieces > 1 ? 'market.priceAll' : 'market.price';
  return (
    <Window title={itemName(item)} size="small" onClose={close}>
      <form class="market-form" onSubmit={(event) => event.preventDefault()}>
        {most > 1 && (
          <NumberRow
            label={t('market.howMany', { most })}
            value={count.value}
            digits={String(most).length}
            onChange={(value) => (count.value = value)}
          />
        )}
        <PriceRow label={t(label, { n: pieces })} value={price} onChange={(value) => (typed.value = value)} />
        <CurrencyRow host={host} value={currency.value} onChange={(coin) => (currency.value = coin)} />
        <p class="note">
          {t('market.youGet', { money: moneyText(afterTax(price), currency.value), tax: MARKET_TAX * 100 })}
        </p>
        <div class="buttons">
          <Button main submits disabled={!isPossible} onPress={offer}>
            {t('market.putUp')}
          </Button>
        </div>
      </form>
    </Window>
  );
}

/**
 * Callers leave out `close`, because showWindow supplies it.
 */
export const askOffer = (props: Omit<FormProps, 'close'>): (() => void) =>
  showWindow((close) => <OfferForm {...props} close={close} />);

interface BidProps {
  readonly item: ItemRecord;
  readonly least: number;
  /**
   * The player's money in the currency of the bid; it caps what can be bid.
   */
  readonly owned: number;
  readonly currency: Currency;
  onBid(price: number): void;
  close(): void;
}

function BidForm({ item, least, owned, currency, onBid, close }: BidProps) {
  const price = useSignal(least);
  // Both ends are allowed. With a least bid of 50 and 40 owned, no price fits and the button stays
  // disabled.
  const isPossible = price.value >= least && price.value <= owned;
  const bid = () => {
    if (!isPossible) return;
    close();
    onBid(price.value);
  };
  return (
    <Window title={itemName(item)} size="small" onClose={close}>
      <form class="market-form" onSubmit={(event) => event.preventDefault()}>
        <PriceRow
          label={t('market.yourBid')}
          value={price.value}
          onChange={(value) => (price.value = value)}
        />
        <p class="note">
          {t('market.bidNote', { least: moneyText(least, currency), owned: moneyText(owned, currency) })}
        </p>
        <div class="buttons">
          <Button main submits disabled={!isPossible} onPress={bid}>
            {t('market.bid')}
          </Button>
        </div>
      </form>
    </Window>
  );
}

export const askBid = (props: Omit<BidProps, 'close'>): (() => void) =>
  showWindow((close) => <BidForm {...props} close={close} />);
