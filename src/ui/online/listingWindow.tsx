/** What hangs on the market, with all that a buyer should know, and what can be done with it. */

import type { Listing } from '../../net/account/market';
import { QUALITIES } from '../../rules/crafts/professions';
import { conditionWord } from '../../rules/items/condition';
import type { ItemRecord } from '../../rules/items/item';
import { countOf } from '../../rules/items/stacks';
import { powerWords } from '../../rules/magic/enchanting';
import { afterTax, leastBid } from '../../rules/online/market';
import { conditionOf, fits } from '../../rules/online/wanted';
import { fullWorth } from '../../rules/shops/prices';
import { withMore } from '../../text/compose';
import { listText } from '../../text/textManager';
import { askAmount } from '../inventory/askAmount';
import { ItemRow, itemId } from '../inventory/itemRow';
import { itemLabel, itemLines } from '../inventory/itemWords';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { type MarketHost, moneyOf, tradeable } from './marketHost';
import { moneyText } from './money';
import { askBid } from './offerForm';

/** Lets the player choose one of their pieces. */
export function pickPiece(options: {
  readonly title: string;
  readonly pieces: readonly ItemRecord[];
  /** Shown if there are no pieces. */
  readonly nothing: string;
  /**
   * Called after the chooser has closed, so it may open a window of its own.
   */
  pick(item: ItemRecord): void;
}): void {
  const { title, pieces, nothing, pick } = options;
  // The worth shown is that of the whole stack: 20 pieces worth 3 each are listed at 60.
  showWindow((close) => (
    <Window title={title} size="middle" onClose={close}>
      {pieces.map((item) => (
        <ItemRow
          key={itemId(item)}
          item={item}
          value={t('market.worth', { money: moneyText(fullWorth(item) * countOf(item), 'gold') })}
          onPress={() => {
            // Closing comes before picking, because the pick may open the next window, such as the
            // question for an amount.
            close();
            pick(item);
          }}
        />
      ))}
      {pieces.length === 0 && <p class="nothing">{nothing}</p>}
    </Window>
  ));
}

/** What the player decided; the board sends it to the service. */
export interface ListingActions {
  buy(): void;
  bid(price: number): void;
  /**
   * The piece may be a copy whose stackCount is the agreed number, not the size of the player's
   * stack.
   */
  deliver(item: ItemRecord): void;
  takeBack(): void;
  report(): void;
}

/** Quality of a crafted piece, and its condition if it is worn. */
export function qualityText(item: ItemRecord): string {
  // Both words are optional. A crafted piece in full condition shows only its quality, a worn one
  // that nobody crafted only its condition, and if neither applies the text for a whole piece
  // stands in.
  const words = [
    item.made ? t(`prof.quality.${QUALITIES[item.made.quality]}`) : '',
    conditionOf(item) < 100 ? t(`gear.condition.${conditionWord(item)}`) : '',
  ].filter((word) => word !== '');
  return listText(words) || t('market.whole');
}

/** What a buy order asks for beside the kind of ware. */
export function wishText({ wanted }: Listing): string {
  // Ordinary offers and auctions have no wish, which gives an empty text.
  if (!wanted) return '';
  const { item, quality, condition } = wanted;
  // A quality or condition of 0 demands nothing and is left out, so an order without special
  // demands ends up as an empty text too.
  const words = [
    ...(item.enchantments ?? []).map(powerWords),
    quality > 0 ? t('market.leastQuality', { quality: t(`prof.quality.${QUALITIES[quality]}`) }) : '',
    condition > 0 ? t('market.leastCondition', { n: condition }) : '',
  ];
  return listText(words.filter((word) => word !== ''));
}

interface WindowProps {
  readonly host: MarketHost;
  readonly row: Listing;
  readonly place: string;
  readonly actions: ListingActions;
  close(): void;
}

