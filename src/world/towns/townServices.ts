/** What people do for gold where they serve: sell, repair, let rooms, heal, teach. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import type { Person } from '../../life/towns/resident';
import { skillName } from '../../rules/character/skills';
import type { Skill } from '../../rules/entity';
import {
  GUILDS,
  type GuildRow,
  guildOf,
  guildServiceAllowed,
  joinGuild,
  membershipIn,
  promote,
} from '../../rules/guilds/guilds';
import { SPELLS } from '../../rules/magic/spells';
import {
  buyBlessing,
  buyCure,
  buyHealing,
  buySpell,
  curingPrice,
  healingPrice,
  identify,
  identifyPrice,
  pay,
  repair,
  repairPrice,
  roomPrice,
  spellPrice,
  TRAINING_CEILING,
  TRAINING_HOURS,
  train,
  trainingPrice,
} from '../../rules/shops/services';
import type { StandingPerson } from '../../scenes/people/standingPeople';
import type { BuildingSite } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { itemName } from '../../ui/inventory/itemWords';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { mountEnhancedTrade } from '../../ui/trade/enhancedTrade';
import { type Service, showServices } from '../../ui/trade/serviceList';
import type { PlayerLife } from '../character/playerLife';
import type { WorldRuntime } from '../worldRuntime';
import { GuildServices } from './guildServices';
import type { TownLedger } from './townLedger';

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
/** People who are guests in a house, not its hands. */
const GUESTS = /drinker|beggar|bard|dancer|boy|girl|old|sailor|farmer|thief/;
const NIGHTS = [1, 3, 7] as const;
/** A blessing's price is counted by the level. */
const BLESSING = 100;

export class TownServices {
  /** What is done over other counters, by the type of the building. */
  readonly counters = new Map<number, (site: BuildingSite) => readonly TalkTopic[]>();
  /** Lets the player choose a place and stand before it. */
  openTeleportMap: () => void = () => {};

  readonly guilds: GuildServices;

  constructor(
    private readonly world: WorldRuntime,
    private readonly life: PlayerLife,
    private readonly ledger: TownLedger,
  ) {
    this.guilds = new GuildServices(world, ledger);
  }

  /** What this person does for the player; nothing for whoever is a guest here. */
  topics({ scene, who }: StandingPerson, { look }: Person): readonly TalkTopic[] {
    const { site } = scene;
    if (!site || GUESTS.test(look) || (who && who.work !== site.key)) return [];
    const { buildingType, factionId } = site.building.data;
    if (SHOPS.includes(buildingType)) return this.#shop(site);
    if (buildingType === BUILDING.Tavern) return this.#tavern(site);
    const counter = this.counters.get(buildingType);
    if (counter) return counter(site);
    const guild = GUILDS.find(({ faction }) => faction === factionId);
    return guild ? this.#guild(site, guild) : [];
  }

