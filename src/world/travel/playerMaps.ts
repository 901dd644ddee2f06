/** The player's maps: town plan, explored dungeon, and travel map with its journeys. */

import { BUILDING, CLIMATE, DUNGEON, isTown, LOCATION, type LocationType } from '../../core/codes/places';
import { SOUND } from '../../core/codes/sounds';
import { refill, savedForm, section } from '../../core/saveSection';
import { book } from '../../core/schema';
import { type MapPixel, TOWN_BLOCK_METRES } from '../../core/units';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import { factionOf } from '../../rules/guilds/factions';
import { isOwnHall } from '../../rules/guilds/guilds';
import type { ItemRecord } from '../../rules/items/item';
import { takeFromList } from '../../rules/items/stacks';
import { templateNamed } from '../../rules/items/templates';
import { pay } from '../../rules/shops/services';
import { nameOf } from '../../rules/tableNames';
import { type JourneyPlan, journeyTimeText } from '../../rules/travel/journey';
import { applyTravelMapFilters, storedTravelSettings, travelMap } from '../../rules/travel/mapFilters';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { BuildingSite } from '../../scenes/scene';
import { input } from '../../systems/input/input';
import { getPref, setPref } from '../../systems/settings/uiPrefs';
import { t } from '../../text/textManager';
import type { CompassMark } from '../../ui/hud/compass';
import type { Atlas } from '../../ui/map/atlas';
import { showDungeonMap } from '../../ui/map/dungeonMap';
import type { MapPlace } from '../../ui/map/mapPlaces';
import { showTownMap } from '../../ui/map/townMap';
import { showTravelMap } from '../../ui/map/travelMap';
import { hudText } from '../../ui/notify';
import { anyWindowOpen } from '../../ui/parts/windowStack';
import type { PlayerLife } from '../character/playerLife';
import type { Work } from '../crafts/work';
import type { Fights } from '../fights/fights';
import { type Destination, journeyEnd } from '../landings';
import type { Departure } from '../subjects/others';
import type { TownTalk } from '../towns/townTalk';
import { landWishes } from '../videoSettings';
import type { WorldRuntime } from '../worldRuntime';
import { atlasOf } from './atlas';
import { dungeonMapOf } from './dungeonPlan';
import { CELL, ExploredMap, SAVED_MAP } from './exploredMap';
import { goesOneself, journeySettings, landMapSettings } from './journeySettings';
import { arrivalText, journeyHindrance, passJourney, planFromHere, sailsTo, travelLand } from './journeyTime';
import { luggageText } from './luggage';
import { harbourOverLand } from './overland';
import type { OwnMark } from './ownMark';
import type { RoadJourney } from './roadJourney';

/**
 * Looked up once when the module loads, so that the tool handler in the constructor only has to
 * compare numbers.
 */
const WAYSTONE = templateNamed('Waystone').index;
/**
 * Seconds of played time between two looks around. The countdown is reset to this value, not
 * increased by it, so a long frame of 2 s still brings one look and not four.
 */
const EXPLORE_INTERVAL_S = 0.5;
/** Explored maps by place. A save with more than the limit is still read whole. */
const SAVED = savedForm('maps', book(SAVED_MAP, 200));
/**
 * Location types that are left out here get their kind in #places, from the dungeon type.
 */
const KINDS: Readonly<Partial<Record<LocationType, MapPlace['kind']>>> = {
  [LOCATION.City]: 'towns',
  [LOCATION.Hamlet]: 'towns',
  [LOCATION.Village]: 'towns',
  [LOCATION.ReligionTemple]: 'temples',
  [LOCATION.ReligionCult]: 'temples',
};
/**
 * Larger towns rank higher. Types that are left out here count as 0.
 */
const RANKS: Readonly<Partial<Record<LocationType, number>>> = {
  [LOCATION.City]: 3,
  [LOCATION.Hamlet]: 2,
  [LOCATION.Village]: 1,
};

