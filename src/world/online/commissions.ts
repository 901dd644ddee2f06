/** Commissions in the shared world. The service holds the pay, and delivers pieces to the player who ordered them. */

import type { UnknownRecord } from '../../core/loose';
import { clampedNumber, recordsOf, textOf } from '../../core/loose';
import { nameOfRegion } from '../../land/places/placeNames';
import { accountClient } from '../../net/account/accountClient';
import {
  type AccountService,
  askAs,
  type OwnBody,
  type OwnRequest,
  refusalText,
} from '../../net/account/accountService';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { COMMISSIONED } from '../../rules/crafts/commissions';
import { readItemRecord } from '../../rules/items/readItem';
import { afterTax, type Currency, MARKET_TAX, MAX_COMMISSIONS } from '../../rules/online/market';
import { type Deal, readDeals } from '../../rules/online/trade';
import { t } from '../../text/textManager';
import type { Commissioned, Posted } from '../../ui/crafts/commissionDesk';
import { itemName } from '../../ui/inventory/itemWords';
import { hudText } from '../../ui/notify';
import { moneyText } from '../../ui/online/money';
import type { Work } from '../crafts/work';
import type { Others } from '../subjects/others';
import type { Uses } from '../uses';

/**
 * Gives a list of one commission or none, so that look can use flatMap to drop rows with an
 * unknown recipe key or an id that is no string.
 */
function readRow(row: UnknownRecord, placeOf: (region: string) => string): Commissioned[] {
  const recipe = COMMISSIONED.find(({ key }) => key === row['recipe']);
  if (!recipe || typeof row['id'] !== 'string') return [];
  // Decides which side the row names as the other party: the crafter for the player's own
  // commission, the poster for somebody else's.
  const isMine = row['mine'] === true;
  // Both state and isReturning derive from this number: 5 hours give an open commission, 0 hours
  // an expired one that is returning.
  const hoursLeft = clampedNumber(row['hours'], 0, 1000);
  return [
    {
      id: row['id'],
      recipe,
      quality: clampedNumber(row['quality'], 0, 3),
      pay: clampedNumber(row['pay'], 0, 1e9),
      currency: row['currency'] === 'silver' ? 'silver' : 'gold',
      isMine,
      other: textOf(row[isMine ? 'crafter' : 'poster']),
      state: hoursLeft > 0 ? 'open' : 'expired',
      isReturning: hoursLeft === 0,
      hoursLeft,
      where: placeOf(textOf(row['region'])),
      isForMe: row['asked'] === true,
      isCrafterGone: row['gone'] === true,
    },
  ];
}

/** Maximum number of posters shown on arrival. Notice boards list all commissions. */
const MAX_LINES = 3;

/** Shows commissions that name this crafter: open ones now, new ones on arrival. Returns the unsubscribe function. */
export function announceCommissions(
  client: Pick<RareziSessionClient, 'notice'>,
  service: Pick<AccountService, 'ask'>,
  character: string,
): () => void {
  const tell = (name: string) => hudText(t('prof.work.comm.asked', { name }));
  void service.ask('commissions', { character, region: '' }).then((answer) => {
    // A refused answer counts as no rows, so arrival then shows no lines and no error.
    const rows = answer.ok ? recordsOf(answer['rows']).filter(({ asked }) => asked === true) : [];
    // Posters are made unique before the cut. Rows by Ann, Ann, Ben, Cid and Dee therefore give
    // lines for Ann, Ben and Cid, not just for Ann and Ben.
    for (const name of [...new Set(rows.map(({ poster }) => textOf(poster)))].slice(0, MAX_LINES)) tell(name);
  });
  // Listening starts at once, without waiting for the answer above. Notices of other kinds are
  // ignored.
  return client.notice.on((kind, { name }) => kind === 'commission' && tell(textOf(name)));
}

/**
 * Returns a factory that builds the desk for one region. All desks share the service, the
 * character and settle. Each request that moves goods runs through tryChange, so the desk itself
 * never alters the inventory or the purse.
 */
