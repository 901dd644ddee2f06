/** Bank counter: accounts, loans, letters of credit, houses and ships. */

import type { CpuMesh } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { directionOf, type MapPixel } from '../../core/units';
import { nameOfPlace, nameOfRegionNumber } from '../../land/places/placeNames';
import { HULLS, type Hull } from '../../life/sea/hulls';
import type { Entity } from '../../rules/entity';
import { planCarryTransfer } from '../../rules/items/carry';
import { makeByName, makeGold } from '../../rules/items/makeItem';
import { receive } from '../../rules/items/pack';
import { takeFromList } from '../../rules/items/stacks';
import { dropCharge } from '../../rules/law/law';
import {
  accountOf,
  type BankAccount,
  borrow,
  buyLetter,
  deposit,
  depositLetters,
  goldWithLetters,
  letterPrice,
  lettersOf,
  maxLoan,
  payAtBank,
  repay,
  withdraw,
} from '../../rules/property/accounts';
import {
  grantHouseDeed,
  type HomeRecord,
  homeIn,
  housePrice,
  houseWorth,
  roomsOf,
} from '../../rules/property/homes';
import { type Purse, purchaseShip, shipWorth } from '../../rules/property/ships';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { BuildingSite } from '../../scenes/scene';
import { keyOf } from '../../systems/input/keyOf';
import { sentences } from '../../text/compose';
import { locationNameText, t } from '../../text/textManager';
import { dateText } from '../../ui/journal/dates';
import { hudText } from '../../ui/notify';
import { showBank } from '../../ui/trade/bankWindow';
import type { Deal } from '../../ui/trade/counter';
import type { Furnishing } from '../home/furnishing';
import { isPort } from '../landings';
import type { Boat } from '../sailing/boat';
import { hullName } from '../sailing/boatNames';
import type { Fleet } from '../sailing/fleet';
import { cargoWorth, saleTerms, wagesOwed } from '../sailing/harbour/shipyard';
import type { Uses } from '../uses';
import type { Holdings } from './holdings';
import { bankFor, housesAround, isForSale } from './housesForSale';
import type { TownServices } from './townServices';
import type { TownTalk } from './townTalk';

const HOUSE_DEED = 'House Deed';
const SHIP_DEED = 'Ship Deed';

interface Harbour {
  readonly name: string;
  readonly pixel: MapPixel;
}

const gold = (amount: number) => t('trade.price', { gold: amount });

/** Deeds are only souvenirs. The records in `Holdings` and `Fleet` decide who owns what. */
function giveDeed(player: Entity, kind: string, name: string): void {
  // The name goes last so that it replaces the one from the template. `takeDeed` later searches
  // for the place or ship in it.
  receive(player, { ...makeByName(kind), name });
}

/** Removes the deed whose name contains one of the words. */
function takeDeed({ items }: Entity, kind: string, ...words: readonly string[]): void {
  // The item is made only to learn which template the deed has, and is then dropped.
  const { templateIndex } = makeByName(kind);
  const deed = items.find(
    (item) => item.templateIndex === templateIndex && words.some((word) => item.name.includes(word)),
  );
  // A player may have lost or sold the deed. Nothing happens then, as ownership does not depend on
  // it.
  if (deed) takeFromList(items, deed);
}

/**
 * Adds the bank's business to the counters of bank buildings, and handles houses and ships there.
 * `open` fetches the region's account once, and the deals change that same object. Each deal list
 * is computed afresh when the window asks for it, with limits and prices as they are at that
 * moment; the work itself happens in a deal's `deal`. Houses are recorded in `Holdings` and ships
 * in `Fleet`.
 */
