/**
 * Finds the nearest place with work for the player: an inn for beginners, later a guild that suits their
 * class.
 */

import type { LocationRecord, RegionRecord } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { BUILDING, isTown } from '../../core/codes/places';
import { pixelOf } from '../../core/units';
import type { QuestEngine } from '../../quests/machine/engine';
import type { QuestSite } from '../../quests/questHost';
import { firstErrands } from '../../quests/talk/offers';
import { type GuildRow, guildsWithWork, membershipIn } from '../../rules/guilds/guilds';
import { banishedFor } from '../../rules/law/law';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { BuildingSite } from '../../scenes/scene';
import type { Uses } from '../uses';
import { positionIn } from './questMarks';
import type { QuestSites } from './questSites';

/** An innkeeper as the quest lists see one. */
const HOST = { npc: '', name: '', sex: 'female', faction: 0, site: null, group: 'Merchants' } as const;

const isInn = ({ building: { data } }: BuildingSite): boolean => data.buildingType === BUILDING.Tavern;
const isHallOf =
  (...factions: readonly number[]) =>
  ({ building: { data } }: BuildingSite): boolean =>
    factions.includes(data.factionId);

export class WorkNearby {
  /** Cached by location, so that the destination does not change at every corner. */
  #found: { readonly from: string; readonly site: QuestSite | null } | null = null;

  constructor(
    private readonly world: Uses<
      'clock' | 'controller' | 'data' | 'doors' | 'player' | 'sharesLand' | 'streamer' | 'townHere'
    >,
    private readonly engine: QuestEngine,
    private readonly sites: QuestSites,
  ) {}

  /** The nearest building with work for this player. Outside a town: the nearest town that has one. */
  nearest(): QuestSite | null {
    const { level, gender: sex } = this.world.player;
    const isNew = firstErrands(this.engine, HOST, { level, sex, rank: null, reputation: 0 }).length > 0;
    const guilds = guildsWithWork(this.world.player).map(({ faction }) => faction);
    // Without a hall of the player's own guilds, the Fighters Guild has work for everybody.
    const wanted = isNew ? [isInn] : [isHallOf(...guilds), isHallOf(FACTION.FightersGuild)];
    const { site } = this.world.controller.scene;
    if (site && wanted[0]?.(site)) return this.sites.of(site);
    const { x, y } = this.world.streamer.current;
    const isBanished = this.#isBanishedFrom(this.world.data.maps.getRegionIndex(x, y) ?? -1);
    const town = isBanished ? null : this.world.townHere();
    const from = `${x} ${y} ${town !== null} ${isNew ? 0 : guilds} ${isBanished}`;
    if (this.#found?.from !== from) this.#found = { from, site: this.#find(town, wanted) };
    return this.#found.site;
  }

  /** The guild of that building, if it gives work only to members and the player is not one. */
  membersOnlyGuild(house: QuestSite): GuildRow | null {
    const { player } = this.world;
    const [guild] = guildsWithWork(player);
    if (guild?.faction !== FACTION.ThievesGuild || membershipIn(player, guild.key)) return null;
    const isTheirs = (site: BuildingSite) => isHallOf(guild.faction)(site) && this.#isAt(house, site);
    return this.world.townHere()?.sites.some(isTheirs) ? guild : null;
  }

  /**
   * The nearest inn, while the building with the work is closed. Null if it is open, or in a shared world, where sleep
   * does not change the hour.
   */
  bedUntil(work: QuestSite): QuestSite | null {
    if (this.world.sharesLand) return null;
    const town = this.world.townHere();
    const house = town?.sites.find((site) => this.#isAt(work, site));
    const isShut = house !== undefined && this.world.doors.refusal(house) !== null;
    return isShut ? this.#find(town, [isInn]) : null;
  }

  /** In an inn only the innkeeper gives work. */
  get isAtInn(): boolean {
    const { site } = this.world.controller.scene;
    return site !== null && isInn(site);
  }

  /** Whether the player is in that building. */
  isHere(house: QuestSite): boolean {
    const { site } = this.world.controller.scene;
    return site !== null && this.#isAt(house, site);
  }

  #isAt({ mapId, buildingKey }: QuestSite, { key, location }: BuildingSite): boolean {
    return key === buildingKey && location.mapTableData.mapId === mapId;
  }

  /**
   * The nearest building of the first kind that this town has, otherwise the nearest town with any of them.
   */
  #find(town: TownStage | null, wanted: readonly ((site: BuildingSite) => boolean)[]): QuestSite | null {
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
    for (const location of this.#towns())
      if (sites.buildings(location).some(isWanted)) return sites.town(location);
    return null;
  }

  #isBanishedFrom(region: number): boolean {
    const { player, clock } = this.world;
    return banishedFor(player, region, clock.ownMinutes) > 0;
  }

  /** Towns of this region, the nearest first. Those of other regions if the player is banished from this one. */
  *#towns(): Generator<LocationRecord> {
    const { maps } = this.world.data;
    const { x, y } = this.world.streamer.current;
    const here = maps.getRegionIndex(x, y) ?? -1;
    const isBanished = this.#isBanishedFrom(here);
    const isOpen = ({ index }: RegionRecord) => (isBanished ? !this.#isBanishedFrom(index) : index === here);
    const towns = maps.regions.filter(isOpen).flatMap(({ index: region, mapTable }) =>
      [...mapTable.entries()]
        .filter(([, { locationType }]) => isTown(locationType))
        .map(([index, { mapId }]) => {
          const at = pixelOf(mapId);
          return { region, index, away: Math.hypot(at.x - x, at.y - y) };
        }),
    );
    for (const { region, index } of towns.sort((a, b) => a.away - b.away)) {
      const location = maps.getLocation(region, index);
      if (location) yield location;
    }
  }
}
