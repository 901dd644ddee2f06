/** Services for gold: trade, repairs, rooms, healing and training. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { FACTION } from '../../core/codes/factions';
import type { PersonLook } from '../../core/codes/people';
import { BUILDING } from '../../core/codes/places';
import { nameOfPlace } from '../../land/places/placeNames';
import type { Person } from '../../life/towns/resident';
import type { Entity, Skill } from '../../rules/entity';
import { factionOf } from '../../rules/guilds/factions';
import {
  daysToPromotion,
  GUILD_SERVICES,
  GUILDS,
  type GuildRow,
  guildServiceAllowed,
  joinGuild,
  mayUse,
  membershipIn,
  promote,
  rankTitle,
} from '../../rules/guilds/guilds';
import { lootRarityOn } from '../../rules/loot/rarity';
import { SPELLS } from '../../rules/magic/spells';
import {
  CHAIR_ACCOUNT_DAYS,
  CHAIR_MEMBER_DAYS,
  COUNCIL,
  HEAD,
  MERIT_WEEKS,
} from '../../rules/online/guilds/chapters';
import {
  BLESSING_LUCK,
  blessingPrice,
  buyBlessing,
  buyCure,
  buyHealing,
  buySpell,
  curingPrice,
  healingPrice,
  identify,
  identifyPrice,
  pay,
  roomPrice,
  spellPrice,
} from '../../rules/shops/services';
import { stockShop } from '../../rules/shops/stock';
import { nameOf } from '../../rules/tableNames';
import type { BuildingSite, StandingPerson } from '../../scenes/scene';
import { addressText, sentences } from '../../text/compose';
import { listText, t } from '../../text/textManager';
import { missingForRank } from '../../ui/character/guildWords';
import { spellLine } from '../../ui/character/spellWords';
import { itemName } from '../../ui/inventory/itemWords';
import { showPiece } from '../../ui/inventory/pieceWindow';
import {
  mountReforgeWindow,
  REFORGE_GUILD_PAGES,
  REFORGE_SMITH_PAGES,
  type ReforgePage,
} from '../../ui/inventory/reforgeWindow';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { mountEnhancedTrade, showRepairs } from '../../ui/trade/enhancedTrade';
import { type Service, showServices } from '../../ui/trade/serviceList';
import type { PlayerLife } from '../character/playerLife';
import { sellsSteps } from '../travel/journeySettings';
import type { WorldRuntime } from '../worldRuntime';
import { GuildServices, type ServiceTopics } from './guildServices';
import { servesHouse } from './houseStaff';
import { lessonsIn } from './lessons';
import { keyOf, type TownLedger } from './townLedger';

/**
 * Building types whose staff get the topics of `#shop`. Taverns also sell through `trade`, but
 * have their own branch in `topics`, and `unattended` does not open them.
 */
const SHOPS: readonly number[] = [
  BUILDING.Alchemist,
  BUILDING.Armorer,
  BUILDING.Bookseller,
  BUILDING.ClothingStore,
  BUILDING.GemStore,
  BUILDING.GeneralStore,
  BUILDING.PawnShop,
  BUILDING.WeaponSmith,
];
const REPAIRS: readonly number[] = [BUILDING.Armorer, BUILDING.WeaponSmith];
const NIGHTS = [1, 3, 7] as const;
/** Price of teleportation for members who do not yet have it free of charge. */
const TELEPORT_PRICE = 150;
/** Kind of goods at a stall, by the prefix of its keeper's look. */
const STALLS = [
  ['farmer', BUILDING.Tavern],
  ['shopkeeperWoman', BUILDING.ClothingStore],
  ['shopkeeperMan', BUILDING.Alchemist],
] as const;
/**
 * Given to `stockShop` and to the trade window alike, so both work with the same quality.
 */
const STALL_QUALITY = 5;
/**
 * An upper limit: the first 8 things are kept, and a shorter stock stays as it is.
 */
const STALL_THINGS = 8;

/**
 * Turns the person the player talks to into talk topics. `topics` picks the branch by place and
 * building, and each topic does its work only in `answer`, which opens a window and returns null,
 * or returns the text to be spoken.
 */
export class TownServices {
  /** Topics for other buildings, keyed by building type. Set by their features. */
  readonly counters = new Map<number, (site: BuildingSite) => readonly TalkTopic[]>();
  /** See `PlayerMaps.openTeleportMap`. */
  openTeleportMap: (pays: () => boolean) => string | null = () => null;

  readonly guilds: GuildServices;

