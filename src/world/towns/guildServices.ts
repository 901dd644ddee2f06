/** Services of guilds and temples for their members: goods, crafting, the library, secrets and gifts. */

import { BUILDING } from '../../core/codes/places';
import { pick, type RandomSource } from '../../core/random';
import { type GuildRow, type GuildService, membershipIn } from '../../rules/guilds/guilds';
import { drawBook } from '../../rules/items/books';
import type { ItemRecord } from '../../rules/items/item';
import { makeByName } from '../../rules/items/makeItem';
import { addItemToList } from '../../rules/items/stacks';
import { makeRecipe } from '../../rules/magic/brewing';
import { makeMagicItem } from '../../rules/magic/magicItems';
import { makePotion, POTIONS } from '../../rules/magic/potions';
import { COUNCIL, HEAD } from '../../rules/online/guilds/chapters';
import { pay } from '../../rules/shops/services';
import type { BuildingSite } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { itemName, rarityShown } from '../../ui/inventory/itemWords';
import { readBookItem } from '../../ui/journal/bookWindow';
import { pickFromList } from '../../ui/parts/pickFromList';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { mountEnhancedTrade } from '../../ui/trade/enhancedTrade';
import { showItemMaker } from '../../ui/trade/itemMaker';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import { showSpellMaker } from '../../ui/trade/spellMaker';
import { secretPlace } from '../travel/secretPlaces';
import type { WorldRuntime } from '../worldRuntime';
import type { TownLedger, Ware } from './townLedger';

const POTIONS_ON_SALE = 12;
const RECIPES_ON_SALE = 3;
const MAGIC_ON_SALE = 9;
const SOUL_TRAPS = 3;
const BOOKS_TO_READ = 8;
/** Discount in percent per rank on enchanting. */
const DISCOUNT_PER_RANK = 4;
/** The fence buys everything, and haggles as badly as the simplest shop. */
const FENCE_QUALITY = 1;
const SECRET_PRICE = 60;
/** Armour that an order gives to its members, one piece per rank. */
const ARMS = [
  'Helm',
  'Gauntlets',
  'Boots',
  'Greaves',
  'Left Pauldron',
  'Right Pauldron',
  'Cuirass',
  'Kite Shield',
];
const MATERIALS = ['Steel', 'Steel', 'Silver', 'Elven'];

/**
 * An item without a rarity to show counts as ordinary, and the buyer of magic items refuses it.
 */
const isMagic = (item: ItemRecord) => rarityShown(item) !== undefined;
const times = <T>(count: number, make: () => T): T[] => Array.from({ length: count }, make);

/** Topics of each service; null if it has none. */
export type ServiceTopics = Readonly<Record<GuildService, (() => readonly TalkTopic[]) | null>>;

/**
 * Turns the services of a guild into topics of talk. Most open a window and say nothing; secrets
 * and gifts answer with a line of text. Stock comes from the town ledger, which gets a ware that
 * knows how to fill its shelves, while gifts are recorded on the player's membership.
 */
export class GuildServices {
  /**
   * Gives the player a house as a reward. Returns the message, or null if none is available. Set by the bank.
   */
  giveHouse: (site: BuildingSite) => string | null = () => null;

  constructor(
    private readonly world: WorldRuntime,
    private readonly ledger: TownLedger,
  ) {}

