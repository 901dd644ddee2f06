/** The furnishing panel, opened by a key in the player's own place, and the furniture shops. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { seedHere } from '../../life/towns/residents';
import { itemDecorPlacement } from '../../rules/items/decorItems';
import { receive } from '../../rules/items/pack';
import {
  type FurnishedHouse,
  furnishingOf,
  furnitureOnSale,
  isFurniture,
  lodgerChance,
  type Furnishing as PieceOfCatalogue,
} from '../../rules/property/furnishings';
import type { Style } from '../../rules/property/retextureSets';
import { haggled, pay } from '../../rules/shops/services';
import type { BuildingSite } from '../../scenes/scene';
import { input } from '../../systems/input/input';
import { t } from '../../text/textManager';
import { type Offer, useOf } from '../../ui/home/catalogue';
import { type ChosenPiece, type DecorHost, paintPrice, showDecorPanel } from '../../ui/home/decorPanel';
import { hudText } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/enhancedTalk';
import { showPotionMaker } from '../../ui/trade/potionMaker';
import { showServices } from '../../ui/trade/serviceList';
import { handsRefusal } from '../character/refusals';
import type { TownServices } from '../towns/townServices';
import type { Uses } from '../uses';
import type { Decorating } from './decorating';
import type { Furnishing } from './furnishing';
import { offersOf } from './offers';
import { type OwnPlace, pieceName } from './ownPlace';

/** Price factor for pieces that are bought from home instead of in a shop. */
const DELIVERY_PRICE_FACTOR = 1.25;
const REACH = 6;

export class HomeLife {
  readonly end: () => void;

  constructor(
    private readonly world: Uses<
      'body' | 'buildingName' | 'clock' | 'control' | 'controller' | 'crafts' | 'player'
    >,
    private readonly furnishing: Furnishing,
    private readonly decorating: Decorating,
    services: TownServices,
  ) {
    services.counters.set(BUILDING.FurnitureStore, (site) => [
      this.#shop(site),
      services.trade(site, t('serve.wood')),
    ]);
    this.end = input.onPressed(
      'decorate',
      () => this.open(),
      () => furnishing.place !== null,
    );
  }

  open(): void {
    const { place } = this.furnishing;
    const refusal = place ? handsRefusal(this.world.player) : t('decor.notHere');
    if (place && !refusal) showDecorPanel(this.#host(place));
    else if (refusal) hudText(refusal);
  }

  /** Pieces bought here go to the joiner's stock, and can be placed in any house of the player's. */
  #shop(site: BuildingSite): TalkTopic {
    const { world, furnishing } = this;
    const { player, clock } = world;
    const { quality, nameSeed } = site.building.data;
    const week = Math.floor(clock.worldMinutes / MINUTES_PER_DAY / 7);
    const seed = seedHere(nameSeed, site.location.mapTableData.mapId, site.key);
    const pieces = furnitureOnSale(quality, seededRandom(seed + week * 7919));
    return {
      label: t('decor.page.pieces'),
      answer: () => {
        showServices({
          title: world.buildingName(site),
          nothing: '',
          gold: () => player.gold,
          services: () =>
            pieces.map(({ key, price: worth }) => {
              const name = t(`decor.piece.${key}`);
              const price = haggled(player, worth, quality);
              const kept = furnishing.stock.get(key) ?? 0;
              return {
                label: name,
                ...(kept > 0 ? { note: t('decor.kept', { n: kept }) } : {}),
                price,
                buy: () => {
                  if (!pay(player, price)) return null;
                  furnishing.addStock(key);
                  return t('decor.bought', { name });
                },
              };
            }),
        });
        return null;
      },
    };
  }