function ListingWindow({ host, row, place, actions, close }: WindowProps) {
  const { item, wanted, auction, currency, price, mine } = row;
  const owned = moneyOf(host, currency);
  // The least bid depends on whether somebody has already bid. Outside auctions the flag is false,
  // and the result is not used.
  const least = leastBid(price, auction?.bid === true);
  // Wraps an action so that this window closes before it runs. Some of the actions open further
  // windows or put a notice on the board behind.
  const act = (deed: () => void) => () => {
    close();
    deed();
  };
  // An offer of another character on the same account: not this character's own, yet not a
  // stranger's either.
  const isOthers = !mine && row.ofAccount;
  // The first reason that applies is shown and disables the main button; an empty text enables it.
  // Money is checked only where the player would pay: with 80 in hand, a price of 100 is refused,
  // and in an auction the least bid is compared instead. Orders are exempt, as there the player
  // delivers and gets paid.
  const why = isOthers
    ? t('account.refusal.marketOtherCharacter')
    : mine && auction?.bid
      ? t('account.refusal.auctionBidStanding')
      : !mine && !wanted && owned < (auction ? least : price)
        ? t('market.short', { owned: moneyText(owned, currency) })
        : '';
  // Ownership is tested first, so that the player's own order or auction offers taking back, and
  // not delivering or bidding. The pair holds the button's label and its action.
  const main = mine
    ? ([t('market.takeBack'), act(actions.takeBack)] as const)
    : wanted
      ? ([t('market.give'), act(() => choosePiece(host, row, actions.deliver))] as const)
      : auction
        ? ([
            t('market.bid'),
            act(() => askBid({ item, least, owned, currency, onBid: actions.bid })),
          ] as const)
        : ([t('market.buyFor', { price: moneyText(price, currency) }), act(actions.buy)] as const);
  const lines = wanted
    ? [
        wishText(row),
        t('market.wanted', { n: wanted.count }),
        t('market.paysEach', { price: moneyText(price, currency) }),
      ]
    : itemLines(item, host.trader);
  return (
    <Window title={itemLabel(item)} size="small" onClose={close}>
      <ul class="market-facts">
        {lines
          .filter((line) => line !== '')
          .map((line) => (
            <li key={line}>{line}</li>
          ))}
      </ul>
      <p class="note">{withMore(row.owner, place)}</p>
      {why !== '' && <p class="trouble">{why}</p>}
      <div class="buttons market-buttons">
        <Button main disabled={why !== ''} onPress={main[1]}>
          {main[0]}
        </Button>
        {!row.ofAccount && (
          <Button
            onPress={async () => {
              // Reporting is offered only for strangers' listings. This window stays open behind
              // the question and closes only when the report is confirmed, so cancelling returns
              // the player to it.
              const question = t('market.askReport', { name: row.owner });
              if ((await messageBox(question, { buttons: [t('market.report'), t('keys.cancel')] })) === 0)
                act(actions.report)();
            }}
          >
            {t('market.report')}
          </Button>
        )}
      </div>
    </Window>
  );
}

export const showListing = (props: Omit<WindowProps, 'close'>): (() => void) =>
  showWindow((close) => <ListingWindow {...props} close={close} />);

/** The player picks a piece that fits the order, and agrees to the price. */
function choosePiece(
  host: MarketHost,
  { wanted, price, currency }: Listing,
  give: (item: ItemRecord) => void,
) {
  // Only orders can be delivered to; the check also narrows the type for the code below.
  if (!wanted) return;
  const own = tradeable(host.trader).filter((item) => fits(wanted, item));
  const agree = async (item: ItemRecord, count: number) => {
    // A copy carries the agreed count, so the player's own stack isn't touched before the service
    // has confirmed the deal.
    const given = { ...item, stackCount: count };
    // The price is per piece, and the tax is taken from the total: 3 pieces at 50 make 150, and
    // the player is told what remains of that.
    const pay = moneyText(afterTax(price * count), currency);
    const question = t('market.askGive', { name: itemLabel(given), pay });
    if ((await messageBox(question, { buttons: [t('market.give'), t('keys.cancel')] })) === 0) give(given);
  };
  const pick = (item: ItemRecord) => {
    // Neither more than the stack holds nor more than the order still wants: with 30 in hand and
    // 20 wanted, at most 20 can be given. If only one is possible, the question for an amount is
    // skipped.
    const most = Math.min(countOf(item), wanted.count);
    if (most > 1)
      askAmount(itemLabel(item), most, (count) => void agree(item, count), {
        deed: t('market.give'),
        all: true,
      });
    else void agree(item, 1);
  };
  pickPiece({ title: t('market.whichGive'), pieces: own, nothing: t('market.haveNone'), pick });
}