  #list(label: string, nothing: string, services: () => readonly Service[]): TalkTopic {
    const gold = () => this.world.player.gold;
    return {
      label,
      answer: () => {
        showServices({ title: label, nothing, gold, services });
        return null;
      },
    };
  }

  #trade(site: BuildingSite, label: string): TalkTopic {
    const { world, ledger } = this;
    const { buildingType, quality } = site.building.data;
    return {
      label,
      answer: () => {
        const shelves = ledger.shelves(site, world.clock.minutes);
        const shop = { building: buildingType, quality, shelves };
        mountEnhancedTrade({ title: world.buildingName(site), customer: world.player, shop });
        return null;
      },
    };
  }

  // --- Shops and taverns

  #shop(site: BuildingSite): readonly TalkTopic[] {
    const { buildingType, quality } = site.building.data;
    return [
      this.#trade(site, t('serve.trade')),
      ...(REPAIRS.includes(buildingType) ? [this.#repairs(quality)] : []),
      ...(buildingType === BUILDING.PawnShop ? [this.#naming(quality)] : []),
    ];
  }

  #repairs(quality: number): TalkTopic {
    const { player } = this.world;
    return this.#list(t('serve.repair'), t('serve.nothingBroken'), () =>
      player.items
        .filter((item) => repairPrice(player, item, quality) > 0)
        .map((item) => ({
          label: itemName(item),
          price: repairPrice(player, item, quality),
          buy: () => (repair(player, item, quality) ? t('serve.repaired') : null),
        })),
    );
  }

  #naming(quality: number): TalkTopic {
    const { player } = this.world;
    return this.#list(t('serve.identify'), t('serve.nothingStrange'), () =>
      player.items
        .filter(({ unidentified }) => unidentified)
        .map((item) => ({
          label: itemName(item),
          price: identifyPrice(player, quality),
          buy: () => (identify(player, item, quality) ? t('serve.itIs', { name: item.name }) : null),
        })),
    );
  }

  #tavern(site: BuildingSite): readonly TalkTopic[] {
    const { player, clock } = this.world;
    const { quality } = site.building.data;
    return [
      this.#list(t('serve.room'), '', () =>
        NIGHTS.map((nights) => {
          const price = roomPrice(player, nights, quality);
          return {
            label: t('serve.nights', { n: nights }),
            price,
            buy: () => {
              if (!pay(player, price)) return null;
              this.ledger.rent(site, clock.minutes, nights * MINUTES_PER_DAY);
              return t('serve.rented');
            },
          };
        }),
      ),
      this.#trade(site, t('serve.food')),
    ];
  }

  // --- Guilds and temples

  #guild(site: BuildingSite, row: GuildRow): readonly TalkTopic[] {
    const { player } = this.world;
    const { quality } = site.building.data;
    const may = (service: string) =>
      guildServiceAllowed(guildOf(row), membershipIn(player, row.key), service);
    return [
      ...(may('Healing') ? [this.#healing()] : []),
      ...(may('Blessing') ? [this.#blessing(row)] : []),
      ...(may('BuySpells') ? [this.#spells(quality)] : []),
      ...(may('Identify') ? [this.#naming(quality)] : []),
      ...(may('Repair') ? [this.#repairs(quality)] : []),
      ...(may('Training') ? [this.#training(row.skills)] : []),
      ...(may('Teleport') ? [this.#teleport()] : []),
      ...this.guilds.topics(site, row),
      this.#membership(row),
    ];
  }

  #healing(): TalkTopic {
    const { player } = this.world;
    return this.#list(t('serve.heal'), t('serve.nothingToHeal'), () => [
      ...(healingPrice(player) > 0
        ? [
            {
              label: t('serve.wounds'),
              price: healingPrice(player),
              buy: () => (buyHealing(player) ? t('serve.healed') : null),
            },
          ]
        : []),
      ...(curingPrice(player) > 0
        ? [
            {
              label: t('serve.illness'),
              price: curingPrice(player),
              buy: () => (buyCure(player) ? t('serve.cured') : null),
            },
          ]
        : []),
    ]);
  }

  #blessing({ name }: GuildRow): TalkTopic {
    const { player } = this.world;
    return this.#list(t('serve.bless'), t('serve.blessedAlready'), () =>
      player.activeEffects.some(({ source, ended }) => source === 'blessing' && !ended)
        ? []
        : [
            {
              label: t('serve.blessing', { name }),
              price: BLESSING * player.level,
              buy: () => (buyBlessing(player, name) ? t('serve.blessed') : null),
            },
          ],
    );
  }

  #spells(quality: number): TalkTopic {
    const { player } = this.world;
    return this.#list(t('serve.spells'), t('serve.noSpells'), () =>
      SPELLS.filter(({ price, name }) => price > 0 && !player.spells.some((known) => known.name === name))
        .map((spell) => ({ spell, price: spellPrice(player, spell, quality) }))
        .sort((a, b) => a.price - b.price)
        .map(({ spell, price }) => ({
          label: spell.name,
          note: t(`spells.range.${spell.rangeType}`),
          price,
          buy: () => (buySpell(player, spell, quality) ? t('serve.learnt', { name: spell.name }) : null),
        })),
    );
  }

  #training(skills: readonly Skill[]): TalkTopic {
    const { world, ledger, life } = this;
    const { player, clock } = world;
    return this.#list(t('serve.train'), t('serve.noLessons'), () =>
      skills
        .filter((skill) => player.skills[skill] < TRAINING_CEILING)
        .map((skill) => ({
          label: `${skillName(skill)} (${player.skills[skill]})`,
          note: t('serve.lesson', { n: TRAINING_HOURS }),
          price: trainingPrice(player, skill),
          buy: () => {
            const refusal = train(player, skill, clock.minutes, ledger.lastLesson);
            if (refusal) return t(`serve.train.${refusal}`);
            clock.advance(TRAINING_HOURS * 60);
            ledger.lastLesson = clock.minutes;
            life.catchUp();
            return t('serve.trained', { skill: skillName(skill) });
          },
        })),
    );
  }

  #teleport(): TalkTopic {
    return {
      label: t('serve.teleport'),
      answer: () => {
        this.openTeleportMap();
        return null;
      },
    };
  }

  #membership(row: GuildRow): TalkTopic {
    const { player, clock } = this.world;
    const membership = membershipIn(player, row.key);
    if (!membership) {
      return {
        label: t('serve.join', { name: row.name }),
        answer: () =>
          joinGuild(player, row, clock.minutes)
            ? t('serve.joined', { name: row.name, title: row.titles[0] ?? '' })
            : t('serve.unfit', { skills: row.skills.map(skillName).join(', ') }),
      };
    }
    return {
      label: t('serve.promote'),
      answer: () => {
        const title = promote(player, row);
        return title ? t('serve.promoted', { title }) : t('serve.notYet');
      },
    };
  }
}