  constructor(
    private readonly world: WorldRuntime,
    private readonly life: PlayerLife,
    private readonly ledger: TownLedger,
  ) {
    this.guilds = new GuildServices(world, ledger);
  }

  /** Services that this person offers. Empty for guests. */
  topics(person: StandingPerson, { look }: Person): readonly TalkTopic[] {
    // Outdoors there is no site, so a merchant gets the stall and everybody else nothing. Indoors
    // the person must also serve the house.
    const { scene, factionId } = person;
    const { site } = scene;
    if (!site && factionId === FACTION.Merchants) return [this.#stall(person, look)];
    if (!site || !servesHouse(person, look)) return [];
    const { buildingType, factionId: owner } = site.building.data;
    // The order decides: shops and taverns come before `counters`, so a counter registered for one
    // of their types is not consulted. Guilds come last and are found by the faction that owns the
    // building, not by its type.
    if (SHOPS.includes(buildingType)) return this.#shop(site);
    if (buildingType === BUILDING.Tavern) return this.#tavern(site);
    const counter = this.counters.get(buildingType);
    if (counter) return counter(site);
    const guild = GUILDS.find(({ faction }) => faction === owner);
    return guild ? this.#guild(site, guild) : [];
  }

  /**
   * Builds a topic that opens a list of things to buy. `services` and `gold` are passed on as
   * functions, so the window can ask for fresh rows and the current purse after a purchase.
   * `nothing` is the text for an empty list.
   */
  #list(label: string, nothing: string, services: () => readonly Service[], about?: string): TalkTopic {
    const gold = () => this.world.player.gold;
    return {
      label,
      answer: () => {
        showServices({ title: label, nothing, gold, services, ...(about ? { about } : {}) });
        return null;
      },
    };
  }

  /**
   * Returns the function that opens the shelves of a shop without a keeper. Null if the building is no shop.
   */
  unattended(site: BuildingSite): (() => void) | null {
    if (!SHOPS.includes(site.building.data.buildingType)) return null;
    // The label stays empty because this topic is never listed; only its answer is called.
    return () => void this.trade(site, '').answer?.('normal');
  }

  /** The topic that opens the shelves of a shop. */
  trade(site: BuildingSite, label: string): TalkTopic {
    const { world, ledger } = this;
    const { buildingType, quality } = site.building.data;
    return {
      label,
      answer: () => {
        // Read when the topic is answered, not when it is built, so the clock at that moment
        // decides whether the goods are renewed. The array belongs to the ledger: what the window
        // takes out of it stays sold until the next period.
        const shelves = ledger.shelves(site, world.clock.ownMinutes);
        const shop = { building: buildingType, quality, shelves };
        const title = world.buildingName(site);
        const isNeeded = world.hands.onQuickKey;
        mountEnhancedTrade({ title, customer: world.player, bag: world.crafts.bag(), shop, isNeeded });
        return null;
      },
    };
  }