export class Bank {
  constructor(
    private readonly world: Uses<
      'buildingName' | 'clock' | 'controller' | 'data' | 'player' | 'sharesLand' | 'streamer' | 'townHere'
    >,
    private readonly holdings: Holdings,
    private readonly furnishing: Furnishing,
    private readonly talk: TownTalk,
    private readonly fleet: Fleet,
    services: TownServices,
  ) {
    services.counters.set(BUILDING.Bank, (site) => [
      {
        label: t('bank.business'),
        answer: () => {
          this.open(site);
          return null;
        },
      },
    ]);
    // A deed goes with its ship.
    fleet.gone.on(({ hull, prize }) => {
      // Works only if the boat has already left `fleet.boats` when the event comes, as it would
      // otherwise count itself. Prizes came without a deed, so they neither keep one nor take one
      // away.
      const isLast = !fleet.boats.some((boat) => boat.hull === hull && !boat.prize);
      if (!prize && isLast) takeDeed(world.player, SHIP_DEED, hullName(hull), hull.name);
    });
    world.controller.entered.on(({ site }) => {
      if (site && isForSale(site)) this.#showPrice(site);
    });
  }

  /** Tells the player the price of a house that they can buy. They can own one per region. */
  #showPrice({ building, location }: BuildingSite): void {
    const { holdings, world } = this;
    // Somebody who owns a house in the region could not buy this one, so the price would be of no
    // use.
    if (homeIn(holdings.homes, location.regionIndex)) return;
    const seller = bankFor(world.data, location);
    if (!seller) return;
    const name = world.buildingName(seller);
    // Map ids are compared, as the selling bank may be in another town. Its town is then named as
    // well.
    const isHere = seller.location.mapTableData.mapId === location.mapTableData.mapId;
    const bank = isHere ? name : t('prof.toSell.in', { shop: name, town: nameOfPlace(seller.location) });
    hudText(t('bank.forSale', { gold: housePrice(building.data.quality), bank }));
  }

  open(site: BuildingSite): void {
    const { world, holdings } = this;
    const region = site.location.regionIndex;
    // Accounts are kept per region, so banks of one region share gold and loans.
    const account = accountOf(holdings.accounts, region, world.sharesLand);
    const around = housesAround(world.data, site.location);
    showBank({
      title: world.buildingName(site),
      figures: () => [
        [t('bank.carried'), gold(world.player.gold)],
        [t('bank.kept'), gold(account.accountGold)],
        ...(account.loan > 0
          ? [[t('bank.owed', { when: dateText(account.loanDue) }), gold(account.loan)] as const]
          : []),
      ],
      deals: (page) =>
        page === 'account' ? this.#accountDeals(account) : this.#propertyDeals(region, account, around),
    });
  }

  #accountDeals(account: BankAccount): readonly Deal[] {
    const { player, clock } = this.world;
    // Any truthy result counts as success, and everything else is reported as too little gold.
    const done = (worked: unknown) => t(worked ? 'bank.done' : 'trade.refuse.tooPoor');
    // The fee must be in the account, too.
    const mostLetter = Math.floor(account.accountGold / (letterPrice(10_000) / 10_000));
    const lent = maxLoan(player, account);
    // Makes a pile of that size only to test it against what the player can still carry. The
    // question is asked just when part of it would not fit.
    const sure = (amount: number) =>
      planCarryTransfer(player, makeGold(amount)).short ? t('bank.heavySure') : null;
    return [
      {
        label: t('bank.deposit'),
        most: player.gold,
        deal: (amount) => done(deposit(player, account, amount)),
      },
      {
        label: t('bank.withdraw'),
        most: account.accountGold,
        sure,
        deal: (amount) => done(withdraw(player, account, amount)),
      },
      {
        label: t('bank.letter'),
        note: t('bank.letterNote'),
        most: mostLetter < 100 ? 0 : mostLetter,
        // The limit divides the account by the price per gold piece, rounded down. If a letter of
        // 10,000 cost 12,500, an account of 5,000 would allow 4,000. One of 120 would allow 96,
        // which is below 100, so the limit becomes 0.
        deal: (amount) => (buyLetter(player, account, amount) ? t('bank.done') : t('bank.letterSmall')),
      },
      ...(lettersOf(player).length > 0
        ? [
            {
              label: t('bank.payIn'),
              // Has no amount to choose, as all letters are paid in together.
              deal: () => t('bank.paidIn', { gold: depositLetters(player, account) }),
            },
          ]
        : []),
      account.loan > 0
        ? {
            label: t('bank.repay'),
            most: Math.min(account.loan, player.gold + account.accountGold),
            deal: (amount) => {
              const gold = repay(player, account, amount);
              // A part payment leaves the charge in place; it is dropped only when nothing is owed
              // any more. `repay` must run first, since it lowers the loan.
              if (account.loan === 0) dropCharge(player, account.region, 'LoanDefault');
              return t('bank.repaid', { gold });
            },
          }
        : {
            label: t('bank.borrow'),
            note: t(account.defaulted ? 'bank.noMoreLoans' : 'bank.borrowNote'),
            most: lent,
            sure,
            deal: (amount) => done(borrow(player, account, amount, clock.ownMinutes)),
          },
    ];
  }

  // --- Houses and ships

  #purse(account: BankAccount): Purse {
    // The total counts gold and letters of credit but not the account. `deductGold` returns what
    // these could not cover.
    const { player } = this.world;
    return {
      totalGold: () => goldWithLetters(player),
      deductGold: (amount) => payAtBank(player, account, amount),
    };
  }

  /**
   * Takes gold and letters of credit first, then gold from the account. Returns false and takes nothing if all are
   * not enough.
   */
  #pay(account: BankAccount, price: number): boolean {
    const purse = this.#purse(account);
    // Must come before the deduction, which already takes gold. For a price of 1,000 with 700
    // carried and 400 in the account, the check passes, 300 are left over, and the account keeps
    // 100.
    if (price > purse.totalGold() + account.accountGold) return false;
    const left = purse.deductGold(price);
    account.accountGold -= left;
    return true;
  }

  #propertyDeals(region: number, account: BankAccount, around: readonly BuildingSite[]): readonly Deal[] {
    return [...this.#houseDeals(region, account, around), ...this.#shipDeals(region, account)];
  }

  /** `around`: houses for sale outside the town. */
  #houseDeals(region: number, account: BankAccount, around: readonly BuildingSite[]): readonly Deal[] {
    const { holdings, talk, world } = this;
    const home = homeIn(holdings.homes, region);
    // One house per region: an owner is offered the sale of theirs and sees no others until it is
    // gone.
    if (home) return [this.#sellHouse(home, account)];
    const town = world.townHere();
    // The town is the starting point for all directions, so without one the houses around it are
    // not offered either.
    if (!town) return [];
    const here = town.plan.location.mapPixel;
    return [...this.#forSale(town), ...around].map((site): Deal => {
      const price = housePrice(site.building.data.quality);
      const { mapPixel } = site.location;
      // Compares the objects themselves, so `around` must be the very list that was joined above.
      const isInTown = !around.includes(site);
      const place = isInTown ? this.#whereabouts(town, site) : nameOfPlace(site.location);
      // The y difference is turned round because map rows count from north to south: from row 12
      // to row 10 gives 2, to the north.
      const direction = isInTown
        ? talk.directionTo(town, site)
        : t(`talk.direction.${directionOf(mapPixel.x - here.x, here.y - mapPixel.y)}`);
      return {
        label: t(isInTown ? 'bank.house' : 'holdings.house', { place }),
        note: t('bank.houseNote', { rooms: roomsOf(site.building.interior), direction }),
        value: gold(price),
        view: this.#frontOf(site),
        sure: () => t(isInTown ? 'bank.buyHouseSure' : 'bank.buyHouseInSure', { place, gold: price }),
        // The house is granted only after the payment succeeded. A failed one has taken nothing.
        deal: () => (this.#pay(account, price) ? this.#grant(site, price) : t('trade.refuse.tooPoor')),
      };
    });
  }

  /**
   * A house that the player was given is worth nothing to the bank, but can be given up for another in the
   * region.
   */
  #sellHouse(home: HomeRecord, account: BankAccount): Deal {
    const worth = houseWorth(home);
    const place = locationNameText(home.mapId, home.location);
    return {
      label: t(worth > 0 ? 'bank.sellHouse' : 'bank.giveUp', { place }),
      note: t(worth > 0 ? 'bank.sellHouseNote' : 'bank.giveUpNote'),
      value: gold(worth),
      sure: () => t(worth > 0 ? 'bank.sellHouseSure' : 'bank.giveUpSure', { place, gold: worth }),
      deal: () => {
        const { player } = this.world;
        // What was stored in the house goes to the player, so nothing is lost with it.
        for (const item of this.holdings.giveUp(home)) receive(player, item);
        // Gets the account as well as the home, and returns a text that is added to the bank's
        // message.
        const along = this.furnishing.giveUp(home, account);
        account.accountGold += worth;
        // Searches for the translated and the stored place name, as the deed may carry either.
        takeDeed(player, HOUSE_DEED, place, home.location);
        const done = worth > 0 ? t('bank.sold', { gold: worth }) : t('bank.givenUp');
        return sentences(done, along);
      },
    };
  }

  /**
   * Shared by purchase and reward. It records the house, hands over the deed and marks the site,
   * but takes no gold; the caller must have settled that.
   */
  #grant(site: BuildingSite, price: number): string {
    const { holdings, world, talk } = this;
    const { regionIndex, storedName, mapTableData } = site.location;
    const regionName = nameOfRegionNumber(world.data.maps, regionIndex);
    const house = { buildingKey: site.key, mapId: mapTableData.mapId, location: storedName };
    const home = grantHouseDeed(holdings.homes, regionIndex, house, {
      regionName,
      // The text of the note becomes the deed's name, so a full stop at its end is cut off, in
      // Latin or East Asian script.
      addNote: (text) => giveDeed(world.player, HOUSE_DEED, text.replace(/[.。]$/, '')),
    });
    // Zero for a reward, which is how a house given for free can be told from a bought one later.
    home.price = price;
    // Whole days, rounded down: minute 3,000 lies in day 2.
    home.since = Math.floor(world.clock.ownMinutes / MINUTES_PER_DAY);
    talk.mark(site);
    return t('bank.houseBought', { key: keyOf('decorate') });
  }

  /** The building's largest model, for the preview. */
  #frontOf({ building }: BuildingSite): CpuMesh | undefined {
    const meshes = building.exterior.models.map(({ modelId }) => this.world.data.mesh(modelId));
    // The number of indices stands for size. A building without models gives undefined, and so no
    // preview.
    return meshes.sort((a, b) => b.indices.length - a.indices.length)[0];
  }

  /**
   * Gives the player a free house as a reward, of the middle price in town. Returns the message, or null if no
   * house is available.
   */
  give({ location }: BuildingSite): string | null {
    const town = this.world.townHere();
    const houses = town ? this.#forSale(town) : [];
    // With five houses this is the third, with four also the third, the dearer of the middle two.
    // An empty list gives undefined and ends in null below.
    const house = houses[Math.floor(houses.length / 2)];
    if (!house || homeIn(this.holdings.homes, location.regionIndex)) return null;
    return this.#grant(house, 0);
  }

  /** The cheapest first. */
  #forSale({ sites }: TownStage): readonly BuildingSite[] {
    // The filter makes a new list, so sorting does not disturb the town's own. Quality can stand
    // in for the price, which is computed from it.
    return sites.filter(isForSale).sort((a, b) => a.building.data.quality - b.building.data.quality);
  }

  /** Houses have no sign, so they are named after the nearest place that has one. */
  #whereabouts(town: TownStage, site: BuildingSite): string {
    const { talk, world } = this;
    const [x, , z] = talk.positionOf(town, site);
    const away = (other: BuildingSite) => {
      const [ox, , oz] = talk.positionOf(town, other);
      return Math.hypot(ox - x, oz - z);
    };
    // Sorts a copy by straight distance on the ground, ignoring height. Without any named site,
    // the place's own name is used.
    const [nearest] = [...talk.namedSites()].sort((a, b) => away(a) - away(b));
    return nearest ? world.buildingName(nearest) : nameOfPlace(site.location);
  }

  /** The player can buy one ship of each kind, and sell it back. */
  #shipDeals(region: number, account: BankAccount): readonly Deal[] {
    const harbour = this.#nearestHarbour(region);
    return HULLS.flatMap((hull): readonly Deal[] => {
      const { price, seller } = hull;
      if (seller !== 'bank' || price === null) return [];
      // A prize of the same kind does not count, so it neither blocks a purchase nor is sold here.
      const own = this.fleet.boats.find((boat) => boat.hull === hull && !boat.prize);
      if (own) return [this.#buyBack(own, price, account)];
      // Selling a ship back needs no harbour in the region, but buying one does, as she is
      // delivered there.
      return harbour ? [this.#sellShip(hull, price, harbour, region, account)] : [];
    });
  }

  #buyBack(boat: Boat, price: number, account: BankAccount): Deal {
    const ship = hullName(boat.hull);
    const owed = wagesOwed(boat, this.world.clock.ownMinutes);
    // Unpaid wages are taken off, but never below zero: 900 for the ship and 50 for cargo with
    // 1,200 owed gives 0, not a debt.
    const worth = Math.max(0, shipWorth(price, boat) + cargoWorth(this.fleet, boat) - owed);
    return {
      label: t('bank.sellShip', { ship }),
      value: gold(worth),
      ...saleTerms(this.fleet, boat),
      sure: () => t('bank.sellShipSure', { ship, gold: worth }),
      deal: () => {
        // The deed is not taken here. That is left to the listener on `fleet.gone` in the
        // constructor.
        this.fleet.remove(boat);
        account.accountGold += worth;
        return t('bank.sold', { gold: worth });
      },
    };
  }

  #sellShip(hull: Hull, price: number, harbour: Harbour, region: number, account: BankAccount): Deal {
    const ship = hullName(hull);
    const place = harbour.name;
    return {
      label: ship,
      note: t('bank.shipNote', { place }),
      value: gold(price),
      view: this.world.data.mesh(hull.model),
      sure: () => t('bank.buyShipSure', { ship, place, gold: price }),
      deal: () => {
        // Asked before any gold moves, so a refused purchase costs nothing.
        if (this.fleet.refusal) return this.fleet.refusal;
        // Lets `purchaseShip` add the ship without knowing the fleet: adding her means sending her
        // to the harbour.
        const books = { add: () => void this.fleet.sendTo(hull, harbour.pixel) };
        const { accounts } = this.holdings;
        const { rarezi } = account;
        const { kind } = purchaseShip(accounts, region, { price }, books, this.#purse(account), { rarezi });
        if (kind !== 'purchased') return t('trade.refuse.tooPoor');
        // The deed follows only a completed purchase. Its name is built with the ship's, by which
        // it is found again when she is gone.
        giveDeed(this.world.player, SHIP_DEED, t('bank.shipDeed', { ship }));
        return t('bank.shipBought', { place });
      },
    };
  }

  /** The region's nearest harbour. Ships are only sold where there is one. */
  #nearestHarbour(region: number): Harbour | null {
    const { maps } = this.world.data;
    const here = this.world.streamer.current;
    // An unknown region counts as one without places, and places whose data cannot be loaded are
    // skipped.
    const harbours = (maps.getRegion(region)?.mapTable ?? []).flatMap((_, place) => {
      const location = maps.getLocation(region, place);
      return location && isPort(location) ? [location] : [];
    });
    // Measured in map pixels from the one where the player is now, not from the bank's record.
    const away = ({ x, y }: MapPixel) => Math.hypot(x - here.x, y - here.y);
    const [nearest] = harbours.sort((a, b) => away(a.mapPixel) - away(b.mapPixel));
    return nearest ? { name: nameOfPlace(nearest), pixel: nearest.mapPixel } : null;
  }
}
