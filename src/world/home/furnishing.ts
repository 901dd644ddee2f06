/**
 * Furnished houses, yards and decks: which pieces the player has placed, and which are in the joiner's stock.
 * Pieces are in the scene while the player is there; `Decorating` moves them.
 */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Lifetime } from '../../core/lifetime';
import { refill, savedForm, section } from '../../core/saveSection';
import { book, count, moment } from '../../core/schema';
import type { ItemRecord } from '../../rules/items/item';
import { receive } from '../../rules/items/pack';
import type { BankAccount } from '../../rules/property/accounts';
import {
  clearHouse,
  emptyHouse,
  FURNISHINGS,
  type FurnishedHouse,
  furnishingOf,
  houseOf,
  type PlacedPiece,
  SAVED_HOUSE,
  takeRent,
} from '../../rules/property/furnishings';
import type { HomeRecord } from '../../rules/property/homes';
import { retextureSets } from '../../rules/property/retextureSets';
import type { TownStage } from '../../scenes/exterior/townStage';
import { preparePieces } from '../../scenes/interior/placedPieces';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Boat } from '../sailing/boat';
import { hullName } from '../sailing/boatNames';
import type { Fleet } from '../sailing/fleet';
import type { Holdings } from '../towns/holdings';
import type { WorldRuntime } from '../worldRuntime';
import { deckOf } from './ownDeck';
import { type OwnGround, OwnPlace } from './ownPlace';
import { Yard } from './yard';

const roomsOf = (mapId: number, buildingKey: number): string => `in:${mapId}:${buildingKey}`;
const yardOf = (mapId: number, buildingKey: number): string => `yard:${mapId}:${buildingKey}`;

/** Seconds between checks for a house of the player's in the town. */
const CHECK_INTERVAL_S = 0.5;

const SAVED = savedForm('furnishing', {
  day: v.optional(moment('days'), 0),
  /** Keyed by piece. */
  stock: book(count(10_000), FURNISHINGS.length),
  /** Keyed by `roomsOf` and `yardOf`. */
  houses: book(SAVED_HOUSE, 100),
});