  /** The goods of a stall depend on its keeper's look. */
  #stall(person: StandingPerson, look: PersonLook): TalkTopic {
    const { world, ledger } = this;
    // The first prefix that fits wins, and a look that fits none gets the goods of a pawn shop.
    const building = STALLS.find(([keeper]) => look.startsWith(keeper))?.[1] ?? BUILDING.PawnShop;
    return {
      label: t('serve.stall'),
      answer: () => {
        // The ledger calls this function only if it has no goods of the current period for this
        // keeper. The list is cut before it is stored, so the ledger keeps no more than the stall
        // shows.
        const shelves = ledger.stall(person.nameSeed, world.clock.ownMinutes, (random) =>
          stockShop(building, STALL_QUALITY, random).slice(0, STALL_THINGS),
        );
        const title = t('world.stall', { name: world.personName(person) });
        mountEnhancedTrade({
          title,
          customer: world.player,
          bag: world.crafts.bag(),
          shop: { building, quality: STALL_QUALITY, shelves },
          isNeeded: world.hands.onQuickKey,
        });
        return null;
      },
    };
  }

  // --- Shops and taverns

  #shop(site: BuildingSite): readonly TalkTopic[] {
    // Everybody here trades. Smiths add repairs and the reforging bench, and pawn shops add
    // identification.
    const { buildingType, quality } = site.building.data;
    return [
      this.trade(site, t('serve.trade')),
      ...(REPAIRS.includes(buildingType) ? [this.#repairs(site), ...this.#bench(REFORGE_SMITH_PAGES)] : []),
      ...(buildingType === BUILDING.PawnShop ? [this.#naming(quality)] : []),
    ];
  }

  #repairs(site: BuildingSite): TalkTopic {
    const { world } = this;
    const title = world.buildingName(site);
    // The key is the one under which the ledger knows the house, so it differs between towns that
    // use the same building key.
    const smith = {
      key: keyOf(site),
      name: addressText(title, nameOfPlace(site.location)),
      quality: site.building.data.quality,
    };
    return {
      label: t('serve.repair'),
      answer: () => {
        showRepairs({ title, smith, customer: world.player, now: () => world.clock.ownMinutes });
        return null;
      },
    };
  }

  /** Reforging of rare items, with the pages that this person can do. None if rarity is switched off. */
  #bench(pages: readonly ReforgePage[]): readonly TalkTopic[] {
    const answer = () => {
      mountReforgeWindow(this.world.player, pages, this.world.hands.onQuickKey);
      return null;
    };
    return lootRarityOn() ? [{ label: t('reforge.title'), answer }] : [];
  }

  /**
   * One row for each unidentified item. The price depends on the player and the quality of the
   * house, not on the item, so all rows cost the same. The item is shown only if `identify`
   * succeeds; otherwise the purchase ends without a word.
   */
  #naming(quality: number): TalkTopic {
    const { player } = this.world;
    return this.#list(t('serve.identify'), t('serve.nothingStrange'), () =>
      player.items
        .filter(({ unidentified }) => unidentified)
        .map((item) => ({
          label: itemName(item),
          item,
          price: identifyPrice(player, quality),
          buy: () => {
            if (identify(player, item, quality)) showPiece(item, player);
            return null;
          },
        })),
    );
  }

  #tavern(site: BuildingSite): readonly TalkTopic[] {
    const { player, clock } = this.world;
    const { quality } = site.building.data;
    return [
      this.#list(t('serve.room'), '', () =>
        NIGHTS.map((nights) => {
          // Calculated once for the row and used again in `buy`, so the player is charged the
          // amount that was shown.
          const price = roomPrice(player, nights, quality);
          return {
            label: t('serve.nights', { n: nights }),
            price,
            buy: () => {
              // Payment comes first: if `pay` fails, the ledger is not touched and no text is
              // returned.
              if (!pay(player, price)) return null;
              // The ledger adds to time already paid. Taking 3 nights while one is left gives four
              // in all.
              this.ledger.rent(site, clock.ownMinutes, nights * MINUTES_PER_DAY);
              return t('serve.rented');
            },
          };
        }),
      ),
      this.trade(site, t('serve.food')),
    ];
  }

  // --- Guilds and temples

  #guild(site: BuildingSite, row: GuildRow): readonly TalkTopic[] {
    const { player } = this.world;
    const { quality } = site.building.data;
    // Maps each service to a function that makes its topics, so that nothing is built for services
    // the player may not use. Later entries replace earlier ones: `guilds.topics` can override
    // those above it, while the two null entries below it hold whatever it returns.
    const topics: ServiceTopics = {
      Healing: () => [this.#healing(row)],
      // `#healing` lists both treatments. For a member who may use Healing, a second topic here
      // would be a duplicate, so this entry gives one only when curing is all the player may have.
      CureDisease: () => (mayUse(player, row, 'Healing') ? [] : [this.#healing(row)]),
      Blessing: () => [this.#blessing(row)],
      BuySpells: () => [this.#spells(quality)],
      Identify: () => [this.#naming(quality), ...this.#bench(REFORGE_GUILD_PAGES)],
      Repair: () => [this.#repairs(site)],
      Training: () => [this.#training(row.skills, quality)],
      Teleport: () => [this.#teleport()],
      ...this.guilds.topics(site, row),
      // Handled by `Resting`: members can use any bed in the hall.
      Rooms: null,
      // `Summoning` adds these topics.
      DaedraSummoning: null,
    };
    // `GUILD_SERVICES` sets the order of the topics. A service that is null or absent in the table
    // adds none. Paid teleportation and membership always follow at the end.
    return [
      ...GUILD_SERVICES.flatMap((service) =>
        mayUse(player, row, service) ? (topics[service]?.() ?? []) : [],
      ),
      ...this.#soldStep(row),
      this.#membership(row),
    ];
  }

  /** Treatment of wounds and diseases, as far as the guild offers each. */
  #healing(row: GuildRow): TalkTopic {
    const { player } = this.world;
    // An override that has ended no longer counts as a curse.
    const curse = player.racialOverride?.ended ? undefined : player.racialOverride?.kind;
    // Also above the treatment of their wounds.
    const about = curse && t(curse === 'vampire' ? 'serve.noCure.vampire' : 'serve.noCure.beast');
    // For a cursed player `about` already explains the matter, so the text for an empty list is
    // left blank.
    const nothing = curse ? '' : t('serve.nothingToHeal');
    // Worked out anew on each call. A row needs both the right to its service and a price above 0,
    // so a healthy player sees none, and a rank that allows only one treatment shows only that
    // one.
    const services = () => [
      ...(mayUse(player, row, 'Healing') && healingPrice(player) > 0
        ? [
            {
              label: t('serve.wounds'),
              price: healingPrice(player),
              buy: () => (buyHealing(player) ? t('serve.healed') : null),
            },
          ]
        : []),
      ...(mayUse(player, row, 'CureDisease') && curingPrice(player) > 0
        ? [
            {
              label: t('serve.illness'),
              price: curingPrice(player),
              buy: () => (buyCure(player) ? t('serve.cured') : null),
            },
          ]
        : []),
    ];
    return this.#list(t('serve.heal'), nothing, services, about);
  }

  #blessing({ name, faction }: GuildRow): TalkTopic {
    const { player } = this.world;
    // Takes the name of the parent faction, or of the faction itself if it has no parent. The name
    // of the guild row is the last resort, when the faction table has no entry.
    const god = factionOf(factionOf(faction)?.parent ?? faction)?.name ?? name;
    // While a blessing is active the list is empty, which brings up the text that the player is
    // blessed already. Effects marked as ended do not count.
    return this.#list(t('serve.bless'), t('serve.blessedAlready'), () =>
      player.activeEffects.some(({ source, ended }) => source === 'blessing' && !ended)
        ? []
        : [
            {
              label: t('serve.blessing', { name: nameOf('guild', name) }),
              note: t('serve.blessingNote', { n: BLESSING_LUCK }),
              price: blessingPrice(player),
              buy: () => (buyBlessing(player, god) ? t('serve.blessed') : null),
            },
          ],
    );
  }

  #spells(quality: number): TalkTopic {
    const { player } = this.world;
    // Offers spells that have a price and that the player does not know by name. The cheapest come
    // first, by the price this player pays and not the one in the table. Sorting happens in place,
    // but on the array made by `map`, so `SPELLS` keeps its order.
    return this.#list(t('serve.spells'), t('serve.noSpells'), () =>
      SPELLS.filter(({ price, name }) => price > 0 && !player.spells.some((known) => known.name === name))
        .map((spell) => ({ spell, price: spellPrice(player, spell, quality) }))
        .sort((a, b) => a.price - b.price)
        .map(({ spell, price }) => ({
          label: nameOf('spell', spell.name),
          note: spellLine(player, spell),
          price,
          buy: () =>
            buySpell(player, spell, quality)
              ? t('serve.learnt', { name: nameOf('spell', spell.name) })
              : null,
        })),
    );
  }

  #training(skills: readonly Skill[], quality: number): TalkTopic {
    const { world, life, ledger } = this;
    return this.#list(t('serve.train'), t('serve.noLessons'), () =>
      lessonsIn(world, life, ledger, skills, quality),
    );
  }

  /**
   * Without a price the teleportation is free and the label names no gold.
   */
  #teleport(price = 0): TalkTopic {
    return {
      label: price > 0 ? t('serve.teleportFor', { gold: price }) : t('serve.teleport'),
      answer: () => {
        const { player } = this.world;
        // Only compares; no gold is taken yet. The charge sits in the function handed to the map,
        // which has to call it and heed its result, since `pay` can still fail there.
        if (player.gold < price) return t('trade.refuse.tooPoor');
        return this.openTeleportMap(() => pay(player, price));
      },
    };
  }

  /** With the setting on, members can pay for teleportation before their rank includes it. */
  #soldStep(row: GuildRow): readonly TalkTopic[] {
    // Nothing is sold to strangers, with the setting off, or to members whose rank already
    // includes the service.
    const membership = membershipIn(this.world.player, row.key);
    if (!membership || !sellsSteps() || mayUse(this.world.player, row, 'Teleport')) return [];
    // A copy of the membership at the top rank, used to ask whether this guild grants
    // teleportation at all. The real membership is left alone. With 10 titles the top rank is 9,
    // as ranks count from 0.
    const highest = { ...membership, rank: row.titles.length - 1 };
    return guildServiceAllowed(row, highest, 'Teleport') ? [this.#teleport(TELEPORT_PRICE)] : [];
  }

  /**
   * Offers to join or to be promoted, depending on whether the player is a member when the topics
   * are built. After joining, the topics have to be read again for the second form to appear.
   */
  #membership(row: GuildRow): TalkTopic {
    const { player, clock } = this.world;
    const membership = membershipIn(player, row.key);
    if (!membership) {
      return {
        label: t('serve.join', { name: nameOf('guild', row.name) }),
        // New members start at rank 0, so the reply names the services of that rank and the next
        // rank that adds some. A refusal names what is missing for rank 0.
        answer: () =>
          joinGuild(player, row, clock.ownMinutes)
            ? sentences(
                t('serve.joined', {
                  name: nameOf('guild', row.name),
                  title: rankTitle(row, 0, player),
                }),
                ...rankBrings(player, row, 0, this.world.others.highestReview),
              )
            : t('serve.unfit', { missing: missingForRank(player, row, 0) }),
      };
    }
    return {
      label: t('serve.promote'),
      answer: () => {
        const highest = this.world.others.highestReview;
        // At the highest rank that a review gives, `promote` is not even tried and the player
        // hears how the seats above are won. If reviews reach `HEAD`, this is skipped and the
        // usual path applies.
        if (membership.rank >= highest && highest < HEAD) return chairWords();
        const days = daysToPromotion(membership, clock.ownMinutes);
        if (promote(player, row, clock.ownMinutes, highest) === null) {
          const next = membership.rank + 1;
          // Ranks index `titles`, so a missing next title means that the player is at the top.
          const isHighest = row.titles[next] === undefined;
          const owed = this.world.others.standing?.owedBy(row.key);
          const missing = missingForRank(player, row, next, owed);
          // Every requirement is met and a next rank exists, so only the waiting time is left to
          // name.
          if (!isHighest && missing === '') return sentences(t('guild.rankNeeds.paced', { days }));
          return isHighest
            ? t('serve.highest')
            : sentences(
                t('serve.notYet', { title: rankTitle(row, next, player), missing }),
                ...laterBrings(player, row, membership.rank, highest),
              );
        }
        // Read after `promote`, so `membership.rank` is taken as the new rank. This counts on
        // `promote` updating the same object that was looked up when the topic was built.
        return sentences(
          t('serve.promoted', { title: rankTitle(row, membership.rank, player) }),
          ...rankBrings(player, row, membership.rank, highest),
        );
      },
    };
  }
}

