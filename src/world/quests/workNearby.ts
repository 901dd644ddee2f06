/** Where there is always work, and so something to do: an inn for whoever is new here, later a guild of their calling. */

import type { LocationRecord } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { BUILDING, isTown } from '../../core/codes/places';
import type { QuestEngine } from '../../quests/machine/engine';
import type { QuestSite } from '../../quests/questHost';
import { firstErrands } from '../../quests/talk/offers';
import { type GuildRow, guildOfCalling, membershipIn } from '../../rules/guilds/guilds';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { BuildingSite } from '../../scenes/scene';
import type { Uses } from '../uses';
import { positionIn } from './questMarks';
import type { QuestSites } from './questSites';

/** An innkeeper as the lists see them. */
const HOST = { npc: '', name: '', sex: 'female', faction: 0, site: null, group: 'Merchants' } as const;

const isInn = ({ building: { data } }: BuildingSite): boolean => data.buildingType === BUILDING.Tavern;
const isHallOf =
  (faction: number) =>
  ({ building: { data } }: BuildingSite): boolean =>
    data.factionId === faction;

export class WorkNearby {
  /** What was found last, and from where one looked: nobody is sent to another inn at every corner. */
  #found: { readonly from: string; readonly site: QuestSite | null } | null = null;

  constructor(
    private readonly world: Uses<'controller' | 'data' | 'doors' | 'player' | 'streamer' | 'townHere'>,
    private readonly engine: QuestEngine,
    private readonly sites: QuestSites,
  ) {}

  /** The nearest house where somebody has work for this player; from outside a town, the town that has one. */
  nearest(): QuestSite | null {
    const { level, gender: sex } = this.world.player;
    const isNew = firstErrands(this.engine, HOST, { level, sex, rank: null, reputation: 0 }).length > 0;
    const guild = guildOfCalling(this.world.player).faction;
    // Where the town has no hall of one's own guild, the fighters have work for anybody.
    const wanted = isNew ? [isInn] : [isHallOf(guild), isHallOf(FACTION.FightersGuild)];
    const { site } = this.world.controller.scene;
    if (site && wanted[0]?.(site)) return this.sites.of(site);
    const { x, y } = this.world.streamer.current;
    const town = this.world.townHere();
    const from = `${x} ${y} ${town !== null} ${isNew ? 0 : guild}`;
    if (this.#found?.from !== from) this.#found = { from, site: this.#look(town, wanted) };
    return this.#found.site;
  }

  /** The guild whose house that is, when it keeps its work for its own and the player is not one of them yet. */
  closedCircle(house: QuestSite): GuildRow | null {
    const { player } = this.world;
    const guild = guildOfCalling(player);
    if (guild.faction !== FACTION.ThievesGuild || membershipIn(player, guild.key)) return null;
    const isTheirs = (site: BuildingSite) => isHallOf(guild.faction)(site) && this.#isAt(house, site);
    return this.world.townHere()?.sites.some(isTheirs) ? guild : null;
  }

  /** The nearest inn, as long as the house where there is work is shut: there is no work before it opens. */
  bedUntil(work: QuestSite): QuestSite | null {
    const town = this.world.townHere();
    const house = town?.sites.find((site) => this.#isAt(work, site));
    const isShut = house !== undefined && this.world.doors.refusal(house) !== null;
    return isShut ? this.#look(town, [isInn]) : null;
  }

  /** Whether one stands in an inn: of all the people there its keeper has the work. */
  get isAtInn(): boolean {
    const { site } = this.world.controller.scene;
    return site !== null && isInn(site);
  }

  /** Whether one already stands in that house. */
  isHere(house: QuestSite): boolean {
    const { site } = this.world.controller.scene;
    return site !== null && this.#isAt(house, site);
  }

  #isAt({ mapId, buildingKey }: QuestSite, { key, location }: BuildingSite): boolean {
    return key === buildingKey && location.mapTableData.mapId === mapId;
  }

  /** The nearest house of the first kind that the town has; else the nearest town with any of them. */
  #look(town: TownStage | null, wanted: readonly ((site: BuildingSite) => boolean)[]): QuestSite | null {
    const { world, sites } = this;
    const [outsideX, , outsideZ] = world.controller.outsidePosition;
    const away = ({ key, location }: BuildingSite) => {
      const at = town && positionIn(world, town, { mapId: location.mapTableData.mapId, buildingKey: key });
      return at ? Math.hypot(at[0] - outsideX, at[2] - outsideZ) : 0;
    };
    for (const suits of wanted) {
      const [house] = (town?.sites.filter(suits) ?? []).sort((a, b) => away(a) - away(b));
      if (house) return sites.of(house);
    }
    const isWanted = (site: BuildingSite) => wanted.some((suits) => suits(site));
    const other = this.#towns().find((location) => sites.buildings(location).some(isWanted));
    return other ? sites.town(other) : null;
  }

  /** Those of the region, the nearest first. */
  #towns(): readonly LocationRecord[] {
    const { maps } = this.world.data;
    const { x, y } = this.world.streamer.current;
    const region = maps.getRegionIndex(x, y) ?? -1;
    const away = ({ mapPixel }: LocationRecord) => Math.hypot(mapPixel.x - x, mapPixel.y - y);
    return [...(maps.getRegion(region)?.mapTable.entries() ?? [])]
      .filter(([, { locationType }]) => isTown(locationType))
      .flatMap(([index]) => maps.getLocation(region, index) ?? [])
      .sort((a, b) => away(a) - away(b));
  }
}