  /**
   * The rank is read once, when this is called, and is 0 for people who are not members. Each
   * entry is a function, so gifts are checked only when its topics are asked for.
   */
  topics(site: BuildingSite, row: GuildRow) {
    const { player, crafts } = this.world;
    const rank = membershipIn(player, row.key)?.rank ?? 0;
    // The null answer means that no line is spoken, as the window takes over.
    const opens = (label: string, show: () => unknown): TalkTopic => ({
      label,
      answer: () => {
        show();
        return null;
      },
    });
    // Checking with satisfies keeps the exact keys in the type, so a caller can call an entry
    // listed here without testing it for null.
    return {
      BuyPotions: () => [this.#sells(site, t('guild.potions'), this.#potions)],
      MakePotions: () => [opens(t('brew.title'), () => showPotionMaker(player, crafts.gathered()))],
      MakeSpells: () => [opens(t('make.title'), () => showSpellMaker(player))],
      BuyMagicItems: () => [this.#sells(site, t('guild.magic'), this.#magic(site))],
      SellMagicItems: () => [this.#sells(site, t('guild.sellMagic'), null, isMagic)],
      // Rank 5 gives 20 percent, and the discount of the player's enchanters is added to that.
      MakeMagicItems: () => [
        opens(t('enchant.title'), () =>
          showItemMaker(player, rank * DISCOUNT_PER_RANK + crafts.enchantersDiscount()),
        ),
      ],
      BuySoulTraps: () => [this.#sells(site, t('guild.souls'), SOUL_WARES)],
      // Accepts any item, and passes its own quality in place of the building's.
      SellStolen: () => [this.#sells(site, t('guild.fence'), null, () => true, FENCE_QUALITY)],
      Library: () => [opens(t('guild.library'), () => this.#library(site))],
      Spymaster: () => [this.#secret()],
      GiftOfArmour: () => this.#armour(row, rank),
      GiftOfHouse: () => this.#house(site, row),
    } satisfies Partial<ServiceTopics>;
  }

  /**
   * Makes the topic for every trade here. Without a ware the guild only buys, and without a rule
   * for buying it only sells, as the default refuses every item.
   */
  #sells(
    site: BuildingSite,
    label: string,
    ware: Ware | null,
    buys: (item: ItemRecord) => boolean = () => false,
    quality = site.building.data.quality,
  ): TalkTopic {
    const { world, ledger } = this;
    return {
      label,
      answer: () => {
        // Shelves are fetched when the topic is chosen, not when it is listed, so the time is that
        // of the visit. A null ware still needs shelves, which start empty.
        const shelves = ledger.shelves(site, world.clock.ownMinutes, ware ?? NOTHING_YET);
        const shop = { building: BUILDING.GuildHall, quality, shelves, buys };
        const isNeeded = world.hands.onQuickKey;
        const bag = world.crafts.bag();
        mountEnhancedTrade({ title: label, customer: world.player, bag, shop, isNeeded });
        return null;
      },
    };
  }

  readonly #potions: Ware = {
    name: 'potions',
    // Every potion and recipe is drawn on its own, so the same one can come up twice. Potions and
    // recipes are gathered separately, which keeps the potions in front.
    fill: (random) => [
      ...gathered(times(POTIONS_ON_SALE, () => makePotion(pick(random, POTIONS).key))),
      ...gathered(times(RECIPES_ON_SALE, () => makeRecipe(pick(random, POTIONS)))),
    ],
  };

  #magic({ building }: BuildingSite): Ware {
    // Better halls sell stronger goods: quality 10 gives level 7, and quality 0 still gives level
    // 1.
    const level = 1 + building.data.quality * 0.6;
    return {
      name: 'magic',
      fill: (random: RandomSource) =>
        times(MAGIC_ON_SALE, () => {
          // The mark is left out of the copy, so buyers see what they pay for.
          const { unidentified: _, ...item } = makeMagicItem(level, random);
          return item;
        }),
    };
  }

  #library(site: BuildingSite): void {
    // The names and the choice share this one array, so the chosen index must point into it
    // unchanged.
    const books = this.ledger.shelves(site, this.world.clock.ownMinutes, LIBRARY);
    pickFromList(books.map(itemName), (index) => readBookItem(books[index]!), t('guild.library'));
  }

  /** Sells the location of a place that is not on the player's map. */
  #secret(): TalkTopic {
    const { world } = this;
    return {
      label: t('guild.secret', { gold: SECRET_PRICE }),
      // The order matters: a place must be found before gold is taken, and its name is told only
      // after payment. A player who is too poor, or finds no place left, loses nothing.
      answer: () => {
        const tell = secretPlace(world);
        if (!tell) return t('guild.noSecret');
        if (!pay(world.player, SECRET_PRICE)) return t('trade.refuse.tooPoor');
        return t('guild.told', { place: tell() });
      },
    };
  }

  // --- Gifts, each given once. After the last one, members cannot ask for more.

  #giftsOf({ key }: GuildRow): readonly string[] {
    // People who are not members, and members without gifts so far, get an empty list.
    return membershipIn(this.world.player, key)?.gifts ?? [];
  }

  /**
   * Gives first and records after. If the giver returns null, nothing is noted and the member can
   * ask again later. People who are not members never reach the giver.
   */
  #gives(row: GuildRow, gift: string, give: () => string | null): string {
    const membership = membershipIn(this.world.player, row.key);
    const given = membership && give();
    if (!given) return t('guild.noGift');
    membership.gifts = [...this.#giftsOf(row), gift];
    return given;
  }

  /**
   * Pieces are given in the order of the list, and the first one missing from the record is next.
   * The topic stays while any piece is left, even if the rank is still too low for it.
   */
  #armour(row: GuildRow, rank: number): readonly TalkTopic[] {
    const { player } = this.world;
    // A member may have several pieces due after more than one promotion.
    const place = ARMS.findIndex((piece) => !this.#giftsOf(row).includes(piece));
    const piece = ARMS[place];
    // No piece is missing, so the topic disappears.
    if (!piece) return [];
    return [
      {
        label: t('guild.arms'),
        answer: () => {
          // Places count from 0: rank 3 is entitled to places 0, 1 and 2, and the piece at place 3
          // has to wait for rank 4.
          if (place >= rank) return t('guild.givenAlready');
          return this.#gives(row, piece, () => {
            // The metal improves along the list: places 0 to 4 give index 0 or 1, both steel, and
            // places 5 to 7 give index 2, silver.
            const item = makeByName(`${MATERIALS[Math.floor((place + 1) / 3)] ?? 'Steel'}:${piece}`);
            addItemToList(player.items, item);
            return t('guild.armed', { name: itemName(item) });
          });
        },
      },
    ];
  }

