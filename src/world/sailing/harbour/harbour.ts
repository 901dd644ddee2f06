/** The harbour counter: boats, work, cargo, and the player's standing with the crown. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../../core/clock';
import { FACTION } from '../../../core/codes/factions';
import { refill, savedForm, section } from '../../../core/saveSection';
import { book, moment } from '../../../core/schema';
import { crownOf, MARQUE, REFUSED_AT, rankOf } from '../../../life/sea/crowns';
import { GOODS, type Good, lotPrices, quoteFor, stow, weightOf } from '../../../life/sea/goods';
import { HULLS } from '../../../life/sea/hulls';
import { pay } from '../../../rules/shops/services';
import { isActive, readModSetting } from '../../../systems/settings/modSettings';
import { capitalised, t } from '../../../text/textManager';
import { dateText, timeLeftText } from '../../../ui/journal/dates';
import type { TalkTopic } from '../../../ui/talk/enhancedTalk';
import { type Deal, showCounter } from '../../../ui/trade/counter';
import type { WorldRuntime } from '../../worldRuntime';
import type { Boat } from '../boat';
import { boatLabel, hullName } from '../boatNames';
import type { Fleet } from '../fleet';
import { doShipsFight, MOD } from '../seaMod';
import type { HarbourFerry } from './ferry';
import { goodName, type PrivateerDesk } from './privateerDesk';
import type { Port } from './seaPorts';
import { yardDeals } from './shipyard';

/**
 * 'boats' must stay first: away from a port, `open` keeps only the first entry.
 */
const PAGES = ['boats', 'work', 'cargo', 'crown'] as const;
export type HarbourPage = (typeof PAGES)[number];
/** Pieces per day by which a merchant's memory of past deals fades. Until then they change the price. */
const FORGOTTEN_PER_DAY = 4;

/** Keyed by port and good. */
const SAVED = savedForm('harbours', book(v.object({ pieces: v.number(), day: moment('worldDays') }), 2000));

export class Harbour {
  /**
   * By port and good: pieces that the player sold there, minus those bought, and the day of the last deal.
   */
  readonly #sold = new Map<string, { pieces: number; day: number }>();

  constructor(
    private readonly world: WorldRuntime,
    private readonly fleet: Fleet,
    private readonly desk: PrivateerDesk,
    private readonly ferry: HarbourFerry,
  ) {
    // The answer is worked out for each person asked about, so switching the mod off removes the
    // topics without building a new harbour.
    world.talk.topics.answer('harbour', ({ factionId, scene }): readonly TalkTopic[] => {
      // Indoors no boat is near, and there is no water for a new one.
      if (factionId !== FACTION.Seafarers || scene.mode !== 'exterior' || !isActive(MOD)) return [];
      const opens = (page: HarbourPage) => () => {
        this.open(page);
        return null;
      };
      return [
        { label: t('sea.boats'), answer: opens('boats') },
        { label: t('sea.work'), answer: opens('work') },
      ];
    });
  }

