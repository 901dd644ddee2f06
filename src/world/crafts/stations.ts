/** Crafting stations: in shops, in the player's own house, and at fires. */

import type { ScenePart } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { BUILDING } from '../../core/codes/places';
import { type MutableVec3, TOWN_BLOCK_METRES, type Vec3 } from '../../core/units';
import type { Bench } from '../../rules/crafts/making';
import { passPathDays } from '../../rules/crafts/paths';
import {
  STATIONS,
  type Station,
  type StationId,
  stationOf,
  stationShown,
  stationsIn,
} from '../../rules/crafts/stations';
import { placedPoint } from '../../scenes/placing';
import type { BuildingSite, Scene, StandingPerson } from '../../scenes/scene';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { type StationHost, showStation } from '../../ui/crafts/stationWindow';
import { hudText } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { handsRefusal } from '../character/refusals';
import type { Furnishing } from '../home/furnishing';
import type { WorldRuntime } from '../worldRuntime';
import { apothecarySteps } from './apothecary';
import { carriesGoods, type Work } from './work';

/** Seconds between searches for fires outdoors, and the range in metres. */
const SEARCH_INTERVAL_S = 2;
const FIRE_RANGE_M = 14;
/**
 * Two fires closer than this on the ground plane count as one, whatever their heights. With equal
 * z, fires at x 10.0 and 10.3 share one thing, while one at 10.6 gets its own.
 */
const SAME_PLACE_M = 0.5;
/** Keys of the texts `prof.page.cold.<word>`, for stations that may not be used here. */
const UNUSABLE_TEXTS: Partial<Record<StationId, string>> = {
  forge: 'forge',
  anvil: 'forge',
  bench: 'workbench',
  loom: 'loom',
  mason: 'mason',
  jewel: 'jeweller',
};

/**
 * Positions are kept in the part's own coordinates, so callers must still place each one. The weak
 * key lets an entry go once nothing else holds the part.
 */
const firesByPart = new WeakMap<ScenePart, readonly Vec3[]>();
/** Cached: a block is used in many towns and has thousands of flats. */
function firesOf(part: ScenePart): readonly Vec3[] {
  const fires =
    firesByPart.get(part) ??
    part.flats
      .filter(({ archive, record }) => stationShown(archive, record)?.station === 'fire')
      .map(({ position }) => position);
  firesByPart.set(part, fires);
  return fires;
}

/**
 * Keeps the usable things in step with where the player is, and decides on which terms a station
 * opens. Rooms are filled once, on entering; outdoors only fires are added, by a repeated search.
 * Both ways share #things, which has to be emptied before the scene changes because its things
 * stand on that scene's stage.
 */