export class Furnishing {
  /** Number of each piece that was bought but not placed. */
  readonly stock = new Map<string, number>();
  /** While the player arranges pieces, these can be picked up but not used. */
  arranging = false;
  /** The piece in the player's hand, and what stands on it. They are hidden in their old place. */
  lifted: readonly PlacedPiece[] = [];
  readonly #houses = new Map<string, FurnishedHouse>();
  #rooms: OwnPlace | null = null;
  /** Ends when the player leaves the rooms. */
  #visit = new Lifetime();
  #yard: OwnPlace | null = null;
  /** Set while the yard of this house is loading or shown. */
  #stay: { readonly town: TownStage; readonly site: BuildingSite; readonly life: Lifetime } | null = null;
  /** The deck of the player's boat, while they stand on it and do not steer. */
  #deck: OwnPlace | null = null;
  /** Set while this boat's deck is loading or shown. */
  #aboard: { readonly boat: Boat; readonly life: Lifetime } | null = null;
  #untilLook = 0;
  #day = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly holdings: Holdings,
    private readonly fleet: Fleet,
  ) {
    const { homes, controller } = world;
    homes.look.answer('furnishing', ({ location, key }) => {
      const house = this.#houses.get(roomsOf(location.mapTableData.mapId, key));
      if (!house) return null;
      const giving = (use: 'seat' | 'bed') =>
        house.pieces.filter((piece) => furnishingOf(piece.key)?.gives?.kind === use);
      const { style, bare } = house;
      const beds = giving('bed').map(({ key: piece, position, yaw }) => {
        return { position, yaw, modelId: furnishingOf(piece)?.model ?? 0 };
      });
      return { swaps: retextureSets(null, style, true), bare, seats: giving('seat'), beds };
    });
    this.#undo = [
      controller.entered.on((scene) => void this.#enter(scene)),
      controller.left.on(() => this.#visit.end()),
      world.departing.on(() => this.#removeAll()),
      world.drawing.on(() => this.#shown?.draw()),
      fleet.gone.on((boat) => this.#returnFromBoat(boat)),
      world.played.on((seconds) => {
        this.#passDays();
        this.#updateYard(seconds);
      }),
    ];
  }

  /** The player's place that they are in now, once it is loaded. */
  get place(): OwnPlace | null {
    const place = this.#shown;
    const yard = place?.ground.yard;
    return yard?.contains(place!.fromScene(this.world.body.pos)) === false ? null : place;
  }

  /** The player's place that is shown in this scene, at any distance. */
  get #shown(): OwnPlace | null {
    return this.world.controller.inner ? this.#rooms : (this.#deck ?? this.#yard);
  }

  /** Gives `take` lists of what stands in all houses and on decks, and of what is in it. What it takes out is gone. */
  giveAway(take: (things: readonly ItemRecord[][]) => void): void {
    const places = [...this.#houses.values(), ...this.fleet.boats.map(({ deck }) => deck)];
    const pieces = places.flatMap((place) => place.pieces);
    const placed = pieces.flatMap(({ item }) => item ?? []);
    const left = [...placed];
    take([...pieces.map(({ holds }) => holds), left]);
    if (left.length === placed.length) return;
    for (const place of places)
      place.pieces = place.pieces.filter(({ item }) => item === null || left.includes(item));
    this.refresh();
  }

  addStock(key: string, count = 1): void {
    const left = (this.stock.get(key) ?? 0) + count;
    if (left > 0) this.stock.set(key, left);
    else this.stock.delete(key);
  }

  /** Shows the pieces in their current state, also if the player has just left the yard. */
  refresh(): void {
    this.#shown?.show(this.lifted, this.arranging);
    if (this.#shown === this.#yard) this.#updateObstacles();
  }

  // --- Rooms

  #houseOf(key: string): FurnishedHouse {
    const house = this.#houses.get(key) ?? emptyHouse();
    this.#houses.set(key, house);
    return house;
  }

  async #enter(scene: Scene): Promise<void> {
    this.#visit.end();
    const { world } = this;
    const { inner } = world.controller;
    const { site } = scene;
    if (!inner || !site || !this.holdings.owns(site)) return;
    const visit = new Lifetime();
    this.#visit = visit;
    const house = this.#houseOf(roomsOf(site.location.mapTableData.mapId, site.key));
    await visit.after(preparePieces(scene.stage.art, house.pieces), () => {
      const rooms = this.#createPlace({
        house,
        scene,
        site,
        name: world.buildingName(site),
        yard: null,
        deck: null,
        prefix: 'home/',
        frame: () => ({ position: inner.toScene([0, 0, 0]), yaw: 0 }),
      });
      this.#rooms = rooms;
      visit.onEnd(() => {
        rooms.release();
        this.#rooms = null;
      });
    });
  }

  #createPlace(ground: OwnGround): OwnPlace {
    const place = new OwnPlace(ground, this.world, this.fights);
    let kept = 0;
    const back = place.removeMissing((key) => {
      kept++;
      this.addStock(key);
    });
    for (const item of back) receive(this.world.player, item);
    if (back.length > 0) hudText(t('decor.vanished', { n: back.length }));
    if (kept > 0) hudText(t('decor.noPlace', { n: kept }));
    place.show(this.lifted, this.arranging);
    return place;
  }

  #removeAll(): void {
    this.#visit.end();
    this.#removeDeck();
    this.#removeYard();
  }

  // --- The yard

  /** Adds the yard when a town with a house of the player's is loaded, and removes it with the town. */
  #updateYard(seconds: number): void {
    this.#untilLook -= seconds;
    const { controller } = this.world;
    if (this.#untilLook > 0 || controller.mode !== 'exterior') return;
    this.#untilLook = CHECK_INTERVAL_S;
    this.#updateDeck();
    const town = this.world.townHere();
    const mayOwn = town?.isWhole && this.holdings.homes.length > 0;
    const site = mayOwn ? town.sites.find((one) => this.holdings.owns(one)) : undefined;
    if (this.#stay && (this.#stay.town !== town || this.#stay.site !== site)) this.#removeYard();
    if (!town || !site) return;
    if (!this.#stay) void this.#addYard(town, site);
    else if (this.#yard?.isUpToDate === false) this.#yard.show(this.lifted, this.arranging);
  }

  async #addYard(town: TownStage, site: BuildingSite): Promise<void> {
    const life = new Lifetime();
    this.#stay = { town, site, life };
    const { scene } = this.world.controller;
    const { art } = scene.stage;
    const yard = Yard.around(town, site, (model) => art.data.mesh(model));
    if (!yard) return;
    const house = this.#houseOf(yardOf(site.location.mapTableData.mapId, site.key));
    await life.after(preparePieces(art, house.pieces), () => {
      // The player has entered another scene. Chests belong to the scene, so the yard is created when they
      // come out again.
      if (this.world.controller.scene !== scene) {
        this.#removeYard();
        return;
      }
      const place = this.#createPlace({
        house,
        scene,
        site,
        name: t('decor.yard', { name: this.world.buildingName(site) }),
        yard,
        deck: null,
        prefix: 'home/',
        frame: () => ({ position: yard.corner, yaw: 0 }),
      });
      this.#yard = place;
      this.#updateObstacles();
      life.onEnd(() => {
        yard.setObstacles([]);
        place.release();
        this.#yard = null;
      });
    });
  }

  #removeYard(): void {
    this.#stay?.life.end();
    this.#stay = null;
  }

  #updateObstacles(): void {
    this.#yard?.ground.yard?.setObstacles(
      this.#yard.house.pieces.filter((piece) => !this.lifted.includes(piece)),
    );
  }

  // --- Aboard

  #updateDeck(): void {
    const { fleet } = this;
    const under = fleet.steered ? null : fleet.playersBoat();
    const boat = under?.due === null ? under : null;
    // A player who jumps on deck is still aboard, and so is one who floats beside the rail to place something there.
    const isOff = (left: Boat) =>
      fleet.steered !== null || this.world.body.grounded || fleet.distanceTo(left) > left.hull.length;
    if (this.#aboard && this.#aboard.boat !== boat && isOff(this.#aboard.boat)) this.#removeDeck();
    if (this.#deck?.isUpToDate === false) this.#deck.show(this.lifted, this.arranging);
    if (boat && !this.#aboard) void this.#addDeck(boat);
  }

  async #addDeck(boat: Boat): Promise<void> {
    const { fleet } = this;
    const { scene } = this.world.controller;
    const life = new Lifetime();
    this.#aboard = { boat, life };
    await life.after(preparePieces(scene.stage.art, boat.deck.pieces), () => {
      if (this.world.controller.scene !== scene || fleet.steered || fleet.playersBoat() !== boat) {
        this.#removeDeck();
        return;
      }
      const deck = this.#createPlace(deckOf(boat, fleet, scene));
      this.#deck = deck;
      life.onEnd(() => {
        deck.release();
        this.#deck = null;
        // The boat draws the deck now: a piece that was in hand is back in its place.
        fleet.furnish(boat, boat.deck.pieces);
      });
    });
  }

  #removeDeck(): void {
    this.#aboard?.life.end();
    this.#aboard = null;
  }

  /** When a boat is lost or sold, everything that the player had on her is returned to them. */
  #returnFromBoat(boat: Boat): void {
    if (this.#aboard?.boat === boat) this.#removeDeck();
    const back = boat.chest.splice(0);
    let kept = 0;
    for (const { key, item, holds } of boat.deck.pieces.splice(0)) {
      back.push(...holds);
      if (item) back.push(item);
      else {
        kept++;
        this.addStock(key);
      }
    }
    // A wreck stays visible for a while.
    this.fleet.furnish(boat, []);
    for (const item of back) receive(this.world.player, item);
    if (back.length > 0) hudText(t('decor.fromBoat', { n: back.length, boat: hullName(boat.hull) }));
    if (kept > 0) hudText(t('decor.noPlace', { n: kept }));
  }

  // --- Sold houses and let rooms

  /**
   * Clears a house that the player gives up. Items are returned and pieces are paid for. Returns the message
   * about that, or null.
   */
  giveUp({ mapId, buildingKey }: HomeRecord, account: BankAccount): string | null {
    this.#removeAll();
    let [sold, paid] = [0, 0];
    for (const key of [roomsOf(mapId, buildingKey), yardOf(mapId, buildingKey)]) {
      const cleared = clearHouse(this.#houses.get(key) ?? emptyHouse());
      this.#houses.delete(key);
      for (const item of [...cleared.items, ...this.fights.takeDropped(key)])
        receive(this.world.player, item);
      sold += cleared.sold;
      paid += cleared.gold;
    }
    account.accountGold += paid;
    return sold > 0 ? t('decor.soldAlong', { n: sold, gold: paid }) : null;
  }

  #passDays(): void {
    const day = Math.floor(this.world.clock.ownMinutes / MINUTES_PER_DAY);
    const nights = this.#day === 0 ? 0 : Math.min(60, day - this.#day);
    this.#day = day;
    for (const house of nights > 0 ? this.#houses.values() : []) takeRent(house, nights, Math.random);
  }

  // --- Saves

  readonly section = section(SAVED, {
    write: () => ({
      day: this.#day,
      stock: Object.fromEntries(this.stock),
      houses: Object.fromEntries(this.#houses),
    }),
    load: ({ day, stock, houses }) => {
      this.#removeAll();
      this.#day = day;
      refill(this.stock, Object.entries(stock));
      refill(
        this.#houses,
        Object.entries(houses).map(([key, house]) => [key, houseOf(house)]),
      );
    },
  });

  end(): void {
    this.#removeAll();
    for (const undo of this.#undo) undo();
  }
}