/** What a chair offers, where only Merit gives the highest ranks. An order's gives no house. */
const seatWords = (row: GuildRow, rank: number): string =>
  row.kind === 'order'
    ? t('knight.seatHouse', { officer: COUNCIL, master: HEAD })
    : t('guild.seatService', { rank, officer: COUNCIL, master: HEAD });

/** Why the guild does not promote a player to its highest ranks. */
const chairWords = (): string =>
  sentences(
    t('guild.rankNeeds.seat', { officer: COUNCIL, master: HEAD }),
    t('guild.rankNeeds.seatMerit', {
      weeks: MERIT_WEEKS,
      days: CHAIR_MEMBER_DAYS,
      age: CHAIR_ACCOUNT_DAYS,
    }),
  );

/**
 * Compares for equality, so it names only what is new at this rank and not what lower ranks
 * already gave.
 */
const servicesFrom = ({ services }: GuildRow, wanted: number): string =>
  listText(services.filter(({ rank }) => rank === wanted).map(({ name }) => t(`guild.service.${name}`)));

/** Text about the services that a rank adds, and the next rank with new ones. */
function rankBrings(member: Entity, row: GuildRow, rank: number, highest: number): readonly string[] {
  // An empty text means that the rank adds nothing, and the sentence about it is then left out.
  const services = servicesFrom(row, rank);
  return [
    ...(services ? [t('serve.rankBrings', { services })] : []),
    ...laterBrings(member, row, rank, highest),
  ];
}

/** `highest` is the highest rank that a review gives. */
function laterBrings(member: Entity, row: GuildRow, rank: number, highest: number): readonly string[] {
  // The lowest rank above the present one that adds a service. With services at ranks 0, 2 and 5,
  // rank 2 gives 5. From rank 5 nothing is left, `Math.min` returns Infinity, no title has that
  // index, and the result is empty.
  const next = Math.min(...row.services.map((service) => service.rank).filter((asked) => asked > rank));
  return row.titles[next] === undefined
    ? []
    : [
        t('serve.laterBrings', { title: rankTitle(row, next, member), services: servicesFrom(row, next) }),
        ...(next > highest ? [seatWords(row, next)] : []),
      ];
}
