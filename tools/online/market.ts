/** The market: pieces lie with the service until somebody buys them or they are taken back; gold waits to be collected. */

import { inItemSet, viewOf } from '../../src/rules/online/market';
import { plainText, wholeUpTo } from '../../src/rules/online/read';
import { NO_GOODS, readGoods } from '../../src/rules/online/trade';
import { accountOf, type Call, type Handlers, played, Refusal, textOf } from './requests';
import { type Listing, newId } from './state';
import { deal } from './trades';

const MOST = 20;
const [DEAREST, TAX] = [10_000_000, 0.05];

function listingOf({ state, body }: Call): Listing {
  const listing = state.listings.find(({ id }) => id === body['listing']);
  if (!listing) throw new Refusal('marketGone');
  return listing;
}

const takeDown = ({ state }: Call, listing: Listing) => {
  state.listings.splice(state.listings.indexOf(listing), 1);
};

export const MARKET: Handlers = {
  market(call) {
    const account = accountOf(call);
    const { region, view, family } = call.body;
    const own = new Set(
      call.state.characters.filter(({ owner }) => owner === account.id).map(({ id }) => id),
    );
    const rows = call.state.listings
      .filter((one) => one.region === region)
      .filter(({ character, item }) =>
        view === 'mine' ? own.has(character) : viewOf(item) === view && (!family || item.group === family),
      )
      .map(({ id, item, owner, map, price, character }) => ({
        id,
        item,
        owner,
        map,
        price,
        currency: 'gold',
        ...(own.has(character) ? { mine: true } : {}),
      }));
    const seller = call.state.characters.find(({ id }) => id === call.body['character'] && own.has(id));
    return { rows, goldHeld: seller?.gold[textOf(region)] ?? 0 };
  },

  sell(call) {
    const character = played(call, call.body['character']);
    const goods = readGoods({ items: [call.body['item']], gold: 0 });
    const price = wholeUpTo(call.body['price'], DEAREST);
    const [item] = goods?.items ?? [];
    if (!goods || !item || inItemSet(item)) throw new Refusal('marketNotListable');
    if (!price) throw new Refusal('badPrice');
    if (call.state.listings.filter((one) => one.character === character.id).length >= MOST)
      throw new Refusal('marketListingsMax', { max: MOST });
    const listing: Listing = {
      id: newId(),
      character: character.id,
      owner: character.name,
      region: plainText(call.body['region'], 40),
      map: wholeUpTo(call.body['map'], 0xffffffff) ?? 0,
      item,
      price,
      at: call.now,
    };
    call.state.listings.push(listing);
    const settled = { id: newId(), gives: goods, gets: NO_GOODS };
    deal(call, character.id, settled);
    return { deal: settled };
  },

  buy(call) {
    const character = played(call, call.body['character']);
    const listing = listingOf(call);
    if (listing.character === character.id) throw new Refusal('marketOwn');
    if (call.body['price'] !== listing.price) throw new Refusal('marketPriceMoved');
    const seller = call.state.characters.find(({ id }) => id === listing.character);
    takeDown(call, listing);
    if (seller) {
      const paid = Math.floor(listing.price * (1 - TAX));
      seller.gold[listing.region] = (seller.gold[listing.region] ?? 0) + paid;
    }
    const settled = {
      id: newId(),
      gives: { items: [], gold: listing.price },
      gets: { items: [listing.item], gold: 0 },
    };
    deal(call, character.id, settled);
    return { deal: settled };
  },

  withdraw(call) {
    const character = played(call, call.body['character']);
    const listing = listingOf(call);
    if (listing.character !== character.id) throw new Refusal('marketNotYours');
    takeDown(call, listing);
    const settled = { id: newId(), gives: NO_GOODS, gets: { items: [listing.item], gold: 0 } };
    deal(call, character.id, settled);
    return { deal: settled };
  },

  collectGold(call) {
    const character = played(call, call.body['character']);
    const region = textOf(call.body['region']);
    const gold = character.gold[region] ?? 0;
    if (gold <= 0) throw new Refusal('marketGoldNone');
    character.gold[region] = 0;
    const settled = { id: newId(), gives: NO_GOODS, gets: { items: [], gold } };
    deal(call, character.id, settled);
    return { gold, deal: settled };
  },
};