export class Stations {
  /** Usable stations, each with the function that removes it. */
  readonly #things = new Map<Thing, () => void>();
  /**
   * Starts at zero, so the first tick outdoors searches at once. It also runs down indoors, so
   * after two seconds or more inside, the first tick outdoors searches as well.
   */
  #untilSearch = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly work: Work,
    private readonly furnishing: Furnishing,
  ) {
    const { crafts, controller, homes, talk } = world;
    crafts.fires.answer('places', () => [...this.#firesOfPlaces()]);
    talk.topics.answer('stations', (person) => this.#topics(person));
    // Answers true for a piece that is a station even if #open then refuses because of the
    // player's hands; false means only that the piece has no station.
    homes.workAt.answer('stations', (piece) => {
      const station = STATIONS.find((row) => row.piece === piece);
      if (station) this.#open([station.station], station.station, 'home');
      return station !== undefined;
    });
    this.#undo = [
      controller.entered.on((scene) => this.#addStations(scene)),
      controller.left.on(() => this.#clear()),
      world.departing.on(() => this.#clear()),
      world.played.on((seconds) => this.#lookForFires(seconds)),
    ];
  }

  // --- Stations in the scene

  /** Adds the stations of a room. Those that the player may not use only say where they can work. */
  #addStations(scene: Scene): void {
    this.#clear();
    const { inner } = this.world.controller;
    if (!inner) return;
    for (const { part, place } of inner.plan.parts) {
      for (const { archive, record, position } of part.flats) {
        const station = stationShown(archive, record);
        if (!station) continue;
        // Inside a building, a station with an entry in UNUSABLE_TEXTS is added whether or not it
        // may be used, so that use() can explain the refusal. An anvil in a shop that does not
        // lend it is therefore still a target. Without a site, #mayUse lets only fires through.
        const isCold = scene.site !== null && UNUSABLE_TEXTS[station.station] !== undefined;
        if (!isCold && !this.#mayUse(station, scene.site)) continue;
        // Two steps: from the part to the room's plan, then from the plan to the scene.
        this.#add(station.station, inner.toScene(placedPoint(position, place)));
      }
    }
  }

  #mayUse({ station }: Station, site: BuildingSite | null): boolean {
    if (station === 'fire') return true;
    return site !== null && (this.#lentBy(site).includes(station) || this.world.homes.owns(site));
  }

  /** Stations that the owner of a building lets customers use. */
  #lentBy({ building }: BuildingSite): readonly StationId[] {
    const { buildingType, factionId } = building.data;
    // Of all guilds, only the Mages Guild has an enchanter.
    if (buildingType === BUILDING.GuildHall && factionId !== FACTION.MagesGuild) return [];
    return stationsIn(buildingType).map(({ station }) => station);
  }

  #lookForFires(seconds: number): void {
    this.#untilSearch -= seconds;
    const { controller, crafts, body } = this.world;
    if (this.#untilSearch > 0 || controller.mode !== 'exterior') return;
    this.#untilSearch = SEARCH_INTERVAL_S;
    const near = crafts.fires
      .all()
      .flat()
      .filter((at) => Math.hypot(at[0] - body.pos[0], at[2] - body.pos[2]) < FIRE_RANGE_M);
    const isAt = ([x, , z]: Vec3) => {
      return (other: Vec3) => Math.hypot(other[0] - x, other[2] - z) < SAME_PLACE_M;
    };
    // Keeps existing things, so that the player's target does not change.
    for (const thing of this.#things.keys()) if (!near.some(isAt(thing.position))) this.#remove(thing);
    for (const at of near) {
      // The keys are read again for each fire because #add may just have extended them. If two
      // sources report the same fire, the second report finds the first one's thing and adds
      // nothing.
      const isThere = [...this.#things.keys()].some(({ position }) => isAt(at)(position));
      if (!isThere) this.#add('fire', at);
    }
  }

  /** Fires in towns, in camps and in rooms. */
  *#firesOfPlaces(): Generator<Vec3> {
    const { controller, streamer, body } = this.world;
    const { inner } = controller;
    if (inner) {
      for (const { part, place } of inner.plan.parts)
        for (const at of firesOf(part)) yield inner.toScene(placedPoint(at, place));
      return;
    }
    const { town, wild } = streamer.here ?? {};
    // A coarse test that spares distant groups the walk through their parts. It is wider than the
    // fire range by one block, since a fire can lie that far from its group's origin;
    // #lookForFires makes the exact cut.
    const reach = TOWN_BLOCK_METRES + FIRE_RANGE_M;
    for (const group of town?.groups ?? []) {
      const { origin, parts } = group;
      if (Math.abs(origin[0] - body.pos[0]) > reach || Math.abs(origin[2] - body.pos[2]) > reach) continue;
      for (const { part, place } of parts) for (const at of firesOf(part)) yield group.toScene(at, place);
    }
    // The assertion holds because the loop has no passes when wild is undefined.
    for (const at of wild?.fires ?? []) yield wild!.toScene(at);
  }

  #add(station: StationId, [x, y, z]: Vec3): void {
    // The thing gets an array of its own, so moving it cannot alter the caller's point.
    const position: MutableVec3 = [x, y, z];
    const thing: Thing = {
      kind: 'thing',
      position,
      radius: 0.55,
      height: 1,
      solid: null,
      reach: USE_REACH,
      name: () => t(`prof.page.${station}`),
      use: () => this.use(station),
    };
    this.#things.set(thing, this.world.controller.scene.stage.things.add(thing));
  }

  #clear(): void {
    // Deleting the current key while iterating a Map is well defined, so no copy of the keys is
    // needed.
    for (const thing of this.#things.keys()) this.#remove(thing);
  }

  #remove(thing: Thing): void {
    this.#things.get(thing)?.();
    this.#things.delete(thing);
  }

  // --- Using a station

  use(station: StationId): void {
    // Ownership is tested before lending, so a building of the player's own opens as 'home' and
    // charges no fee even if its type lends stations. A shop offers all its lent stations with the
    // used one in front. The last branch is reached by the stations that #addStations put up only
    // to explain themselves: an anvil shows the text for 'forge'.
    const { site } = this.world.controller.scene;
    if (station === 'fire' || !site) this.#open([station], station, 'here');
    else if (this.world.homes.owns(site)) this.#open([station], station, 'home');
    else if (this.#lentBy(site).includes(station)) this.#open(this.#lentBy(site), station, 'shop');
    else hudText(t(`prof.page.cold.${UNUSABLE_TEXTS[station]}`));
  }

  #topics({ scene, who, factionId }: StandingPerson): readonly TalkTopic[] {
    const { site } = scene;
    const lent = site ? this.#lentBy(site) : [];
    // A person with a `who` must work in this very building; for others a nonzero faction is
    // enough. Without a site, `lent` is empty, so nobody offers the topic even if both keys are
    // undefined.
    const isKeeper = who ? who.work === site?.key : factionId !== 0;
    if (!isKeeper || lent.length === 0) return [];
    return [
      {
        label: t('prof.askToWork'),
        answer: () => {
          this.#open(lent, lent.at(-1)!, 'shop');
          return null;
        },
      },
    ];
  }

  #open(stations: readonly StationId[], first: StationId, at: StationHost['at']): void {
    const { work, world, furnishing } = this;
    const refusal = handsRefusal(world.player);
    if (refusal) {
      hudText(refusal);
      return;
    }
    const { site } = world.controller.scene;
    // Brings the record up to today before the window reads it, as Work.openPages does.
    passPathDays(work.record, work.today);
    const apothecary = apothecarySteps(world);
    // Made per station because the fee differs between them; it is charged only in shops. The
    // Stores count as near in a town, or anywhere if goods need not be carried.
    const bench = (station: StationId): Bench => ({
      work: work.record,
      goods: work.record.goods,
      maker: world.player,
      pack: world.player.items,
      nearStores: work.inTown || !carriesGoods(),
      fee: at === 'shop' ? stationOf(station).fee : 0,
      apothecary,
    });
    showStation(
      {
        stations,
        at,
        who: site?.building.data.buildingType === BUILDING.FurnitureStore ? 'furnisher' : 'carpenter',
        bench,
        finished: ({ makes }, { count }) => {
          if (makes.kind === 'piece') furnishing.addStock(makes.name, count);
        },
      },
      first,
    );
  }

  end(): void {
    this.#clear();
    for (const undo of this.#undo) undo();
  }
}