  /**
   * The map is readonly and `#soldIn` hands out its records, so loading refills the same map
   * instead of replacing it.
   */
  readonly section = section(SAVED, {
    write: () => Object.fromEntries(this.#sold),
    load: (sold) => refill(this.#sold, Object.entries(sold)),
  });

  /**
   * Looked up afresh on each read, from where the player is now. `open` reads it once and passes
   * the result on, so one counter keeps to one port.
   */
  get #port(): Port | null {
    const reach = readModSetting(MOD, 'Controls.PortLocationSearchRange', 2);
    return this.desk.ports.near(this.world.streamer.current, reach);
  }

  /**
   * The title and page list are fixed here, while figures and deals are callbacks that build their
   * rows from the current state when called. Without a port, `first` is ignored because only the
   * boats page exists.
   */
  open(first: HarbourPage): void {
    const port = this.#port;
    // Away from a port, sailors only deal in boats.
    const pages = port ? PAGES : PAGES.slice(0, 1);
    showCounter({
      title: port ? t('sea.harbour', { port: port.name }) : t('sea.boats.title'),
      pages: pages.map((id) => ({ id, label: t(`sea.page.${id}`) })),
      first: port ? first : 'boats',
      nothing: (page) => t(`sea.${page}.nothing`),
      figures: (page) => this.#figures(page, port),
      deals: (page) => this.#deals(page, port),
    });
  }

  #figures(page: HarbourPage, port: Port | null): readonly (readonly [string, string])[] {
    const { world, desk } = this;
    const purse = [t('sea.purse'), t('trade.price', { gold: world.player.gold })] as const;
    if (!port || page === 'boats') return [purse];
    const crown = crownOf(port.pixel).name;
    const standing = desk.standingWith(crown);
    if (page === 'crown') {
      // Null means that no letter is valid, and then the row is left out. Any number means that
      // `desk.marque` is set, which is why the `!` below holds. The row names the crown that
      // issued the letter, which need not be the crown of this port.
      const days = desk.marqueDays();
      return [
        [t('sea.crown'), crown],
        [t('sea.rank'), t(`sea.rank.${rankOf(standing)}`)],
        [
          t('sea.notoriety'),
          t('sea.notoriety.of', { points: Math.round(standing.notoriety), most: REFUSED_AT }),
        ],
        ...(days === null
          ? []
          : [[t('sea.marque'), t('sea.marque.days', { crown: desk.marque!.crown, days })] as const]),
      ];
    }
    // `boatsHere` puts the largest first, so this is the boat that `#purchase` loads.
    const [boat] = desk.boatsHere;
    if (page === 'work' || !boat) return [purse];
    const aboard = t('sea.load', { weight: Math.round(weightOf(boat.hold)), most: boat.hull.capacity });
    return [purse, [capitalised(hullName(boat.hull)), aboard]];
  }

  #deals(page: HarbourPage, port: Port | null): readonly Deal[] {
    // This comes before the check of the player's standing, so a crown that refuses service still
    // leaves the boats page open. The crown page stays open too, and shows the notoriety behind
    // the refusal.
    if (!port || page === 'boats') return [...this.#ferries(), ...yardDeals(this.world, this.fleet)];
    const crown = crownOf(port.pixel).name;
    // A crown that hunts the player offers neither work nor cargo.
    if (page !== 'crown' && !this.desk.perksWith(crown).served) {
      return [{ label: t('sea.refused', { crown }), disabled: true, deal: () => '' }];
    }
    return page === 'work' ? this.#work(port) : page === 'cargo' ? this.#cargo(port) : this.#crown(port);
  }