export function commissionDesks(
  world: Uses<'data' | 'player'>,
  work: Pick<Work, 'record'>,
  service: AccountService,
  character: string,
  ownName: string,
  settle: (deal: Deal) => void,
): Others['commissions'] {
  /** Guests have no silver. */
  const ownCurrency = (): Currency => (accountClient.session?.guest === false ? 'silver' : 'gold');
  // Requests and rows name a region by text, so the index is converted once. placeOf gives an
  // empty name for the desk's own region, and the raw text for a region without a name.
  return (regionIndex) => {
    const region = String(regionIndex);
    const placeOf = (other: string) =>
      other === region ? '' : nameOfRegion(world.data.maps.getRegion(Number(other))) || other;
    /** Sends a request that moves goods. They change here once the service has answered. */
    const tryChange = async <N extends OwnRequest>(
      request: N,
      body: OwnBody<N>,
      told: string,
    ): Promise<Posted> => {
      // The service has to answer before anything changes here. After a refusal the player's goods
      // stay as they were, and the refusal text becomes the message.
      const answer = await askAs(service, character, request, body);
      if (!answer.ok) return { ok: false, message: refusalText(answer) };
      const granted: UnknownRecord = answer;
      // readDeals takes a list, so the single deal is wrapped and the first result taken. If none
      // can be read, settle is skipped, but the request still counts as granted.
      const [deal] = readDeals([granted['deal']]);
      if (deal) settle(deal);
      return { ok: true, message: told };
    };
    // For callers that only show a line: success and refusal both come back as plain text, without
    // the ok flag.
    const change = async <N extends OwnRequest>(...asked: Parameters<typeof tryChange<N>>): Promise<string> =>
      (await tryChange(...asked)).message;
    return {
      ownName,
      most: MAX_COMMISSIONS,
      tax: MARKET_TAX * 100,
      // The default currency is worked out at each call, so it follows a change of session.
      money: (amount, currency = ownCurrency()) => moneyText(amount, currency),
      // The two currencies live in different places: gold with the player, silver in the goods of
      // the work record. The choice must match the currency that post sends.
      balance: () => (ownCurrency() === 'gold' ? world.player.gold : work.record.goods.silver),
      // Asks the service anew at each look. A refusal gives the same empty list as a region
      // without commissions.
      async look() {
        const answer = await service.ask('commissions', { character, region });
        return answer.ok ? recordsOf(answer['rows']).flatMap((row) => readRow(row, placeOf)) : [];
      },
      // Keeps the ok flag, unlike the actions below, so the desk can tell a refused posting from
      // an accepted one. Without a named crafter, the message speaks of anybody.
      post: ({ recipe, quality, pay, crafter }) =>
        tryChange(
          'commission',
          { region, recipe: recipe.key, quality, pay, crafter, currency: ownCurrency() },
          t('prof.work.comm.done', { crafter: crafter || t('prof.anybody') }),
        ),
      // Only the id is sent. The pay and currency given here just fill in the message.
      withdraw: ({ id, pay, currency = 'gold' }) =>
        change(
          'withdrawCommission',
          { commission: id },
          t('prof.work.comm.withdrawn', { pay: moneyText(pay, currency) }),
        ),
      collect: async () => t('prof.work.left.ended'),
      async fill({ id, pay, currency = 'gold', other }, piece) {
        // A piece that cannot be turned into a plain record is turned down before any request is
        // sent.
        const plain = readItemRecord(piece);
        if (!plain) return t('prof.work.fill.blocked');
        // The tax is what afterTax leaves over, so the two sums in the message add up to the pay.
        // If afterTax(100) gives 95, the line names 95 paid and 5 tax.
        const tax = pay - afterTax(pay);
        const paid = t('prof.work.paidTax', {
          pay: moneyText(pay - tax, currency),
          tax: moneyText(tax, currency),
        });
        const name = itemName(piece);
        const told = other
          ? t('prof.work.fill.filled', { piece: name, poster: other, paid })
          : t('prof.work.fill.filledNone', { piece: name, paid });
        return change('fillCommission', { commission: id, region, item: plain }, told);
      },
      decline: ({ id }) => change('declineCommission', { commission: id }, t('prof.work.declined')),
    };
  };
}