  #house(site: BuildingSite, row: GuildRow): readonly TalkTopic[] {
    // Once the house is on record, the topic is no longer offered.
    if (this.#giftsOf(row).includes('house')) return [];
    return [
      {
        label: t('guild.house'),
        answer: () =>
          // In the shared world the rank is a chair, which the player may lose again.
          this.world.others.highestReview < HEAD
            ? t('knight.seatHouse', { officer: COUNCIL, master: HEAD })
            : this.#gives(row, 'house', () => this.giveHouse(site)),
      },
    ];
  }
}

/**
 * Adds the items one by one to a new list, so that equal ones can stack as they do in a bag. The
 * given array stays as it is.
 */
function gathered(items: readonly ItemRecord[]): ItemRecord[] {
  const list: ItemRecord[] = [];
  for (const item of items) addItemToList(list, item);
  return list;
}

/**
 * Stands in where a guild only buys. These wares are declared below the class, which works because
 * its methods read them only when called.
 */
const NOTHING_YET: Ware = { name: 'bought', fill: () => [] };
const SOUL_WARES: Ware = { name: 'souls', fill: () => times(SOUL_TRAPS, () => makeByName('Soul Trap')) };
const LIBRARY: Ware = {
  name: 'library',
  // Books are kept by title, so a title drawn again does not take a second place on the shelf. The
  // limit of 100 draws ends the loop when too few titles turn up, and the library then has fewer
  // than eight books.
  fill(random) {
    const books = new Map<string, ItemRecord>();
    for (let tries = 0; tries < 100 && books.size < BOOKS_TO_READ; tries++) {
      const book = drawBook(random);
      books.set(book.name, book);
    }
    return [...books.values()];
  },
};