  #host(place: OwnPlace): DecorHost {
    const { world, furnishing, decorating } = this;
    const { house, ground } = place;
    const { player } = world;
    const title = ground.name;
    const gives = (kind: string) =>
      house.pieces.filter(({ key }) => furnishingOf(key)?.gives?.kind === kind).length;
    return {
      title,
      ground: ground.deck ? 'deck' : ground.yard ? 'yard' : 'room',
      gold: () => player.gold,
      chosen: this.#lookedAt(place),
      offers: () => this.#offers(place),
      take: (offer) => this.#take(offer),
      things: () => player.items.filter((item) => itemDecorPlacement(item) !== null),
      layOut: (item) => void decorating.hold(item),
      arrange: () => decorating.begin(),
      putAllAway: () => {
        for (const piece of house.pieces.filter(({ holds }) => holds.length === 0))
          this.#putAway(house, piece.id);
        furnishing.refresh();
      },
      bare: house.bare,
      emptyHouse: () => {
        house.bare = !house.bare;
        const { models } = ground.site?.building.interior ?? { models: [] };
        if (house.bare)
          for (const model of models) if (isFurniture(model.modelId)) place.clearTop(model, model.modelId);
        this.#refurbish();
      },
      uses: { pieces: house.pieces.length, lights: gives('light'), storage: gives('storage') },
      brew: gives('station') > 0 ? () => showPotionMaker(player, world.crafts.gathered()) : null,
      style: house.style,
      paint: (wish) => this.#paint(house, wish),
      // The panel stays open when these change.
      get rent() {
        return house.rent;
      },
      get rentHeld() {
        return house.rentHeld;
      },
      taken: (price) => lodgerChance(house, price),
      letRoom: (price) => {
        house.rent = price;
      },
      collect: () => {
        player.gold += house.rentHeld;
        house.rentHeld = 0;
      },
    };
  }

  #offers({ ground: { scene, yard, deck } }: OwnPlace): readonly Offer[] {
    const goesHere = ({ stands }: PieceOfCatalogue) =>
      !((yard || deck) && stands === 'ceiling') && !(deck && stands === 'wall');
    return offersOf(scene.stage.art, goesHere, (piece) => ({
      price: Math.round(piece.price * DELIVERY_PRICE_FACTOR),
      kept: this.furnishing.stock.get(piece.key) ?? 0,
      use: useOf(piece),
    }));
  }

  #take({ piece: { key }, price, kept }: Offer): string | null {
    const { player } = this.world;
    if (kept === 0) {
      if (player.gold < price) return t('trade.refuse.tooPoor');
      player.gold -= price;
      this.furnishing.addStock(key);
    }
    void this.decorating.hold(key);
    return null;
  }

  #lookedAt(place: OwnPlace): ChosenPiece | null {
    const { house } = place;
    const { control } = this.world;
    const piece = place.lookedAt(control.aimFrom, control.look, REACH);
    return (
      (piece && {
        name: pieceName(piece),
        takeUp: () => this.decorating.takeUp(piece),
        putAway: () => {
          place.clearTop(piece, furnishingOf(piece.key)?.model);
          this.#putAway(house, piece.id);
          this.furnishing.refresh();
        },
      }) ??
      null
    );
  }

  /** Returns a piece to the stock or the player's items, with everything in it. */
  #putAway({ pieces }: FurnishedHouse, id: number): void {
    const { player } = this.world;
    const at = pieces.findIndex((piece) => piece.id === id);
    const [piece] = at < 0 ? [] : pieces.splice(at, 1);
    if (!piece) return;
    for (const item of piece.holds) receive(player, item);
    if (piece.item) receive(player, piece.item);
    else this.furnishing.addStock(piece.key);
  }

  #paint(house: FurnishedHouse, wish: Style): string | null {
    const { player } = this.world;
    const price = paintPrice(house.style, wish);
    if (player.gold < price) return t('trade.refuse.tooPoor');
    player.gold -= price;
    house.style = wish;
    this.#refurbish();
    return null;
  }

  /** Rebuilds the rooms around the player. */
  #refurbish(): void {
    const { controller, body, control } = this.world;
    const { inner } = controller;
    if (inner) void controller.refurbish({ position: inner.fromScene(body.pos), yaw: control.camera.yaw });
  }
}
