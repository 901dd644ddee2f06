/**
 * Furnished houses: what the player has put where, by house, and what waits with the joiner to be put somewhere. The
 * pieces stand whenever the player is in the house; `Decorating` moves them about.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { numberOf, recordOf } from '../../core/loose';
import type { Json, SaveSection } from '../../core/saveSection';
import type { MutableVec3 } from '../../core/units';
import { addItemToList } from '../../rules/items/stacks';
import type { BankAccount } from '../../rules/property/accounts';
import {
  clearHouse,
  comfortOf,
  emptyHouse,
  type FurnishedHouse,
  furnishingOf,
  lodgerChance,
  type PlacedPiece,
  readHouse,
} from '../../rules/property/furnishings';
import type { HomeRecord } from '../../rules/property/homes';
import { retextureSets } from '../../rules/property/retextureSets';
import { seat } from '../../scenes/furniture';
import { extentOf, PlacedPieces, pictureOf, preparePieces } from '../../scenes/interior/placedPieces';
import type { Scene } from '../../scenes/scene';
import { type Thing, USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { itemName } from '../../ui/inventory/itemWords';
import { hudText } from '../../ui/notify';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import type { Fights } from '../fights/fights';
import type { Holdings } from '../towns/holdings';
import type { WorldRuntime } from '../worldRuntime';

export const pieceName = ({ key, item }: Pick<PlacedPiece, 'key' | 'item'>): string =>
  item ? itemName(item) : t(`decor.piece.${key}`);

const houseKey = (mapId: number, buildingKey: number): string => `in:${mapId}:${buildingKey}`;

/** The house around the player, and what stands in it. */
export interface OwnRooms {
  readonly house: FurnishedHouse;
  readonly scene: Scene;
  readonly pieces: PlacedPieces;
}