/**
 * Keeps what the player has explored and opens the map that fits where they are. A choice on the
 * travel map leads to #teleport, to #setOut or to a walk with `onFoot`. Journeys that the party
 * decides come in through `travelTo` and join the player's own in #travel.
 */
export class PlayerMaps {
  /**
   * By the key of the plan indoors, so that a player who comes back goes on with the same map.
   */
  readonly #explored = new Map<string, ExploredMap>();
  /**
   * Goes on falling outdoors, so a player who was outside for half a second explores in the first
   * frame after entering.
   */
  #untilLook = 0;
  /**
   * The promise itself is kept, so that the drawing in the background and an opened map share one
   * atlas. Null if it has not begun or has failed.
   */
  #atlas: Promise<Atlas> | null = null;
  /**
   * A drawing in the background still counts as `unasked`. It becomes `awaited` when the player
   * opens the map; atlasOf can ask for this at any time through the function that it gets.
   */
  #atlasIs: 'unasked' | 'awaited' | 'drawn' = 'unasked';
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
    private readonly talk: TownTalk,
    private readonly onFoot: RoadJourney,
    private readonly own: OwnMark,
    private readonly work: Work,
  ) {
    // Loaded before the map is first opened, because journeys that a party member starts use these options
    // too.
    applyTravelMapFilters(getPref('travel'));
    // Drawn in the background, so that the map opens at once.
    world.deferWork(() => {
      // The player may have opened the map before this work has its turn. Then that drawing is
      // kept, and no second one begins.
      this.#atlas ??= this.#drawAtlas();
    });
    world.crafts.useTool.answer('maps', (item) =>
      item.templateIndex === WAYSTONE ? this.#useWaystone(item) : null,
    );
    this.#undo = [
      world.played.on((seconds) => this.#explore(seconds)),
      input.onPressed('automap', () => this.openAutomap()),
      input.onPressed('travelMap', () => void this.openTravelMap()),
    ];
  }

  #explore(seconds: number): void {
    this.#untilLook -= seconds;
    const { inner } = this.world.controller;
    if (!inner || this.#untilLook > 0) return;
    this.#untilLook = EXPLORE_INTERVAL_S;
    // The first look in a place begins an empty map; later ones go on with the stored one.
    const map = this.#explored.get(inner.plan.key) ?? new ExploredMap();
    this.#explored.set(inner.plan.key, map);
    const { body } = this.world;
    map.explore(body.eye, inner.fromScene(body.pos), inner.stage.collider);
  }

  async #drawAtlas(): Promise<Atlas> {
    try {
      const atlas = await atlasOf(this.world.data, () => this.#atlasIs === 'awaited');
      this.#atlasIs = 'drawn';
      return atlas;
    } catch (error) {
      // The next call tries again.
      this.#atlas = null;
      // Goes back together with #atlas. Otherwise a new drawing would count as awaited from its
      // start, even with nobody waiting.
      this.#atlasIs = 'unasked';
      // Passed on, so that an #openLandMap waiting for this drawing ends there and shows no map.
      throw error;
    }
  }

  /**
   * Indoors the explored map comes first, then the plan of a town that has blocks. Anywhere else
   * the travel map stands in for both.
   */
  openAutomap(): void {
    const { controller } = this.world;
    const town = this.world.townHere();
    if (controller.inner) this.#openDungeonMap();
    else if (town && town.plan.blocks.length > 0) this.#openTownMap(town);
    else void this.openTravelMap();
  }

  #openTownMap(town: TownStage): void {
    const { world, talk } = this;
    const { width, height } = town.plan.location.exterior.exteriorData;
    const [first] = town.plan.blocks;
    const { x, y } = world.streamer.current;
    const corner = world.streamer.pixelTranslation(x, y);
    // Converts scene metres to blocks, counted from the town's south-west corner.
    const west = corner[0] + (first ? first.x - first.column * TOWN_BLOCK_METRES : 0);
    // The first block gives the origin, whichever column and row it has. If blocks were 100 m
    // long, a first block in row 2 at z 250 would put the south edge 50 m from the corner of the
    // map pixel.
    const south = corner[2] + (first ? first.z - first.row * TOWN_BLOCK_METRES : 0);
    const inBlocks = (px: number, pz: number) => ({
      x: (px - west) / TOWN_BLOCK_METRES,
      z: (pz - south) / TOWN_BLOCK_METRES,
    });
    const marks = world.hud.compassMarks.all().flat();
    // Compares coordinates exactly: a mark counts only if it has the very position that
    // `positionOf` gives for the building, not one nearby.
    const isMarked = (site: BuildingSite, ...kinds: readonly CompassMark['mark'][]) => {
      const [px, , pz] = talk.positionOf(town, site);
      return marks.some(({ mark, xz }) => kinds.includes(mark) && xz[0] === px && xz[1] === pz);
    };
    const named = talk.namedSites();
    // Homes are listed only if a quest leads there.
    const homes = town.sites.filter((site) => !named.includes(site) && isMarked(site, 'goal', 'quest'));
    // The town map names a building by its index, and `mark` below looks it up in this list, so
    // `places` must keep the same order and length. No building comes twice, because `homes`
    // leaves out the named ones.
    const sites = [...homes, ...named];
    showTownMap({
      name: nameOfPlace(town.plan.location),
      width,
      height,
      blocks: town.plan.blocks,
      player: { ...inBlocks(world.body.pos[0], world.body.pos[2]), yaw: world.control.camera.yaw },
      places: sites.map((site) => {
        const [px, , pz] = talk.positionOf(town, site);
        const { data } = site.building;
        const { buildingType: type, factionId } = data;
        const isOwnHouse = type === BUILDING.HouseForSale && world.homes.owns(site);
        // Guilds in hiding have ordinary houses, which only their members know.
        const hidden = type >= BUILDING.House1 && isOwnHall(world.player, data) ? factionOf(factionId) : null;
        // The guild's name goes before the building type, so that members see more than an
        // ordinary house. A house for sale that the player owns is called their own; the rest go
        // by their type.
        const kind = hidden
          ? nameOf('faction', hidden.name)
          : t(isOwnHouse ? 'world.building.own' : `world.building.${type}`);
        return {
          name: world.buildingName(site),
          kind,
          type,
          ...inBlocks(px, pz),
          marked: talk.isMarked(site) || isMarked(site, 'quest'),
        };
      }),
      goals: marks.flatMap(({ mark, xz }) => (mark === 'goal' ? [inBlocks(...xz)] : [])),
      signs: marks.flatMap(({ mark, xz, name = '' }) =>
        mark === 'mate' || mark === 'spot'
          ? [{ ...inBlocks(...xz), kind: mark === 'mate' ? ('mates' as const) : ('spots' as const), name }]
          : [],
      ),
      mark: (place) => sites[place] && talk.mark(sites[place]),
    });
  }

  /**
   * Opens nothing until #explore has looked around here once or a save has brought a map of this
   * place.
   */
  #openDungeonMap(): void {
    const { world } = this;
    const { inner } = world.controller;
    const map = inner && this.#explored.get(inner.plan.key);
    if (!inner || !map) return;
    // Sorted as numbers, since the default order compares text and puts 10 before 2. `here` is an
    // index into this list: with floors -1, 0 and 2, a player on floor 0 gets 1. A floor that is
    // not on the map yet gives -1, which is raised to 0, the lowest floor.
    const levels = [...map.floors.keys()].sort((a, b) => a - b);
    const [x, height, z] = inner.fromScene(world.body.pos);
    showDungeonMap({
      name: world.placeName(),
      ...dungeonMapOf(inner, map, this.fights.stage),
      here: Math.max(0, levels.indexOf(ExploredMap.floorOf(height))),
      player: { x: x / CELL, z: z / CELL, yaw: world.control.camera.yaw },
    });
  }

  // --- Travel map

  #places(): readonly MapPlace[] {
    return this.world.data.maps.regions.flatMap((record) => {
      const region = nameOfRegion(record);
      // `place` is the row's index in the table of its region, and getLocation needs it. Filtering
      // the table before this step would shift the indices and fetch other places.
      return record.mapTable.flatMap(({ mapId, locationType, dungeonType, ...row }, place): MapPlace[] => {
        const discovered = row.discovered || this.world.quests.knownPlaces.has(mapId);
        const isGraveyard = dungeonType === DUNGEON.Cemetery;
        // A city is in KINDS and becomes `towns`. A type that is not there becomes `homes` if it
        // has no dungeon or is a cemetery, and `dungeons` with any other dungeon type.
        const kind = KINDS[locationType] ?? (dungeonType === null || isGraveyard ? 'homes' : 'dungeons');
        // Towns are listed even if nobody has discovered them. Checked before getLocation, so that
        // hidden places are not looked up at all.
        if (!discovered && kind !== 'towns') return [];
        const location = this.world.data.maps.getLocation(record.index, place);
        const rank = RANKS[locationType] ?? 0;
        if (!location) return [];
        const { storedName, mapPixel: pixel } = location;
        return [{ name: nameOfPlace(location), storedName, region, kind, rank, pixel }];
      });
    });
  }

  openTravelMap(): Promise<void> {
    return this.#openLandMap();
  }

  /**
   * Opens the travel map for teleportation, or returns why the player cannot leave. `pays` is called when a
   * place is chosen; if it returns false, the player stays.
   */
  openTeleportMap(pays: () => boolean): string | null {
    // Enemies nearby are the first reason given; the doors are asked only if there are none.
    const why = this.fights.enemiesNearby ? t('travel.enemies') : this.world.doors.barredIn.first();
    if (why === null)
      void this.#openLandMap((to) => {
        // Checked before `pays`, so that choosing the open sea costs nothing.
        if (!this.#isLand(to.pixel)) hudText(t('walk.noWay'));
        else if (pays()) void this.#teleport(to);
      });
    return why;
  }

  /**
   * The stone is used up when a place is chosen, not when the map opens, so closing the map keeps
   * it. If it cannot be taken by then, the player stays. Returns the reason against leaving, or
   * else the waystone's own text.
   */
  #useWaystone(stone: ItemRecord): string {
    const { items, wagonItems = [] } = this.world.player;
    // The stone may lie in the wagon, and a character may have no list for that.
    const from = items.includes(stone) ? items : wagonItems;
    return this.openTeleportMap(() => takeFromList(from, stone, 1) !== null) ?? t('gear.waystone');
  }

  async #teleport({ name, pixel }: MapPlace): Promise<void> {
    // The sound needs the finished move: `eye` is read afterwards, so it is heard where the player
    // arrives.
    await this.world.moveTo(journeyEnd(this.world, pixel, false));
    this.world.playAt(SOUND.SpellBlast, this.world.body.eye, 0.6);
    hudText(t('travel.teleported', { place: name }));
  }

  /**
   * Serves journeys and teleportation alike. With `teleport`, no hindrance or luggage is shown,
   * and another open window does not keep the map from opening, since an item may have been used
   * from one.
   */
  async #openLandMap(teleport?: (to: MapPlace) => void): Promise<void> {
    const { world, own } = this;
    this.#atlas ??= this.#drawAtlas();
    if (this.#atlasIs !== 'drawn') {
      this.#atlasIs = 'awaited';
      hudText(t('travel.loading.locations'));
    }
    const atlas = await this.#atlas;
    // The first drawing takes a while: the player may have opened another window, died or left the world.
    if (world.life.over || world.combat.isPlayerDown() || (!teleport && anyWindowOpen())) return;
    const { maps } = world.data;
    const land = travelLand(world.data);
    // A copy, so that the open map keeps its starting point whatever the streamer does with its
    // own.
    const here = { ...world.streamer.current };
    // Found once for each opening of the map: from an island, the search takes long.
    let harbour: MapPlace | null | undefined;
    showTravelMap({
      here,
      atlas,
      places: [...this.#places(), ...world.hud.mapMarks.all().flat()],
      gold: world.player.gold,
      hindrance: teleport ? null : journeyHindrance(world),
      // Accessors, not plain values: the map reads the options as they are now, and each change is
      // stored at once. The constructor loads them from there in the next session.
      get options() {
        return travelMap.options;
      },
      set options(options) {
        travelMap.options = options;
        setPref('travel', storedTravelSettings());
      },
      get filters() {
        return travelMap.filters;
      },
      // Copied, so that later changes to the object that was handed in cannot alter the filters
      // without being stored.
      set filters(filters) {
        travelMap.filters = { ...filters };
        setPref('travel', storedTravelSettings());
      },
      shows: this.#shownLines(),
      get marked() {
        return own.place;
      },
      mark: (at) => own.put(at),
      spotAt: (pixel) => {
        // A spot without a place can be chosen only on land, and only if the settings allow
        // journeys to anywhere.
        if (!landMapSettings().anywhere || land.climateAt(pixel.x, pixel.y) === CLIMATE.Sea) return null;
        const region = nameOfRegion(maps.getRegion(maps.getRegionIndex(pixel.x, pixel.y) ?? -1));
        const about = this.work.veinsOn(pixel);
        return { name: t('travel.spot', { ...pixel }), region, kind: 'spots', rank: 0, pixel, about };
      },
      plan: (to, options) => planFromHere(world, to, options),
      sails: (to) => sailsTo(world, to),
      // Also for the mark of an errand there.
      arrival: ({ pixel: { x, y } }, plan) => {
        const place = maps.placeOn(x, y);
        return arrivalText(world, plan.minutes, place !== null && isTown(place.mapTableData.locationType));
      },
      luggage: (to) => luggageText(world, teleport ? null : to),
      travel: (to, plan) => void this.#setOut(to, plan),
      walk: goesOneself()
        ? (to) => this.onFoot.begin(to, travelMap.options.speedCautious && journeySettings().mayBeCareful)
        : null,
      // Gives the goal itself if a way leads there, otherwise the harbour to walk to. `harbour` is
      // undefined before the search and null after one in vain, so that a search without result is
      // not repeated for the next island.
      walkGoal: (to) => {
        if (world.sea.afloat.first()) return null;
        if (this.onFoot.wayTo(to.pixel)) return to;
        if (harbour === undefined) harbour = this.#harbourNear();
        return harbour;
      },
      teleport,
    });
  }

  /** The harbour where the way over land ends. Null if there is none, or if it is here. */
  #harbourNear(): MapPlace | null {
    const { data, streamer } = this.world;
    const harbour = harbourOverLand(data, streamer.current);
    return (
      harbour && { name: nameOfPlace(harbour), region: '', kind: 'towns', rank: 1, pixel: harbour.mapPixel }
    );
  }

  /** Hides rivers if the rivers of the land are turned off. */
  #shownLines() {
    const shows = landMapSettings();
    const { rained } = landWishes();
    return { ...shows, rivers: shows.rivers && rained, streams: shows.streams && rained };
  }

  async #setOut(to: MapPlace, plan: JourneyPlan): Promise<void> {
    // Checked before the party is asked, so that nobody has to answer for a journey that cannot
    // begin. Without a departure from `setsOut`, the player stays and pays nothing.
    if (!this.#canReach(to.pixel) || !this.mayTravel()) return;
    const departure = await this.world.others.setsOut(to, plan.aboard);
    if (departure) await this.#travel(to, plan, departure);
  }

  /**
   * A sea pixel with a place on it counts as land, so that places on small islands can be reached.
   */
  #isLand({ x, y }: MapPixel): boolean {
    const { maps } = this.world.data;
    return maps.getClimateIndex(x, y) !== CLIMATE.Sea || maps.placeOn(x, y) !== null;
  }

  /** The deck of the player's boat, if that is the goal of a journey to the open sea. */
  #deckAt(pixel: MapPixel): Destination | null {
    return this.#isLand(pixel) ? null : this.world.sea.boatAt(pixel);
  }

  /** Shows a message if not. */
  #canReach(pixel: MapPixel): boolean {
    const canReach = this.#isLand(pixel) || this.#deckAt(pixel) !== null;
    if (!canReach) hudText(t('walk.noWay'));
    return canReach;
  }

  /** Travels to a place that a party member has chosen, or to a member's side. */
  travelTo(to: MapPlace, destination?: Destination): Promise<void> {
    // The plan starts from where this player is. `together` also means that #travel leaves out the
    // pirates, who waylay only those who travel alone.
    return this.#travel(to, planFromHere(this.world, to.pixel), 'together', destination);
  }

  /** Shows a message if not. */
  mayTravel(): boolean {
    // Those who had agreed to come along may have died since.
    if (this.world.combat.isPlayerDown()) return false;
    const hindrance = journeyHindrance(this.world);
    if (hindrance !== null) hudText(hindrance);
    return hindrance === null;
  }

  /** Pays, lets the time pass and moves the player. Default: to the edge of the place, or to its quay. */
  async #travel(
    { name, pixel }: MapPlace,
    plan: JourneyPlan,
    departure: Departure,
    destination?: Destination,
  ): Promise<void> {
    const { world, life } = this;
    // Needed again after #setOut, because things may have changed while the party answered.
    // `travelTo` comes here without any earlier check.
    if (!this.#canReach(pixel) || !this.mayTravel()) return;
    // The whole price is due before any time passes, even if the voyage is halted later. Whoever
    // cannot pay stays where they are.
    if (!pay(world.player, plan.gold)) {
      hudText(t('trade.refuse.tooPoor'));
      return;
    }
    const { speedCautious, sleepModeInn } = travelMap.options;
    const { aboard } = plan;
    const halt = world.sea.sailsTo(pixel) ? world.sea.sail(pixel) : null;
    // `share` is the part of the way that was covered before the halt. With 0.25, a plan of 600
    // minutes and 100 gold lets 150 minutes pass, and 75 gold come back below.
    const minutes = plan.minutes * (halt?.share ?? 1);
    passJourney(world, life, minutes, { rests: speedCautious, atInns: sleepModeInn });
    if (halt) {
      // The rest of the way costs nothing.
      world.player.gold += Math.floor(plan.gold * (1 - halt.share));
      await world.moveTo(halt.landing, halt.onward);
      hudText(t('sea.halted'));
      return;
    }
    // Each game has its own pirates: one friend would fight alone while the others arrive.
    if (aboard && departure === 'alone' && (await world.sea.waylaid(pixel))) return;
    const landing = journeyEnd(world, pixel, aboard);
    // If anything wants journeys to keep away from this pixel, neither a member's side nor the
    // deck is used: the player lands where journeyEnd puts them.
    const isDangerous = world.journeys.keepAwayM.first(pixel) !== null;
    const aside = isDangerous ? null : (destination ?? this.#deckAt(pixel));
    const { landing: there, onward } = aside ?? { landing };
    await world.moveTo(there, onward);
    // The name is read after the move, from where the player now is. The chosen name serves if
    // that place has none.
    hudText(
      journeyTimeText('travel.arrived', plan.minutes, { place: nameOfPlace(world.location()) || name }),
    );
  }

  /**
   * Loading refills the same map object, because #explored is never replaced, and builds each
   * ExploredMap from its saved form.
   */
  readonly section = section(SAVED, {
    write: () => Object.fromEntries([...this.#explored].map(([key, map]) => [key, map.write()])),
    load: (maps) =>
      refill(
        this.#explored,
        Object.entries(maps).map(([key, map]) => [key, new ExploredMap(map)]),
      ),
  });

  /**
   * Ends the listeners for played time and both keys.
   */
  end(): void {
    for (const undo of this.#undo) undo();
  }
}