  #ferries(): readonly Deal[] {
    // A boat is listed only while the ferry has a passage that leads aboard her.
    return this.fleet.boats
      .filter((boat) => this.ferry.passage(boat)?.to === 'aboard')
      .map((boat) => ({
        section: boatLabel(boat, this.fleet.boats),
        label: t('sea.rowAboard'),
        note: t('sea.rowAboard.note'),
        leaves: true,
        deal: () => {
          this.ferry.row(boat);
          return '';
        },
      }));
  }

  #work(port: Port): readonly Deal[] {
    const { desk, world } = this;
    const price = (gold: number) => t('trade.price', { gold });
    // Accepted contracts are listed for information only. Their deadline runs on `ownMinutes`, the
    // clock by which the desk set it.
    const own = desk.contracts.map(
      (contract): Deal => ({
        section: t('sea.work.own'),
        label: desk.titleOf(contract),
        note: timeLeftText(contract.until - world.clock.ownMinutes),
        value: price(contract.pay),
        disabled: true,
        deal: () => '',
      }),
    );
    const offers = desk.offersAt(port).map(
      (offer): Deal => ({
        section: t('sea.work.offered'),
        label: desk.titleOf(offer),
        note: t(`sea.contract.${offer.kind}.note`, { days: offer.days }),
        value: price(offer.pay),
        // The desk does the rest: it loads the cargo of a delivery or refuses, and its answer is
        // the text returned. The days in the note count from this moment, not from when the offer
        // appeared.
        deal: () => desk.take(offer),
      }),
    );
    return [...own, ...offers];
  }

  // --- Goods

  #soldIn(port: Port, good: Good, day: number): { pieces: number; day: number } {
    // Fading is worked out on reading, not by a timer. With 30 pieces sold on day 100, a visit on
    // day 105 forgets 5 * 4 = 20 and leaves 10; a visit on day 108 forgets 12 more and leaves 0. A
    // balance of -30 moves towards 0 in the same way.
    const key = `${port.key} ${good.name}`;
    const known = this.#sold.get(key) ?? { pieces: 0, day };
    const forgotten = (day - known.day) * FORGOTTEN_PER_DAY;
    // Sign and size are handled apart so that a balance stops at 0 and never turns from sold into
    // bought.
    known.pieces = Math.sign(known.pieces) * Math.max(0, Math.abs(known.pieces) - forgotten);
    // Without the new day, the next call would subtract the same days again.
    known.day = day;
    // The record returned is the one in the map, so the deals below change the saved balance by
    // writing to it.
    this.#sold.set(key, known);
    return known;
  }

  /**
   * Sales search all boats here, good by good, but purchases go into the largest one only.
   */
  #cargo(port: Port): readonly Deal[] {
    const boats = this.desk.boatsHere;
    const [boat] = boats;
    if (!boat) return [{ label: t('sea.contract.noBoat'), disabled: true, deal: () => '' }];
    // Whole days, so several deals on one day share the same prices by day and nothing fades
    // between them.
    const day = Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
    return [
      ...GOODS.flatMap((good) => this.#sale(port, boats, good, day)),
      ...GOODS.flatMap((good) => this.#purchase(port, boat, good, day)),
    ];
  }

  /** Sells from the largest boat that has the good. */
  #sale(port: Port, boats: readonly Boat[], good: Good, day: number): readonly Deal[] {
    // `ownPieces` leaves out cargo owed to accepted deliveries. With 12 pieces aboard and 10 of
    // them owed, only 2 are for sale; with 10 or fewer aboard, this boat is passed over.
    const boat = boats.find((one) => this.desk.ownPieces(one, good.name) > 0);
    if (!boat) return [];
    const aboard = this.desk.ownPieces(boat, good.name);
    const sold = this.#soldIn(port, good, day);
    // A table of totals indexed by number of pieces: `gold[1]` is the price of one and `gold[n]`
    // the sum for n together, not the price of the nth.
    const gold = lotPrices(good, port, day, sold.pieces, 'sells', aboard);
    return [
      {
        section: t('sea.cargo.sell'),
        label: capitalised(goodName(good.name)),
        note: t('sea.cargo.aboard', { pieces: aboard }),
        value: t('trade.price', { gold: gold[1]! }),
        most: aboard,
        sure: (pieces) => this.#total('sea.cargo.sell.sure', good, pieces, gold),
        deal: (pieces) => {
          stow(boat.hold, good.name, -pieces);
          // Selling raises the balance from which the next table is priced; buying lowers it.
          sold.pieces += pieces;
          this.world.player.gold += gold[pieces]!;
          return t('sea.cargo.sold', { pieces, good: goodName(good.name), gold: gold[pieces]! });
        },
      },
    ];
  }

  /** A question with the price of several pieces, which differs from that of the first. */
  #total(
    question: 'sea.cargo.buy.sure' | 'sea.cargo.sell.sure',
    { name }: Good,
    pieces: number,
    gold: readonly number[],
  ): string | null {
    // One piece needs no question, since its price already stands in the row.
    return pieces > 1 ? t(question, { pieces, good: goodName(name), gold: gold[pieces]! }) : null;
  }

  #purchase(port: Port, boat: Boat, good: Good, day: number): readonly Deal[] {
    // Ports sell only the goods of their own side of the sea, and everywhere shot and stores.
    if ((good.kind === 'island') !== port.isIsland && good.kind !== 'shot' && good.kind !== 'stores')
      return [];
    const { player } = this.world;
    const sold = this.#soldIn(port, good, day);
    const { buys } = quoteFor(good, port, day, sold.pieces);
    // Delivery cargo may load a boat beyond her capacity, so the free weight can be negative and
    // is held at 0. With capacity 600, a load of 450 and a weight of 40 per piece, 150 / 40 gives
    // room for 3.
    const room = Math.max(0, Math.floor((boat.hull.capacity - weightOf(boat.hold)) / good.weight));
    // A first limit, reckoned as if each piece cost as much as the first. It only sets how far the
    // table reaches; the last total that the purse covers then sets `most`. With 100 gold and a
    // price of 10 the table goes to 10 pieces, but if ten cost 107 and nine 96, the limit is 9.
    const most = Math.min(room, Math.floor(player.gold / buys));
    const gold = lotPrices(good, port, day, sold.pieces, 'buys', most);
    return [
      {
        section: t('sea.cargo.buy'),
        label: capitalised(goodName(good.name)),
        note: t('sea.cargo.weight', { weight: good.weight }),
        value: t('trade.price', { gold: buys }),
        most: Math.max(
          0,
          gold.findLastIndex((sum) => sum <= player.gold),
        ),
        sure: (pieces) => this.#total('sea.cargo.buy.sure', good, pieces, gold),
        deal: (pieces) => {
          // Payment comes first, so a refusal leaves hold and balance as they were.
          if (!pay(player, gold[pieces]!)) return t('trade.refuse.tooPoor');
          stow(boat.hold, good.name, pieces);
          sold.pieces -= pieces;
          return t('sea.cargo.bought', { pieces, good: goodName(good.name), gold: gold[pieces]! });
        },
      },
    ];
  }

  // --- The crown

  #crown(port: Port): readonly Deal[] {
    const { desk } = this;
    const crown = crownOf(port.pixel);
    const perks = desk.perksWith(crown.name);
    const deals: Deal[] = [];
    // The letter is offered only if the player's perks include it and ships fight at all.
    if (perks.marque && doShipsFight()) {
      const label = t('sea.marque.buy');
      const note = t('sea.marque.note', { days: MARQUE.days, foe: crown.foe });
      deals.push({
        label,
        note,
        value: t('trade.price', { gold: MARQUE.price }),
        deal: () => desk.buyMarque(crown),
      });
    }
    // `crownOf` can assign a crown to ports elsewhere, but the carrack is sold only in the port on
    // the crown's own map pixel.
    if (port.pixel.x === crown.x && port.pixel.y === crown.y) {
      // `HULLS` must hold an admiralty hull, or the `!` fails here. The desk searches for it in
      // the same way, so both mean the same ship.
      const hull = HULLS.find(({ seller }) => seller === 'admiralty')!;
      deals.push({
        label: t('sea.carrack.buy'),
        note: t('sea.carrack.note'),
        value: t('trade.price', { gold: hull.price ?? 0 }),
        // The row appears whatever the player's rank. The desk checks rank, gold and fleet at the
        // deal, and its text gives either the refusal or the port where the ship lies.
        deal: () => desk.buyAdmiraltyCarrack(crown).text,
      });
    }
    // The log covers dealings with all crowns, not just this one, with the latest first.
    const told = desk.log.map(
      ({ at, text }): Deal => ({
        section: t('sea.log'),
        label: text,
        value: dateText(at),
        disabled: true,
        deal: () => '',
      }),
    );
    return [...deals, ...told];
  }
}