export class Furnishing {
  /** Bought and not placed yet: how many of each piece the joiner keeps. */
  readonly stock = new Map<string, number>();
  /** Someone moves pieces about: they are taken up, and neither sat on nor opened. */
  arranging = false;
  /** The piece that the player has in hand: it does not stand in its place. */
  lifted: PlacedPiece | null = null;
  readonly #houses = new Map<string, FurnishedHouse>();
  #rooms: OwnRooms | null = null;
  #taken: (() => void)[] = [];
  #day = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly holdings: Holdings,
  ) {
    const { hooks, controller } = world;
    hooks.houseLook = ({ location, key }) => {
      const house = this.#houses.get(houseKey(location.mapTableData.mapId, key));
      if (!house) return null;
      const seats = house.pieces.filter((piece) => furnishingOf(piece.key)?.gives?.kind === 'seat');
      return { swaps: retextureSets(null, house.style, true), bare: house.bare, seats };
    };
    this.#undo = [
      controller.entered.on((scene) => void this.#enter(scene)),
      controller.left.on(() => this.#leave()),
      world.departing.on(() => this.#leave()),
      world.drawing.on(() => this.#rooms?.pieces.draw()),
      world.played.on(() => this.#passDays()),
    ];
  }

  /** The player's own house, while they are in it and it stands. */
  get rooms(): OwnRooms | null {
    return this.#rooms;
  }

  addStock(key: string, count = 1): void {
    const left = (this.stock.get(key) ?? 0) + count;
    if (left > 0) this.stock.set(key, left);
    else this.stock.delete(key);
  }

  // --- The house at hand

  async #enter(scene: Scene): Promise<void> {
    this.#leave();
    const { world } = this;
    const { inner } = world.controller;
    if (!inner || !scene.site || !this.holdings.owns(scene.site)) return;
    const key = houseKey(scene.site.location.mapTableData.mapId, scene.site.key);
    const house = this.#houses.get(key) ?? emptyHouse();
    this.#houses.set(key, house);
    await preparePieces(scene.stage.art, house.pieces);
    if (world.controller.inner !== inner || this.#rooms) return;
    this.#returnVanished(house, scene);
    const pieces = new PlacedPieces(scene.stage, (point) => inner.toScene(point), world.origin);
    this.#rooms = { house, scene, pieces };
    this.refresh();
  }

  #leave(): void {
    this.#clearThings();
    this.#rooms?.pieces.release();
    this.#rooms = null;
  }

  /** Shows the house as it now is. */
  refresh(): void {
    const { rooms } = this;
    if (!rooms) return;
    rooms.pieces.show(rooms.house.pieces.filter((piece) => piece !== this.lifted));
    this.#clearThings();
    if (this.arranging) return;
    for (const piece of rooms.house.pieces) this.#makeUseful(piece, rooms);
  }

  /** At a cauldron of one's own. */
  brew(): void {
    showPotionMaker(this.world.player);
  }

  #clearThings(): void {
    for (const take of this.#taken.splice(0)) take();
  }

  #makeUseful(piece: PlacedPiece, { scene }: OwnRooms): void {
    const { world, fights } = this;
    const { stage } = scene;
    const gives = furnishingOf(piece.key)?.gives;
    const position: MutableVec3 = [...world.controller.inner!.toScene(piece.position)];
    const { radius, height } = extentOf(stage.art, piece);
    const isModel = pictureOf(piece) === null;
    const solid = isModel ? PlacedPieces.keyOf(piece) : null;
    const add = (thing: Thing) => this.#taken.push(stage.things.add(thing));
    if (gives?.kind === 'seat') add({ ...seat(stage, position, piece.yaw, gives.amount / 100), solid });
    else if (gives?.kind === 'bed') {
      add({
        kind: 'bed',
        position,
        radius,
        height,
        solid,
        reach: USE_REACH,
        name: () => t('world.look.bed'),
        use: () => world.hooks.lieDown(),
      });
    } else if (gives?.kind === 'station') {
      const [name, reach] = [() => pieceName(piece), USE_REACH];
      add({
        kind: 'thing',
        position,
        radius,
        height,
        solid,
        reach,
        name,
        use: () => world.hooks.workAtPiece(piece.key) || this.brew(),
      });
    } else if (gives?.kind === 'storage') {
      const piles = fights.stage?.piles;
      const label = pieceName(piece);
      const key = `home${piece.id}`;
      const wishes = { key, owner: 'home', label, radius, height, solid, unsaved: true };
      const pile = piles?.seedPile(piece.holds, position, wishes);
      if (pile) this.#taken.push(() => piles?.removePile(pile));
    }
  }

  /** What no longer has a look, since a mod is off or the data folder is another, comes back to its owner. */
  #returnVanished(house: FurnishedHouse, { stage }: Scene): void {
    const { art } = stage;
    const stands = (piece: PlacedPiece) => {
      const model = furnishingOf(piece.key)?.model;
      const picture = pictureOf(piece);
      return model
        ? art.data.mesh(model).indices.length > 0
        : picture !== null && art.renderer.knows(picture[0]);
    };
    const vanished = house.pieces.filter((piece) => !stands(piece));
    const back = vanished.flatMap(({ item, holds }) => [...(item ? [item] : []), ...holds.splice(0)]);
    for (const item of back) addItemToList(this.world.player.items, item);
    // A piece of the catalogue waits until its look is known again.
    house.pieces = house.pieces.filter((piece) => stands(piece) || piece.item === null);
    if (back.length > 0) hudText(t('decor.vanished', { n: back.length }));
  }

  // --- Houses that change hands, and rooms that are let

  /** Whose house it was loses nothing: things come back, pieces are paid for. Answers what is to be told. */
  letGo({ mapId, buildingKey }: HomeRecord, account: BankAccount): string | null {
    const key = houseKey(mapId, buildingKey);
    const house = this.#houses.get(key);
    if (!house) return null;
    if (this.#rooms?.house === house) this.#leave();
    this.#houses.delete(key);
    const { items, sold, gold } = clearHouse(house);
    for (const item of items) addItemToList(this.world.player.items, item);
    account.accountGold += gold;
    return sold > 0 ? t('decor.soldAlong', { n: sold, gold }) : null;
  }

  #passDays(): void {
    const day = Math.floor(this.world.clock.ownMinutes / MINUTES_PER_DAY);
    const nights = this.#day === 0 ? 0 : Math.min(60, day - this.#day);
    this.#day = day;
    for (const house of nights > 0 ? this.#houses.values() : []) {
      const chance = lodgerChance(house.rent, comfortOf(house));
      for (let night = 0; night < nights; night++) if (Math.random() < chance) house.rentHeld += house.rent;
    }
  }

  // --- Saves

  get section(): SaveSection {
    return {
      key: 'furnishing',
      moments: {
        days: ['day'],
        minutes: [
          'houses.*.pieces.*.item.timeEffectsLastRerolled',
          'houses.*.pieces.*.holds.*.timeEffectsLastRerolled',
        ],
      },
      write: () =>
        JSON.parse(
          JSON.stringify({
            day: this.#day,
            stock: Object.fromEntries(this.stock),
            houses: Object.fromEntries(this.#houses),
          }),
        ) as Json,
      load: (raw) => {
        const { day, stock, houses } = recordOf(raw);
        this.#leave();
        this.#day = numberOf(day);
        this.stock.clear();
        for (const [key, count] of Object.entries(recordOf(stock))) this.addStock(key, numberOf(count));
        this.#houses.clear();
        for (const [key, house] of Object.entries(recordOf(houses))) this.#houses.set(key, readHouse(house));
      },
    };
  }

  end(): void {
    this.#leave();
    for (const undo of this.#undo) undo();
  }
}
